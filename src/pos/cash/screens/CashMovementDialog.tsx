import { TextField } from '@mui/material'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import { MoneyField } from '../../../ui/inputs'

const texts = {
  IN: { title: 'Kas masuk', example: 'mis. tambah uang kecil' },
  OUT: { title: 'Kas keluar', example: 'mis. beli lampu atau gas' },
}

interface CashMovementDialogProps {
  type: 'IN' | 'OUT'
  onClose: () => void
}

export function CashMovementDialog({ type, onClose }: CashMovementDialogProps) {
  const form = useForm(
    { amount: 0, reason: '' },
    {
      draft: `cash-movement/${type}`,
      save: (core, cash) => core.cash.recordShiftCash({ type, ...cash }),
      onSaved: onClose,
    },
  )
  return (
    <FormDialog
      form={form}
      title={texts[type].title}
      submit="Simpan"
      testId="cash-save"
      onClose={onClose}
    >
      <MoneyField
        label="Nominal"
        autoFocus
        {...form.money('amount', { check: (amount) => amount < 1 && 'Nominal harus lebih dari 0' })}
        testId="cash-amount"
      />
      <TextField
        label="Keterangan"
        placeholder={texts[type].example}
        slotProps={{ htmlInput: { 'data-testid': 'cash-reason' } }}
        {...form.text('reason', { check: (text) => !text.trim() && 'Alasan wajib diisi' })}
      />
    </FormDialog>
  )
}
