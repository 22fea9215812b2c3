/*
 * A dialog that replaces the account password: the owner types the present one and the new one,
 * and both go to the core in a single call. The opener holds the dialog and takes it away through
 * onClose, which also serves as the step after a save.
 */
import { FormDialog } from '../../../ui/FormDialog'
import { required, useForm } from '../../../ui/form'
import { MIN_PASSWORD } from '../account-rules'
import { PasswordField } from './PasswordField'

export function ChangePasswordDialog({ onClose }: { onClose: () => void }) {
  const form = useForm(
    { present: '', next: '' },
    {
      // The order counts: present first, next second. Both are plain strings, so a swap would
      // still compile.
      save: (core, { present, next }) => core.ownerAccount.changePassword(present, next),
      doneText: 'Kata sandi diganti. Perangkat lain sudah dikeluarkan.',
      onSaved: onClose,
    },
  )
  return (
    <FormDialog
      form={form}
      title="Ganti kata sandi"
      submit="Simpan"
      busyText="Menyimpan…"
      testId="owner-password-save"
      onClose={onClose}
    >
      <PasswordField
        staysHidden
        label="Kata sandi sekarang"
        testId="owner-password-present"
        {...form.secret('present', { check: required })}
      />
      <PasswordField
        staysHidden
        label="Kata sandi baru"
        testId="owner-password-next"
        autoComplete="new-password"
        {...form.secret('next', { check: required, help: `Minimal ${MIN_PASSWORD} huruf` })}
      />
    </FormDialog>
  )
}
