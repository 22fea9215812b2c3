/*
 * Shows one of three things on a phone that wants to join a store: what the owner still has to do,
 * a form for the device code, or the progress of the download. The core's view decides which, and
 * it also supplies the progress, so the form doesn't keep any count itself. Saving the form runs
 * the whole join, and its result names the store in the closing message.
 */
import CloudDownloadOutlined from '@mui/icons-material/CloudDownloadOutlined'
import { Button, LinearProgress, Stack, Typography } from '@mui/material'
import { useEffect } from 'react'
import { Link } from 'react-router'
import { browserPagePhone } from '../../../platform/page-phone'
import { useCore } from '../../../ui/core'
import { useForm } from '../../../ui/form'
import { Loaded } from '../../../ui/Loaded'
import { BottomBar, Page } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { groupDigits } from '../../../values/money'
import { accountPaths } from '../../owner-account/screens/account-paths'
import type { JoinPhase, JoinProgress } from '../join-store'
import { DeviceCodeField, refusedCode } from './DeviceCodeField'

/** On a phone without a store: takes part in the one that other phones of its owner share. */
export function Component() {
  const view = useCore((core) => core.joining.view)
  return (
    <Page title="Gabung ke toko">
      <Loaded from={view}>
        {({ owner, progress }) =>
          owner === 'READY' ? <JoinForm progress={progress} /> : <OwnerFirst owner={owner} />
        }
      </Loaded>
    </Page>
  )
}

const introduction =
  'Untuk HP tambahan, atau HP di toko yang sudah memakai komputer kasir Dravio. Data toko akan diunduh, lalu masuk memakai akun yang sudah ada.'

/**
 * UNCONFIRMED means that the owner has signed in but not yet confirmed the e-mail, so the button
 * leads to the confirmation and the hint about backup files is left out.
 */
function OwnerFirst({ owner }: { owner: 'SIGNED_OUT' | 'UNCONFIRMED' }) {
  const isSignedIn = owner === 'UNCONFIRMED'
  return (
    <Stack component="section" spacing={2}>
      <Typography>{introduction}</Typography>
      <Typography color="textSecondary">
        {isSignedIn
          ? 'Tinggal satu langkah: buka tautan konfirmasi di e-mail pemilik.'
          : 'Pemilik kos perlu masuk dulu ke akun pemilik di HP ini, cukup sekali.'}
      </Typography>
      {!isSignedIn && (
        <Typography color="textSecondary">
          Hanya punya file cadangan? Buat toko baru dulu, lalu pulihkan file itu di Pengaturan →
          Cadangan.
        </Typography>
      )}
      <BottomBar>
        <Button
          variant="contained"
          fullWidth
          component={Link}
          to={isSignedIn ? accountPaths.confirm : accountPaths.signIn}
          data-testid="join-owner"
        >
          {isSignedIn ? 'Konfirmasi e-mail' : 'Masuk akun pemilik'}
        </Button>
      </BottomBar>
    </Stack>
  )
}

function JoinForm({ progress }: { progress: JoinProgress | undefined }) {
  // H2 is offered because the first phone's example is H1. On a third phone it may be taken, and
  // the refusal then appears at the field.
  const form = useForm(
    { deviceCode: 'H2' },
    {
      draft: 'gabung-toko',
      // refusedCode throws in every case, so a failed join can't reach doneText. Errors about the
      // code move to its field and others pass unchanged.
      save: (core, { deviceCode }) => core.joining.join(deviceCode).catch(refusedCode),
      doneText: ({ name }) => `Tergabung ke ${name} — masuk dengan akun toko`,
    },
  )
  // The form never reports unsaved input, so the code alone doesn't count as something to lose.
  // Submitting is disabled while progress exists, as joinStore would refuse a second join with
  // JOINING.
  return (
    <PageForm
      form={{ ...form, hasUnsaved: () => false }}
      submit="Gabung & unduh data"
      busyText="Mengunduh…"
      icon={CloudDownloadOutlined}
      disabled={progress !== undefined}
      testId="join-submit"
      spacing={3}
    >
      {progress ? (
        <Progress {...progress} />
      ) : (
        <>
          <Typography>{introduction}</Typography>
          <DeviceCodeField
            {...form.text('deviceCode', {
              // Only a blank code is caught here. The shape is checked on saving: "H-2" passes
              // this line and comes back from readDeviceCode as VALIDATION.
              check: (code) => !code.trim() && 'Isi kode untuk HP ini, mis. H2.',
              help: 'Unik per toko, mis. H2 (HP kedua)',
            })}
          />
        </>
      )}
    </PageForm>
  )
}

/**
 * Keyed by JoinPhase, so a new phase without a text fails the type check.
 */
const phaseTexts: Record<JoinPhase, string> = {
  registering: 'Mendaftarkan perangkat…',
  pulling: 'Mengunduh data toko…',
  finishing: 'Menyelesaikan…',
}

function Progress({ phase, received }: JoinProgress) {
  // A phone that goes to sleep stops loading.
  useEffect(() => {
    // The empty dependency list asks for this once, when the progress appears, and not again at
    // each page of rows. The cleanup lets the screen sleep again once the progress is gone,
    // whether the join succeeded or failed.
    const { device } = browserPagePhone()
    void device.keepScreenOn(true)
    return () => void device.keepScreenOn(false)
  }, [])
  // The count is left out while it is 0, as it is during registration. Digits of equal width keep
  // the line from shifting as the number grows.
  return (
    <Stack spacing={2} role="status" data-testid="join-progress">
      <LinearProgress aria-hidden />
      <Typography sx={{ fontVariantNumeric: 'tabular-nums' }}>
        {phaseTexts[phase]} {received > 0 && `(${groupDigits(received)} data)`}
      </Typography>
      <Typography color="textSecondary">
        Biarkan aplikasi terbuka sampai selesai. Bila internet terputus, unduhan dilanjutkan
        sendiri.
      </Typography>
    </Stack>
  )
}
