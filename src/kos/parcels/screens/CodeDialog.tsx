/*
 * Asks for the pickup code and hands the parcel out with it in one step. The dialog doesn't know
 * the right code: it sends what was typed, and closes through `onSaved` once that has gone
 * through.
 */
import { TextField } from '@mui/material'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import type { HandOutDialogProps } from './HandOutBar'

export function CodeDialog({ parcel, mayStart, onClose }: HandOutDialogProps) {
  const form = useForm(
    { code: '' },
    {
      mayStart,
      save: (core, { code }) => core.parcels.handOut(parcel.id, { mode: 'CODE', code }),
      doneText: 'Paket diserahkan',
      onSaved: onClose,
    },
  )
  return (
    <FormDialog
      form={form}
      title="Ketik kode dari penghuni"
      submit="Cocokkan"
      testId="package-code-ok"
      onClose={onClose}
    >
      <TextField
        label="4 angka"
        autoFocus
        autoComplete="off"
        slotProps={{
          htmlInput: {
            inputMode: 'numeric',
            maxLength: 4,
            'data-testid': 'package-code',
            style: { fontSize: '2rem', letterSpacing: '0.3em' },
          },
        }}
        {...form.secret('code', {
          // An incomplete code is stopped here. `checkPickupCode` would refuse it too without
          // counting it; only four wrong digits use up a try.
          check: (typed) => !/^\d{4}$/.test(typed) && 'Kode ambil 4 angka',
          help: parcel.isSynced
            ? 'Penghuni melihat kode di tautannya'
            : 'Kode ada di pesan WA untuk penghuni',
        })}
      />
    </FormDialog>
  )
}
