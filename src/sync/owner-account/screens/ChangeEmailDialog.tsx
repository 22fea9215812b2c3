/*
 * A dialog that swaps the account's e-mail address, with the account password sent along in the
 * same call. The typed values live in the form, go to the core on save, and the boolean that comes
 * back picks the closing text. Two screens of the owner account open it, and each removes it again
 * through onClose.
 */
import { FormDialog } from '../../../ui/FormDialog'
import { required, useForm } from '../../../ui/form'
import { EmailField } from './EmailField'
import { PasswordField } from './PasswordField'

interface ChangeEmailDialogProps {
  onClose: () => void
  /**
   * Left out by the account page; the waiting screen passes its restart of the resend pause here.
   */
  onChanged?: () => void
}

export function ChangeEmailDialog({ onClose, onChanged }: ChangeEmailDialogProps) {
  const form = useForm(
    { email: '', password: '' },
    {
      save: (core, { email, password }) => core.ownerAccount.changeEmail(email, password),
      // Both texts belong to a saved address. False means only that the link did not go out, so
      // the text points to sending it again instead of asking for the address twice.
      doneText: (isSent) =>
        isSent
          ? 'Tautan konfirmasi dikirim ke e-mail baru.'
          : 'E-mail baru tersimpan. Tautan belum terkirim, coba Kirim ulang nanti.',
      // The opener's own reaction comes first, then the dialog is taken away.
      onSaved: () => {
        onChanged?.()
        onClose()
      },
    },
  )
  return (
    <FormDialog
      form={form}
      title="Ganti e-mail"
      submit="Simpan"
      busyText="Menyimpan…"
      testId="change-email-save"
      onClose={onClose}
    >
      <EmailField
        label="E-mail baru"
        testId="change-email"
        onFix={(email) => form.set({ email })}
        {...form.text('email', { check: required })}
      />
      <PasswordField
        label="Kata sandi akun"
        testId="change-email-password"
        {...form.secret('password', { check: required })}
      />
    </FormDialog>
  )
}
