/*
 * Shows a card with the one step that comes next on the way to tenant links, and lets the owner
 * take it or put it off. nextStep turns the owner account's view into a text, a button label and a
 * path. A step with a path makes the button a link to that screen; the step without one opens
 * SwitchOnDialog on the spot.
 */
import LinkIcon from '@mui/icons-material/Link'
import { Box, Button, Card, Typography } from '@mui/material'
import { useState } from 'react'
import { Link } from 'react-router'
import { useAction, useCore } from '../../../ui/core'
import { accountPaths } from '../../owner-account/screens/account-paths'
import { SwitchOnDialog } from './SwitchOnDialog'

/** On the home of an owner whose tenants have no links yet: it always leads to the next step. */
export function OwnerAccountPrompt() {
  const { data, isPending } = useCore((core) => core.ownerAccount.view)
  const snooze = useAction((core) => core.ownerAccount.snoozePrompt)
  const [isAsking, setAsking] = useState(false)
  // Until the view has loaded, data is undefined and nextStep answers with the sign-up step. The
  // card is laid out with that but kept invisible, so it holds its place on the page without
  // showing a wrong step.
  const step = nextStep(data)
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
        {step.text}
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
          {...(step.path ? { component: Link, to: step.path } : { onClick: () => setAsking(true) })}
          sx={{ flex: 1 }}
          data-testid="home-free-link-go"
        >
          {step.label ?? 'Lanjutkan'}
        </Button>
      </Box>
      {isAsking && <SwitchOnDialog onClose={() => setAsking(false)} />}
    </Card>
  )
}

interface Standing {
  /** The phone has its token. */
  isConnected: boolean
  /**
   * Undefined leads to signing up. An account whose e-mail is null is still asked to confirm, with
   * 'Anda' in place of the address.
   */
  account: { email: string | null; emailConfirmed: boolean } | undefined
}

/**
 * Without a label the button says 'Lanjutkan'.
 */
interface Step {
  text: string
  label?: string
  /** None: the last step is asked here. */
  path?: string
}

/**
 * Checks from the last step back to the first, so a connected phone is asked to back up whatever
 * its account says. Not connected, with an account whose emailConfirmed is false, it leads to
 * accountPaths.confirm; with true, to accountPaths.account.
 */
function nextStep({ isConnected, account }: Partial<Standing> = {}): Step {
  if (isConnected) {
    return {
      text: 'Tinggal satu langkah: cadangkan data kos ke server, supaya penghuni bisa membuka tautannya.',
    }
  }
  if (!account) {
    return {
      text: 'Penghuni bisa melihat tagihan, kuitansi, dan lapor gangguan dari tautan. Cukup daftar akun pemilik dengan e-mail, sekali saja.',
      label: 'Daftar akun pemilik',
      path: accountPaths.register,
    }
  }
  return account.emailConfirmed
    ? {
        text: 'E-mail sudah dikonfirmasi. HP ini tersambung sendiri begitu ada internet.',
        path: accountPaths.account,
      }
    : {
        text: `Tinggal satu langkah: buka tautan konfirmasi di e-mail ${account.email ?? 'Anda'}.`,
        path: accountPaths.confirm,
      }
}
