/*
 * Edits one value of an inspection row in a small dialog: its note, its key count or its proposed
 * deduction. The three dialogs work alike: the form starts from the present value, saves through
 * `changeItem` with just the field it is about, and closes once saved. The rest of the row is not
 * sent, so one dialog cannot overwrite what another has changed.
 */
import { TextField } from '@mui/material'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import { MoneyField } from '../../../ui/inputs'
import type { InspectionRow } from '../inspection-page'

interface RowDialogProps {
  row: InspectionRow
  onClose: () => void
}

export function NoteDialog({ row, onClose }: RowDialogProps) {
  // The draft key contains the row id, so text typed for one row does not turn up in another. The
  // other two dialogs give no draft key.
  const form = useForm(
    { note: row.note },
    {
      draft: `inspection-note/${row.id}`,
      save: (core, { note }) => core.inspections.changeItem(row.id, { note }),
      onSaved: onClose,
    },
  )
  return (
    <FormDialog
      form={form}
      title={`Catatan ${row.label}`}
      submit="Simpan"
      testId="insp-ask-ok"
      onClose={onClose}
    >
      <TextField
        label="Catatan"
        autoFocus
        slotProps={{ htmlInput: { 'data-testid': 'insp-ask', maxLength: 300 } }}
        {...form.text('note')}
      />
    </FormDialog>
  )
}

export function KeyCountDialog({ row, count, onClose }: RowDialogProps & { count: number }) {
  const form = useForm(
    { count: String(count) },
    {
      // The field holds text, and only here does it become a number: " 07 " is saved as 7.
      save: (core, { count }) => core.inspections.changeItem(row.id, { qty: Number(count) }),
      onSaved: onClose,
    },
  )
  return (
    <FormDialog
      form={form}
      title="Jumlah kunci"
      submit="Simpan"
      testId="insp-ask-ok"
      onClose={onClose}
    >
      <TextField
        label="Jumlah"
        autoFocus
        onFocus={({ target }) => target.select()}
        slotProps={{ htmlInput: { inputMode: 'numeric', 'data-testid': 'insp-ask' } }}
        {...form.text('count', {
          // False means valid. One or two digits pass after trimming, so 0 to 99; an empty field,
          // "-1" and "100" get the message.
          check: (typed) => !/^\d{1,2}$/.test(typed.trim()) && 'Jumlah tidak valid',
        })}
      />
    </FormDialog>
  )
}

export function DeductionDialog({
  row,
  amountIdr,
  onClose,
}: RowDialogProps & { amountIdr: number }) {
  const form = useForm(
    { deductIdr: amountIdr },
    {
      save: (core, { deductIdr }) => core.inspections.changeItem(row.id, { deductIdr }),
      onSaved: onClose,
    },
  )
  return (
    <FormDialog
      form={form}
      title={`Usul potongan ${row.label}`}
      submit="Simpan"
      testId="insp-ask-ok"
      onClose={onClose}
    >
      <MoneyField label="Rupiah" autoFocus testId="insp-ask" {...form.money('deductIdr')} />
    </FormDialog>
  )
}
