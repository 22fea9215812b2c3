/*
 * Registers an owner's account from name, phone, e-mail, password and consent to the terms. The
 * core first supplies the name and phone it knows, and the form is mounted only once they have
 * arrived, so they can serve as its first values. On save the whole set goes to the core, and the
 * step after it is shared with the sign-in page.
 */
import {
  Button,
  Checkbox,
  FormControlLabel,
  FormHelperText,
  TextField,
  Typography,
} from '@mui/material'
import { Link } from 'react-router'
import { useFreshCore } from '../../../ui/core'
import { useForm } from '../../../ui/form'
import { Loaded } from '../../../ui/Loaded'
import { OutsideLink } from '../../../ui/OutsideLink'
import { Page } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { emailProblem } from '../../../values/account-rules'
import { privacyUrl, termsUrl } from '../../../values/identity'
import {
  MIN_PASSWORD,
  ownerNameProblem,
  ownerPhoneProblem,
  passwordProblem,
  termsProblem,
} from '../account-rules'
import { accountPaths } from './account-paths'
import { useAfterSignIn } from './after-sign-in'
import { EmailField } from './EmailField'
import { PasswordField } from './PasswordField'

export function Component() {
  const start = useFreshCore((core) => core.ownerAccount.newOwnerStart)
  return (
    <Page title="Daftar akun pemilik">
      <Loaded from={start}>{(known) => <RegisterForm known={known} />}</Loaded>
    </Page>
  )
}

/**
 * Split from the page so that useForm never runs without known: hooks may not wait behind a
 * condition, but a child component can.
 */
function RegisterForm({ known }: { known: { name: string; phone: string } }) {
  // The known values are spread first and the rest starts empty or unticked, so consent is always
  // an act of the owner. The draft name ties the input to a stored draft. The hook useAfterSignIn
  // is called right here, during render, as hooks must be; only the function it returns is kept
  // for after the save.
  const form = useForm(
    { ...known, email: '', password: '', acceptTerms: false },
    {
      draft: 'owner-account',
      save: (core, owner) => core.ownerAccount.register(owner),
      onSaved: useAfterSignIn(),
    },
  )
  const { password, acceptTerms } = form.values
  // Drives only the help under the password, which turns from the plain rule into a ticked one as
  // soon as the length reaches the minimum, the minimum itself included. Whether the password is
  // accepted is up to passwordProblem.
  const isLong = password.length >= MIN_PASSWORD
  // Unlike the text fields, which hand over a check function, the box gets its problem already
  // worked out from the current tick. Its error text is drawn separately below, because a checkbox
  // has no helper line of its own.
  const terms = form.checked('acceptTerms', termsProblem(acceptTerms))
  // The spread form keeps everything but hasUnsaved, which is fixed to false so that leaving
  // raises no question about lost input.
  return (
    <PageForm
      // All but the password is still there for who comes back.
      form={{ ...form, hasUnsaved: () => false }}
      submit="Daftar"
      busyText="Menghubungi server…"
      testId="owner-reg-submit"
      spacing={2}
    >
      <TextField
        label="Nama"
        placeholder="Sari Dewi"
        autoComplete="name"
        slotProps={{ htmlInput: { autoCapitalize: 'words', 'data-testid': 'owner-reg-name' } }}
        {...form.text('name', { check: ownerNameProblem })}
      />
      <TextField
        label="No. HP"
        type="tel"
        placeholder="0812-3456-7890"
        autoComplete="tel"
        slotProps={{ htmlInput: { 'data-testid': 'owner-reg-phone' } }}
        {...form.text('phone', { check: ownerPhoneProblem })}
      />
      <EmailField
        label="E-mail"
        testId="owner-reg-email"
        onFix={(email) => form.set({ email })}
        {...form.text('email', {
          check: emailProblem,
          help: 'Tautan konfirmasi dikirim ke e-mail ini.',
        })}
      />
      <PasswordField
        testId="owner-reg-password"
        autoComplete="new-password"
        {...form.secret('password', {
          check: passwordProblem,
          help: isLong ? `✓ minimal ${MIN_PASSWORD} huruf` : `Minimal ${MIN_PASSWORD} huruf`,
        })}
      />
      <div>
        <FormControlLabel
          control={
            <Checkbox
              name={terms.name}
              checked={acceptTerms}
              onChange={(_, checked) => form.set({ acceptTerms: checked })}
              slotProps={{ input: { 'data-testid': 'owner-reg-terms' } as object }}
            />
          }
          label={
            <>
              Saya setuju dengan <OutsideLink href={termsUrl}>syarat layanan</OutsideLink> dan{' '}
              <OutsideLink href={privacyUrl}>kebijakan privasi</OutsideLink> Dravio
            </>
          }
        />
        {terms.error && <FormHelperText error>{terms.helperText}</FormHelperText>}
      </div>
      <Typography variant="body2" color="textSecondary">
        Akun ini milik pemilik kos. Penjaga dan petugas tetap masuk dengan nama dan PIN
        masing-masing.
      </Typography>
      <Button component={Link} to={accountPaths.signIn} replace disabled={form.busy}>
        Sudah punya akun? Masuk
      </Button>
    </PageForm>
  )
}
