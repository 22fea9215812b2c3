/*
 * Records a purchase of stock for one facility, with a quantity and, for those who may spend, a
 * total price. Both values sit in the form and are saved together as one BUY event. Without the
 * right to spend, the price field gives way to a hint and only the stock is noted.
 */
import Add from '@mui/icons-material/Add'
import Remove from '@mui/icons-material/Remove'
import { Box, IconButton, Typography } from '@mui/material'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import { MoneyField } from '../../../ui/inputs'

interface BuyStockDialogProps {
  facilityId: string
  kind: string
  /** Otherwise only the stock is noted: the house can't pay through this person. */
  canSpend: boolean
  onClose: () => void
}

/**
 * Names the goods in the title; a kind not listed here reads "Beli stok".
 */
const goods: Readonly<Record<string, string>> = { GAS: 'tabung gas', GALON: 'galon' }

export function BuyStockDialog({ facilityId, kind, canSpend, onClose }: BuyStockDialogProps) {
  const form = useForm(
    { quantity: 1, priceIdr: 0 },
    {
      // The form's field names must match FacilityEvent, as they are spread into it. A price left
      // at 0 is valid: payPurchase then books no expense.
      save: (core, bought) => core.facilities.record(facilityId, { event: 'BUY', ...bought }),
      onSaved: onClose,
    },
  )
  // Changed only through the two buttons, in steps of 1. The minus button is off below 2, so it
  // can't fall under 1, the least that applyFacilityEvent accepts.
  const { quantity } = form.values
  return (
    <FormDialog
      form={form}
      title={`Beli ${goods[kind] ?? 'stok'}`}
      submit="Simpan"
      testId="fbuy-ok"
      onClose={onClose}
    >
      <Box sx={{ display: 'flex', alignItems: 'center' }}>
        <Typography sx={{ flex: 1 }}>Jumlah</Typography>
        <IconButton
          aria-label="Kurangi"
          disabled={quantity < 2}
          onClick={() => form.set({ quantity: quantity - 1 })}
        >
          <Remove />
        </IconButton>
        <Typography
          variant="h6"
          component="output"
          data-testid="fbuy-qty"
          sx={{ minWidth: 40, textAlign: 'center' }}
        >
          {quantity}
        </Typography>
        <IconButton
          aria-label="Tambah"
          onClick={() => form.set({ quantity: quantity + 1 })}
          data-testid="fbuy-plus"
        >
          <Add />
        </IconButton>
      </Box>
      {canSpend ? (
        <MoneyField
          label="Harga total (pengeluaran gedung)"
          testId="fbuy-price"
          {...form.money('priceIdr')}
        />
      ) : (
        <Typography variant="body2" color="textSecondary">
          Hanya stok yang dicatat. Harganya dicatat oleh yang mengurus kas.
        </Typography>
      )}
    </FormDialog>
  )
}
