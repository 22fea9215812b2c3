/*
 * Keeps the owner company between registering and opening the link in the confirmation mail. The
 * account comes from the core's view, while a check asks the cloud through the core, on a button
 * press or when the page becomes visible again, and leaves the page once the address is confirmed.
 * Sending the link again is held back by a timer that starts with the page and restarts after a
 * resend or a change of address.
 */
import ChatOutlined from '@mui/icons-material/ChatOutlined'
import MailOutlined from '@mui/icons-material/MailOutlined'
import { Box, Button, Stack, Typography } from '@mui/material'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { useAction, useCore, useCoreClient } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'
import { Page, useGoBack } from '../../../ui/Page'
import { showErrorSnack, showSnack } from '../../../ui/snackbar'
import { openWhatsAppChat } from '../../../ui/whatsapp-chat'
import { supportWhatsApp } from '../../../values/identity'
import { connectedText } from './after-sign-in'
import { ChangeEmailDialog } from './ChangeEmailDialog'

/**
 * The part of the account view this page needs. The helpText is handed on as the message of the
 * WhatsApp chat.
 */
interface WaitingAccount {
  email: string | null
  helpText: string
}

export function Component() {
  const view = useCore((core) => core.ownerAccount.view)
  return (
    <Page title="Buka e-mail Anda">
      <Loaded from={view}>
        {({ account }) =>
          account ? (
            <WaitForConfirmation account={account} />
          ) : (
            <Typography>Masuk ke akun pemilik dulu.</Typography>
          )
        }
      </Loaded>
    </Page>
  )
}

/**
 * Mounted only while there is an account, so the hooks below, with their timer and listener, do
 * not run for a signed-out owner.
 */
function WaitForConfirmation({ account: { email, helpText } }: { account: WaitingAccount }) {
  const [isChecking, check] = useConfirmationCheck()
  const [isWaiting, startWaiting] = useResendWait()
  // Holds the dialog element itself; undefined means that none is open.
  const [dialog, setDialog] = useState<ReactNode>()
  // The core reports whether a mail app was opened. If it was not, the text tells the owner to do
  // it by hand.
  const openMail = useAction(
    (core) => core.ownerAccount.openEmailApp,
    (isOpen) => (isOpen ? '' : 'Buka aplikasi e-mail di HP ini, lalu ketuk tautan dari Dravio.'),
  )
  // The button below awaits run() and starts the pause only on a truthy result, so a failed
  // attempt that yields nothing truthy can be repeated at once.
  const resend = useAction(
    (core) => core.ownerAccount.resendConfirmation,
    (isSent) =>
      isSent
        ? 'Tautan baru sudah dikirim.'
        : 'E-mail belum terkirim, coba lagi nanti atau minta bantuan lewat WhatsApp.',
  )
  const changeEmail = () =>
    setDialog(<ChangeEmailDialog onClose={() => setDialog(undefined)} onChanged={startWaiting} />)
  return (
    <Stack spacing={2}>
      <Box>
        <Typography variant="body2" color="textSecondary">
          Kami kirim tautan ke
        </Typography>
        <Typography
          variant="h6"
          component="p"
          sx={{ overflowWrap: 'anywhere' }}
          data-testid="wait-email"
        >
          {email ?? '-'}
        </Typography>
      </Box>
      <Button
        variant="contained"
        startIcon={<MailOutlined />}
        onClick={() => openMail.run()}
        data-testid="wait-open-mail"
      >
        Buka Gmail
      </Button>
      <Button
        variant="outlined"
        disabled={isChecking}
        onClick={() => check()}
        data-testid="wait-check"
      >
        {isChecking ? 'Memeriksa…' : 'Saya sudah membuka tautannya'}
      </Button>
      <Typography>Belum masuk? Cek folder Spam.</Typography>
      <Stack direction="row" useFlexGap sx={{ flexWrap: 'wrap' }}>
        <Button
          disabled={isWaiting || resend.busy}
          onClick={async () => (await resend.run()) && startWaiting()}
          data-testid="wait-resend"
        >
          {isWaiting ? 'Kirim ulang (1 menit)' : 'Kirim ulang'}
        </Button>
        <Button onClick={changeEmail} data-testid="wait-change-email">
          Ganti e-mail
        </Button>
      </Stack>
      <Button
        startIcon={<ChatOutlined />}
        onClick={() => openWhatsAppChat(supportWhatsApp, helpText)}
        data-testid="wait-help"
      >
        Minta bantuan lewat WhatsApp
      </Button>
      <Typography variant="body2" color="textSecondary">
        Kos tetap bisa dipakai seperti biasa.
      </Typography>
      {dialog}
    </Stack>
  )
}

/** Asks the cloud, also by itself whenever the owner comes back from their mail. */
function useConfirmationCheck() {
  const core = useCoreClient()
  const goBack = useGoBack()
  const [isChecking, setChecking] = useState(false)
  // The guard is a ref because it changes at once. The state beside it is seen only after a
  // render, so a press and a return to the page in quick succession could both read it as false
  // and ask twice.
  const running = useRef(false)
  // A silent check keeps quiet about "not yet" and about errors, since the owner did not ask for
  // it. Good news is still shown, and the page is left in either mode.
  const check = async ({ isSilent = false } = {}) => {
    if (running.current) return
    running.current = true
    setChecking(true)
    try {
      const state = await core.ownerAccount.refresh()
      if (state.emailConfirmed) {
        showSnack(connectedText('E-mail terkonfirmasi.', state))
        goBack()
      } else if (!isSilent) {
        showSnack('E-mail belum dikonfirmasi. Buka tautan di e-mail, lalu kembali ke sini.')
      }
    } catch (error) {
      if (!isSilent) showErrorSnack(error)
    } finally {
      // Released after failures too, otherwise one lost connection would block every later check.
      running.current = false
      setChecking(false)
    }
  }
  // The listener below is registered once and would keep the check of the first render, with the
  // goBack of that time. Reading through the ref gives it the newest one.
  const latest = useRef(check)
  latest.current = check
  useEffect(() => {
    const onReturn = () => {
      // The event fires on leaving as well; only the way back is of interest.
      if (document.visibilityState === 'visible') latest.current({ isSilent: true })
    }
    document.addEventListener('visibilitychange', onReturn)
    return () => document.removeEventListener('visibilitychange', onReturn)
  }, [])
  return [isChecking, check] as const
}

const RESEND_WAIT_MS = 60_000

/** A link has just been sent: the next one is offered a minute later. */
function useResendWait() {
  // An object rather than a boolean, since each new {} differs from the last and so reruns the
  // effect. Started again 40 seconds in, the old timer is cleared and the pause ends 100 seconds
  // after the page opened, not 60.
  const [since, setSince] = useState<object | undefined>({})
  useEffect(() => {
    if (!since) return
    const timer = setTimeout(() => setSince(undefined), RESEND_WAIT_MS)
    return () => clearTimeout(timer)
  }, [since])
  return [since !== undefined, () => setSince({})] as const
}
