/*
 * Invites an owner to switch on free links for tenants, and changes its text and target with the
 * state of the account. Without one it leads to registering, with an unconfirmed address to the
 * confirmation page, and after that to the account page. Postponing is passed to the core; the
 * card keeps no state of its own for it.
 */
import LinkIcon from '@mui/icons-material/Link'
import { Box, Button, Card, Typography } from '@mui/material'
import { Link } from 'react-router'
import { useAction, useCore } from '../../../ui/core'
import { accountPaths } from './account-paths'

/** On the home of an owner whose tenants have no links yet. */
export function OwnerAccountPrompt() {
  // While the answer is pending the card is hidden by visibility, not removed, so it keeps its
  // space and the home does not jump when it appears.
  const { data, isPending } = useCore((core) => core.ownerAccount.view)
  const snooze = useAction((core) => core.ownerAccount.snoozePrompt)
  const account = data?.account
  // Means something only with an account. Without one it works out to the confirm page, which is
  // why the button tests account first and goes to register instead.
  const next = account?.emailConfirmed ? accountPaths.account : accountPaths.confirm
  return (
    // Who has an account is not asked for one, however short.
    <Card sx={{ p: 2, visibility: isPending ? 'hidden' : 'visible' }} data-testid="home-free-link">
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1.5 }}>
        <LinkIcon color="primary" />
        <Typography component="h2" sx={{ fontWeight: 700 }}>
          Nyalakan tautan penghuni gratis
        </Typography>
      </Box>
      <Typography variant="body2" color="textSecondary" sx={{ my: 1.5, overflowWrap: 'anywhere' }}>
        {promptText(account)}
      </Typography>
      <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1 }}>
        <Button
          disabled={snooze.busy}
          onClick={() => snooze.run()}
          data-testid="home-free-link-later"
        >
          Nanti
        </Button>
        <Button
          variant="contained"
          component={Link}
          to={account ? next : accountPaths.register}
          sx={{ flex: 1 }}
          data-testid="home-free-link-go"
        >
          {account ? 'Lanjutkan' : 'Daftar akun pemilik'}
        </Button>
      </Box>
    </Card>
  )
}

/**
 * Three states, in the order an owner passes through them. A null e-mail in the middle one reads
 * "e-mail Anda", so the sentence stays whole.
 */
function promptText(account: { email: string | null; emailConfirmed: boolean } | undefined) {
  if (!account) {
    return 'Penghuni bisa melihat tagihan, kuitansi, dan lapor gangguan dari tautan. Cukup daftar akun pemilik dengan e-mail, sekali saja.'
  }
  return account.emailConfirmed
    ? 'E-mail sudah dikonfirmasi. HP ini tersambung sendiri begitu ada internet.'
    : `Tinggal satu langkah: buka tautan konfirmasi di e-mail ${account.email ?? 'Anda'}.`
}
