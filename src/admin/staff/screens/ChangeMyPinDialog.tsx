import { Button } from '@mui/material'
import { useAction } from '../../../ui/core'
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
  const change = useAction((core) => core.staff.changeOwnPin, 'PIN diganti')
  const form = useForm({ present: '', next: '', repeated: '' })
  return (
    <FormDialog
      title="Ganti PIN saya"
      onClose={onClose}
      onSubmit={form.submit(async ({ present, next }) => {
        if (await change.run(present, next)) onClose()
      })}
      submit={
        <Button type="submit" disabled={change.busy}>
          Simpan
        </Button>
      }
    >
      <PinField
        label="PIN sekarang"
        autoComplete="current-password"
        autoFocus
        {...form.text('present')}
      />
      <PinField
        label="PIN baru (4–8 angka)"
        {...form.text('next', { check: (pin) => pinProblem(pin.trim()) })}
      />
      <PinField
        label="Ulangi PIN baru"
        {...form.text('repeated', {
          check: (pin) => pin.trim() !== form.values.next.trim() && 'Ulangi PIN tidak sama',
        })}
      />
    </FormDialog>
  )
}
