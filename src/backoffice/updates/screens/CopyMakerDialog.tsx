/*
 * Asks for a name and PIN before the way to the backup page opens. The form signs the chosen
 * person in, and goes on to the page only after that has worked.
 */
import { DialogContentText } from '@mui/material'
import { useNavigate } from 'react-router'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import { PinField } from '../../../ui/PinField'
import { SelectField } from '../../../ui/SelectField'

interface CopyMakerDialogProps {
  /** Those who may take the store's data out of the phone. */
  makers: { id: string; name: string }[]
  onClose: () => void
}

/** Whoever holds the phone must not get all of its data. */
export function CopyMakerDialog({ makers, onClose }: CopyMakerDialogProps) {
  const navigate = useNavigate()
  // The first maker is chosen beforehand, so with a single one only the PIN is left to enter. An
  // empty list gives an empty id.
  const form = useForm(
    { userId: makers[0]?.id ?? '', pin: '' },
    {
      // Signing in stands in the place of saving: the PIN is checked there, not in this dialog.
      save: (core, { userId, pin }) => core.signIn.signIn(userId, pin),
      onSaved: () => navigate('/cadangan'),
    },
  )
  return (
    <FormDialog
      form={form}
      title="Backup & bagikan data"
      submit="Lanjut"
      testId="copy-maker-ok"
      onClose={onClose}
    >
      <DialogContentText>Hanya untuk yang boleh membuat backup.</DialogContentText>
      <SelectField
        label="Nama"
        options={makers.map(({ id, name }) => ({ value: id, label: name }))}
        testId="copy-maker"
        {...form.text('userId')}
      />
      <PinField label="PIN" autoComplete="off" testId="copy-maker-pin" {...form.secret('pin')} />
    </FormDialog>
  )
}
