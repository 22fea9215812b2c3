/*
 * Lets the signed-in person replace their own PIN by typing the present one once and the new one
 * twice. The outer part holds the dialog and the back gesture, the inner form holds the typed
 * text. The new PIN and its repetition are checked in the form; the present one is left to the
 * core.
 */
import { Button, Dialog, DialogActions, DialogContent, DialogTitle } from '@mui/material'
import { useBackToClose } from '../../ui/back-to-close'
import { useAction } from '../../ui/core'
import { useForm } from '../../ui/form'
import { accountTexts, isPin } from '../account-rules'
import { PinField } from './PinField'

interface ChangeMyPinDialogProps {
  open: boolean
  onClose: () => void
}

export function ChangeMyPinDialog({ open, onClose }: ChangeMyPinDialogProps) {
  useBackToClose(open, onClose)
  return (
    <Dialog open={open} onClose={onClose} fullWidth maxWidth="xs">
      <PinForm onClose={onClose} />
    </Dialog>
  )
}

/** Stands in the dialog only while it is open, so that no typed PIN stays behind. */
function PinForm({ onClose }: { onClose: () => void }) {
  const change = useAction((core) => core.staff.changeOwnPin, 'PIN diganti')
  const form = useForm({ present: '', next: '', repeated: '' })
  return (
    <form
      noValidate
      onSubmit={form.submit(async ({ present, next }) => {
        // Only a truthy result closes the dialog, so after a failed change the form stays open.
        // The repetition is not passed on, as it serves the check alone.
        if (await change.run(present, next)) onClose()
      })}
    >
      <DialogTitle>Ganti PIN saya</DialogTitle>
      <DialogContent sx={{ display: 'grid', gap: 2 }}>
        <PinField
          label="PIN sekarang"
          autoComplete="current-password"
          autoFocus
          margin="dense"
          {...form.text('present')}
        />
        <PinField
          label="PIN baru (4–8 angka)"
          {...form.text('next', { check: (pin) => !isPin(pin.trim()) && accountTexts.pin })}
        />
        <PinField
          label="Ulangi PIN baru"
          {...form.text('repeated', {
            // Compares with the newest value of the other field, both trimmed: "4321 " matches
            // "4321". A match gives false, which stands for no error.
            check: (pin) => pin.trim() !== form.values.next.trim() && 'Ulangi PIN tidak sama',
          })}
        />
      </DialogContent>
      <DialogActions>
        <Button onClick={onClose}>Batal</Button>
        <Button type="submit" disabled={change.busy}>
          Simpan
        </Button>
      </DialogActions>
    </form>
  )
}
