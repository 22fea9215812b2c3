/*
 * Lets the signed-in person replace their own PIN, asking for the present one and for the new one
 * twice. The form is mounted only while the dialog is open, so each opening starts afresh, and a
 * successful save closes it.
 */
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import { PinField } from '../../../ui/PinField'
import { pinProblem } from '../../../values/account-rules'

interface ChangeMyPinDialogProps {
  open: boolean
  onClose: () => void
}

/** No typed PIN stays behind in a closed dialog. */
export const ChangeMyPinDialog = ({ open, onClose }: ChangeMyPinDialogProps) =>
  open && <PinForm onClose={onClose} />

function PinForm({ onClose }: { onClose: () => void }) {
  const form = useForm(
    { present: '', next: '', repeated: '' },
    {
      // repeated never leaves the form; it only guards against a slip of the finger.
      save: (core, { present, next }) => core.staff.changeOwnPin(present, next),
      doneText: 'PIN diganti',
      onSaved: onClose,
    },
  )
  return (
    <FormDialog form={form} title="Ganti PIN saya" submit="Simpan" onClose={onClose}>
      <PinField
        label="PIN sekarang"
        autoComplete="current-password"
        autoFocus
        {...form.secret('present')}
      />
      <PinField
        label="PIN baru (4–8 angka)"
        {...form.secret('next', { check: (pin) => pinProblem(pin.trim()) })}
      />
      <PinField
        label="Ulangi PIN baru"
        {...form.secret('repeated', {
          // Both sides are trimmed, so a stray space is no mismatch. When they agree the result is
          // false, which counts as no problem.
          check: (pin) => pin.trim() !== form.values.next.trim() && 'Ulangi PIN tidak sama',
        })}
      />
    </FormDialog>
  )
}
