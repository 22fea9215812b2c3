/*
 * Sums up the owner's account on a card and links to the next sensible page. It reads one view
 * from the core and changes nothing itself. Without an account it leads to registering or signing
 * in; with one it shows name, masked phone and e-mail state, and leads to managing the account or,
 * where still needed, to confirming the address.
 */
import { Button, Card, Stack, Typography } from '@mui/material'
import { Link } from 'react-router'
import { useCore } from '../../../ui/core'
import { accountPaths } from './account-paths'

/** Nothing for staff, and nothing until the phone knows: the page around it does not wait. */
export function OwnerAccountCard() {
  const { data } = useCore((core) => core.ownerAccount.view)
  // One test covers two cases: no data yet, and a view that says the account is not offered to
  // this user. Both leave no gap on the page.
  if (!data?.isOffered) return null
  // The confirm button needs both an unconfirmed address and a phone that is not connected; a
  // connected phone still shows the state in red, but without the button. In the contact line
  // empty parts are dropped before joining, so "0812-****-7890" with a null e-mail shows no
  // dangling dot.
  const { account, isConnected } = data
  return (
    <Card sx={{ p: 2 }} data-testid="owner-account-card">
      <Typography variant="subtitle1" component="h2" sx={{ fontWeight: 700 }}>
        Akun pemilik
      </Typography>
      {account ? (
        <>
          <Typography sx={{ overflowWrap: 'anywhere' }}>{account.name}</Typography>
          <Typography variant="body2" color="textSecondary" sx={{ overflowWrap: 'anywhere' }}>
            {[account.phoneMasked, account.email].filter(Boolean).join(' · ')}
          </Typography>
          <Typography variant="body2" color={account.emailConfirmed ? 'textSecondary' : 'error'}>
            {account.emailConfirmed ? 'E-mail terkonfirmasi' : 'E-mail belum dikonfirmasi'}
          </Typography>
          <Stack spacing={1} sx={{ pt: 2 }}>
            {!account.emailConfirmed && !isConnected && (
              <Button
                variant="contained"
                component={Link}
                to={accountPaths.confirm}
                data-testid="owner-wait-confirm"
              >
                Konfirmasi e-mail
              </Button>
            )}
            <Button
              variant="outlined"
              component={Link}
              to={accountPaths.account}
              data-testid="owner-manage"
            >
              Kelola akun pemilik
            </Button>
          </Stack>
        </>
      ) : (
        <>
          <Typography>Belum masuk</Typography>
          <Typography variant="body2" color="textSecondary">
            Satu akun untuk pindah HP sendiri dan atur ulang kata sandi lewat e-mail. Staf tetap
            masuk dengan PIN.
          </Typography>
          <Stack spacing={1} sx={{ pt: 2 }}>
            <Button
              variant="contained"
              component={Link}
              to={accountPaths.register}
              data-testid="owner-register"
            >
              Daftar akun pemilik
            </Button>
            <Button component={Link} to={accountPaths.signIn} data-testid="owner-sign-in">
              Sudah punya akun? Masuk
            </Button>
          </Stack>
        </>
      )}
    </Card>
  )
}
