/*
 * Asks for a link to set a new password, for an owner who cannot sign in. It starts from what was
 * typed on the sign-in page, but edits a copy of its own: a correction made here does not flow
 * back to that page.
 */
import { TextField, Typography } from '@mui/material'
import { FormDialog } from '../../../ui/FormDialog'
import { required, useForm } from '../../../ui/form'

interface ForgotPasswordDialogProps {
  /** As typed on the page below. */
  login: string
  onClose: () => void
}

export function ForgotPasswordDialog({ login, onClose }: ForgotPasswordDialogProps) {
  const form = useForm(
    { login },
    {
      // The core gets the bare login, a phone number or an e-mail as typed.
      save: (core, typed) => core.ownerAccount.sendPasswordLink(typed.login),
      // The wording is the core's own and is shown unchanged.
      doneText: (message) => message,
      onSaved: onClose,
    },
  )
  return (
    <FormDialog
      form={form}
      title="Lupa kata sandi"
      submit="Kirim tautan"
      busyText="Mengirim…"
      testId="owner-forgot-send"
      onClose={onClose}
    >
      <Typography>
        Tautan untuk membuat kata sandi baru dikirim ke e-mail yang sudah dikonfirmasi.
      </Typography>
      <TextField
        label="No. HP atau e-mail"
        type="email"
        autoComplete="username"
        slotProps={{ htmlInput: { autoCapitalize: 'none', 'data-testid': 'owner-forgot-login' } }}
        {...form.text('login', { check: required })}
      />
    </FormDialog>
  )
}
