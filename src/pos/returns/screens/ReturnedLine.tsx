/*
 * Shows one sold line as a card with buttons for the returned quantity and a switch for
 * restocking. It holds no state of its own: quantity and switch position come in as props, and
 * changes leave through onChange and onRestock, so a new value appears only once the parent
 * renders again. When nothing is left to return, a short text takes the place of the buttons.
 */
import AddCircleOutlineOutlined from '@mui/icons-material/AddCircleOutlineOutlined'
import RemoveCircleOutlineOutlined from '@mui/icons-material/RemoveCircleOutlineOutlined'
import { Box, Button, Card, FormControlLabel, IconButton, Switch, Typography } from '@mui/material'
import type { SoldLine } from '../refund-form'
import { refundQtyText, refundStep } from '../refund-quantity'

interface ReturnedLineProps {
  line: SoldLine
  /**
   * Counted in thousandths like leftMilli, so 1500 stands for 1,5.
   */
  qtyMilli: number
  isRestocked: boolean
  onChange: (qtyMilli: number) => void
  onRestock: (isRestocked: boolean) => void
}

/** How much of a sold line comes back, and whether it can be sold again. */
export function ReturnedLine({
  line,
  qtyMilli,
  isRestocked,
  onChange,
  onRestock,
}: ReturnedLineProps) {
  const { name, soldMilli, leftMilli, canRestock, sold } = line
  const text = (qty: number) => refundQtyText(qty, sold)
  // Keeps the result between 0 and leftMilli, so a step at the edge can be shorter than the rest.
  // With a step of 1000 and 2500 left, plus goes from 2000 to 2500, and minus then goes to 1500.
  const move = (steps: number) =>
    onChange(Math.min(leftMilli, Math.max(0, qtyMilli + steps * refundStep(sold))))
  // At zero the restock switch is hidden too, as there are no goods to decide about.
  const isChosen = qtyMilli > 0
  return (
    <Card sx={{ px: 2, py: 1 }} data-testid="refund-line">
      <Typography sx={{ fontWeight: 600, overflowWrap: 'anywhere' }}>{name}</Typography>
      <Typography variant="body2" color="textSecondary">
        {leftMilli > 0
          ? `Dibeli ${text(soldMilli)} · bisa diretur ${text(leftMilli)}`
          : 'Sudah diretur semua'}
      </Typography>
      {leftMilli > 0 && (
        <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, ml: -1.5 }}>
          <IconButton
            title="Kurangi"
            disabled={!isChosen}
            onClick={() => move(-1)}
            data-testid="refund-less"
          >
            <RemoveCircleOutlineOutlined />
          </IconButton>
          <Typography
            role="status"
            sx={{ minWidth: 40, textAlign: 'center', fontVariantNumeric: 'tabular-nums' }}
          >
            {isChosen ? text(qtyMilli) : '0'}
          </Typography>
          <IconButton
            title="Tambah"
            disabled={qtyMilli >= leftMilli}
            onClick={() => move(1)}
            data-testid="refund-more"
          >
            <AddCircleOutlineOutlined />
          </IconButton>
          {isChosen && qtyMilli < leftMilli && (
            <Button onClick={() => onChange(leftMilli)} data-testid="refund-all">
              Semua
            </Button>
          )}
        </Box>
      )}
      {isChosen && canRestock && (
        <FormControlLabel
          control={<Switch checked={isRestocked} onChange={(_, next) => onRestock(next)} />}
          label="Kembali ke stok"
        />
      )}
    </Card>
  )
}
