/*
 * Collects one extra charge (label, amount and reason) and hands it to the caller. The form's save
 * step calls nothing in the core: it returns the typed line, which then reaches `onAdd`.
 */
import { TextField } from '@mui/material'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import { MoneyField } from '../../../ui/inputs'
import type { MoveOutManualLine } from '../move-out-choices'

const empty: MoveOutManualLine = { label: '', amount: 0, reason: '' }

interface ManualChargeDialogProps {
  onAdd: (line: MoveOutManualLine) => void
  onClose: () => void
}

/** Checks nothing: the page tells at once what a charge still lacks. */
export function ManualChargeDialog({ onAdd, onClose }: ManualChargeDialogProps) {
  const form = useForm(empty, {
    // Only the label is trimmed, so " Kunci " is added as "Kunci". The reason stays as typed,
    // since `settle` trims it itself when it measures its length.
    save: async (_core, typed) => ({ ...typed, label: typed.label.trim() }),
    onSaved: onAdd,
  })
  return (
    <FormDialog
      form={form}
      title="Potongan lain"
      submit="Tambah"
      testId="mo-m-ok"
      onClose={onClose}
    >
      <TextField
        label="Untuk apa"
        autoFocus
        slotProps={{ htmlInput: { 'data-testid': 'mo-m-label', maxLength: 120 } }}
        {...form.text('label', { help: 'Contoh: Kunci hilang' })}
      />
      <MoneyField label="Rupiah" testId="mo-m-amount" {...form.money('amount')} />
      <TextField
        label="Alasan"
        slotProps={{ htmlInput: { 'data-testid': 'mo-m-reason', maxLength: 200 } }}
        {...form.text('reason')}
      />
    </FormDialog>
  )
}
