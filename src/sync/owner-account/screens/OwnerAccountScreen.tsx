/*
 * The page where a signed-in owner sees the account and changes its e-mail or password or signs
 * out. It draws from the core's view, so it opens without waiting for the network, and asks the
 * cloud once in the background for fresher data. The actions sit in a list below the details: some
 * open a dialog, one leads to the confirmation page, and both ways of signing out ask first and
 * then leave the page.
 */
import AlternateEmail from '@mui/icons-material/AlternateEmail'
import DevicesOutlined from '@mui/icons-material/DevicesOutlined'
import Logout from '@mui/icons-material/Logout'
import MarkEmailUnreadOutlined from '@mui/icons-material/MarkEmailUnreadOutlined'
import PasswordOutlined from '@mui/icons-material/PasswordOutlined'
import { Button, Card, List, Stack, Typography } from '@mui/material'
import { type ReactNode, useEffect, useState } from 'react'
import { Link, useNavigate } from 'react-router'
import { askConfirmation } from '../../../ui/confirm'
import { useAction, useCore, useCoreClient } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { Page, useGoBack } from '../../../ui/Page'
import { KeyValueRow } from '../../../ui/rows'
import { accountPaths } from './account-paths'
import { ChangeEmailDialog } from './ChangeEmailDialog'
import { ChangePasswordDialog } from './ChangePasswordDialog'

export function Component() {
  const core = useCoreClient()
  const view = useCore((core) => core.ownerAccount.view)
  // What the phone knows is shown at once; what the cloud knows follows if it can.
  useEffect(() => {
    // The result is not used here, because the page draws from the view alone. A failure is
    // swallowed on purpose: without internet the known details stay on screen and nobody gets an
    // error they did not ask for.
    core.ownerAccount.refresh().catch(() => {})
  }, [core])
  return (
    <Page title="Akun pemilik">
      <Loaded from={view}>
        {({ account }) =>
          account ? (
            <>
              <KeyValueRow label="Nama" value={account.name} />
              <KeyValueRow label="No. HP" value={account.phoneMasked} />
              <KeyValueRow label="E-mail" value={account.email ?? '-'} />
              <KeyValueRow
                label="Status e-mail"
                value={account.emailConfirmed ? 'Terkonfirmasi' : 'Belum dikonfirmasi'}
              />
              <AccountActions emailConfirmed={account.emailConfirmed} />
            </>
          ) : (
            <SignedOut />
          )
        }
      </Loaded>
    </Page>
  )
}

/**
 * Reached when the view holds no account. The link replaces this entry in the history, so the way
 * back from signing in does not end on this empty page.
 */
const SignedOut = () => (
  <Stack spacing={2}>
    <Typography>Belum masuk ke akun pemilik di HP ini.</Typography>
    <Button variant="contained" component={Link} to={accountPaths.signIn} replace>
      Masuk
    </Button>
  </Stack>
)

/**
 * Needs only the confirmation state, which decides whether the row for confirming is there at all.
 * The other rows are the same for every account.
 */
function AccountActions({ emailConfirmed }: { emailConfirmed: boolean }) {
  const navigate = useNavigate()
  const goBack = useGoBack()
  // At most one dialog at a time, kept as an element. Opening another would replace it.
  const [dialog, setDialog] = useState<ReactNode>()
  const closeDialog = () => setDialog(undefined)
  const signOut = useAction((core) => core.ownerAccount.signOut, 'Sudah keluar dari akun pemilik.')
  const signOutEverywhere = useAction(
    (core) => core.ownerAccount.signOutEverywhere,
    'Semua perangkat sudah dikeluarkan.',
  )
  // Either sign-out locks the whole list, so no dialog is opened and no second sign-out begun
  // while the session is being ended.
  const disabled = signOut.busy || signOutEverywhere.busy

  // Three steps, each depending on the one before: the answer, the sign-out, the way back. A "no"
  // stops before the core is called, and a run without a truthy result keeps the owner on the page
  // to try again.
  const askToSignOut = async () => {
    const isSure = await askConfirmation({
      title: 'Keluar dari akun pemilik?',
      text: 'Data di HP ini tidak berubah.',
      yes: 'Keluar',
      testId: 'owner-logout-ok',
    })
    // The await inside the condition matters: a bare promise is truthy, and the page would be left
    // before the outcome is known.
    if (isSure && (await signOut.run())) goBack()
  }
  // Same course as the sign-out above, but its question says that this phone is signed out too,
  // which is why success leaves the page here as well.
  const askToSignOutEverywhere = async () => {
    const isSure = await askConfirmation({
      title: 'Keluar dari semua perangkat?',
      text: 'Akun pemilik dikeluarkan dari semua HP dan komputer, termasuk HP ini.',
      yes: 'Keluar semua',
      testId: 'owner-logout-all-ok',
    })
    if (isSure && (await signOutEverywhere.run())) goBack()
  }

  return (
    <>
      <Card sx={{ mt: 2 }}>
        <List disablePadding>
          {!emailConfirmed && (
            <ListRow
              icon={MarkEmailUnreadOutlined}
              title="Konfirmasi e-mail"
              disabled={disabled}
              onClick={() => navigate(accountPaths.confirm)}
              testId="owner-confirm"
            />
          )}
          <ListRow
            icon={AlternateEmail}
            title="Ganti e-mail"
            disabled={disabled}
            onClick={() => setDialog(<ChangeEmailDialog onClose={closeDialog} />)}
            testId="owner-change-email"
          />
          <ListRow
            icon={PasswordOutlined}
            title="Ganti kata sandi"
            disabled={disabled}
            onClick={() => setDialog(<ChangePasswordDialog onClose={closeDialog} />)}
            testId="owner-change-password"
          />
          <ListRow
            icon={Logout}
            title="Keluar dari akun pemilik di HP ini"
            details="Data di HP ini tidak berubah."
            disabled={disabled}
            onClick={askToSignOut}
            testId="owner-logout"
          />
          <ListRow
            icon={DevicesOutlined}
            title="Keluar dari semua perangkat"
            details="Untuk HP atau komputer yang hilang. HP ini juga keluar."
            disabled={disabled}
            onClick={askToSignOutEverywhere}
            testId="owner-logout-all"
          />
        </List>
      </Card>
      {dialog}
    </>
  )
}
