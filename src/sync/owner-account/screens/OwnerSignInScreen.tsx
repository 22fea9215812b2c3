/*
 * Signs an owner in with a phone number or an e-mail and the account password. The form passes
 * both to the core, and what follows is the same step as after registering. From here the owner
 * can also ask for a password link, in a dialog that takes over the login typed so far, or move on
 * to registering.
 */
import { Button, TextField, Typography } from '@mui/material'
import { type ReactNode, useState } from 'react'
import { Link } from 'react-router'
import { useCore } from '../../../ui/core'
import { required, useForm } from '../../../ui/form'
import { Page } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { accountPaths } from './account-paths'
import { useAfterSignIn } from './after-sign-in'
import { ForgotPasswordDialog } from './ForgotPasswordDialog'
import { PasswordField } from './PasswordField'

export function Component() {
  const [dialog, setDialog] = useState<ReactNode>()
  const afterSignIn = useAfterSignIn()
  // On a new phone somebody looks for the store that an account has already.
  const { data: hasStore } = useCore((core) => core.app.hasOwnStore)
  // The password check asks only for some input; whether the pair is right is decided by signIn.
  const form = useForm(
    { login: '', password: '' },
    {
      save: (core, { login, password }) => core.ownerAccount.signIn(login, password),
      onSaved: afterSignIn,
    },
  )
  // The login is read at the moment of the press and fixed in the element. The dialog then goes
  // its own way, and the page keeps its text when it closes.
  const forgot = () =>
    setDialog(
      <ForgotPasswordDialog login={form.values.login} onClose={() => setDialog(undefined)} />,
    )
  // The link to register waits for a definite yes: while hasStore is still undefined it stays
  // away, just as on a phone without a store. Both links replace the history entry or open on top,
  // so switching between signing in and registering does not pile up pages.
  return (
    <Page title="Masuk akun pemilik">
      <PageForm
        // Two lines that are typed again in a moment: nobody is asked about them on the way back.
        form={{ ...form, hasUnsaved: () => false }}
        submit="Masuk"
        busyText="Menghubungi server…"
        testId="owner-login-submit"
        spacing={2}
      >
        <TextField
          label="No. HP atau e-mail"
          placeholder="0812-3456-7890 atau sari@contoh.id"
          type="email"
          autoComplete="username"
          slotProps={{ htmlInput: { autoCapitalize: 'none', 'data-testid': 'owner-login' } }}
          {...form.text('login', {
            // Blanks alone count as empty: "   " gives the message, "0812" gives false, which
            // means no problem. The trimming serves this test only and does not change the value.
            check: (text) => !text.trim() && 'Isi no. HP atau e-mail, lalu kata sandi.',
          })}
        />
        <PasswordField testId="owner-password" {...form.secret('password', { check: required })} />
        <Typography variant="body2" color="textSecondary">
          E-mail bisa dipakai masuk sesudah dikonfirmasi.
        </Typography>
        <Button disabled={form.busy} onClick={forgot} data-testid="owner-forgot">
          Lupa kata sandi?
        </Button>
        {hasStore && (
          <Button component={Link} to={accountPaths.register} replace disabled={form.busy}>
            Belum punya akun? Daftar
          </Button>
        )}
      </PageForm>
      {dialog}
    </Page>
  )
}
