/*
 * Asks for an amount and a reason and records them as cash put into or taken out of the drawer
 * during a shift. The `type` prop picks the title and the example, and is merged with the form's
 * values on saving, so one dialog serves both directions. A successful save calls `onClose`.
 */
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
  // The amount is at least 1 in both directions, as `type` alone carries the sign: 45.000 taken
  // out is saved as 45000 with OUT.
  const form = useForm(
    { amount: 0, reason: '' },
    { save: (core, cash) => core.cash.recordShiftCash({ type, ...cash }), onSaved: onClose },
  )
  const { title, example } = texts[type]
  return (
    <FormDialog form={form} title={title} submit="Simpan" testId="cash-save" onClose={onClose}>
      <MoneyField
        label="Nominal"
        autoFocus
        testId="cash-amount"
        {...form.money('amount', { check: (amount) => amount < 1 && 'Nominal harus lebih dari 0' })}
      />
      <TextField
        label="Keterangan"
        placeholder={example}
        slotProps={{ htmlInput: { 'data-testid': 'cash-reason' } }}
        {...form.text('reason', { check: (text) => !text.trim() && 'Alasan wajib diisi' })}
      />
    </FormDialog>
  )
}
