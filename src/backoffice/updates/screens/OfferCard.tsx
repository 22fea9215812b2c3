/*
 * Shows an offered version with its notes and the one step that is possible now. The card itself
 * keeps no state: `NextStep` picks text and buttons from the phase it is given, and taps go to the
 * core's `updates`, whose work changes that phase. The notes are drawn by a component that other
 * screens can use too.
 */
import SystemUpdateOutlined from '@mui/icons-material/SystemUpdateOutlined'
import { Button, Card, CardContent, LinearProgress, Stack, Typography } from '@mui/material'
import { useCoreClient } from '../../../ui/core'
import type { OfferCard as Offer } from '../update-page'
import type { UpdatePhase } from '../update-state'

/**
 * The texts come ready-made from the update page's offer; only the phase and the copy problem are
 * added here.
 */
interface OfferCardProps extends Offer {
  phase: UpdatePhase
  /** Its own buttons say how to go on. */
  hasCopyProblem: boolean
}

/**
 * The whole offer is handed on to `NextStep`, so a new field reaches it without a change here.
 */
export const OfferCard = (offer: OfferCardProps) => (
  <Card data-testid="update-offer">
    <CardContent component={Stack} spacing={1.5}>
      <div>
        <Typography variant="h6" component="h2">
          {offer.title}
        </Typography>
        <Typography variant="body2" color="textSecondary">
          {offer.details}
        </Typography>
      </div>
      {offer.isForced && (
        <Typography color="error">
          Wajib diperbarui: versi di HP ini sudah tidak didukung.
        </Typography>
      )}
      {offer.notes && <ReleaseNotes>{offer.notes}</ReleaseNotes>}
      <NextStep {...offer} />
      {offer.signerWarning && <Typography color="error">{offer.signerWarning}</Typography>}
    </CardContent>
  </Card>
)

/** The maker's text as it is written: nothing in it becomes a link or a part of the page. */
export const ReleaseNotes = ({ children }: { children: string }) => (
  <Typography sx={{ whiteSpace: 'pre-line', overflowWrap: 'anywhere' }} data-testid="update-notes">
    {children}
  </Typography>
)

/**
 * Exactly one step is drawn for a phase, so a button for installing never stands beside a running
 * download.
 */
function NextStep({ phase, progress, button, signerWarning, hasCopyProblem }: OfferCardProps) {
  const { updates } = useCoreClient()
  switch (phase) {
    // The bar is hidden from screen readers, because the status text below it tells them the same
    // progress.
    case 'downloading':
      return (
        <>
          <LinearProgress variant="determinate" value={progress.percent} aria-hidden />
          <Typography role="status">{progress.text}</Typography>
          <Button onClick={() => updates.cancelDownload()} data-testid="update-cancel">
            Batal
          </Button>
        </>
      )
    // There is no cancel button any more: the download, which is what the signal ends, is over.
    case 'verifying':
      return <Typography role="status">Memeriksa file…</Typography>
    case 'needPermission':
      return <InstallPermissionPanel />
    case 'installing':
      return (
        <Typography role="status">
          Ikuti layar pemasangan Android lalu tekan "Perbarui". Aplikasi akan tertutup sebentar;
          buka lagi setelah selesai.
        </Typography>
      )
    // Idle and copying both come here. While the data is copied the button stays visible but
    // disabled, and a signer warning disables it even when idle. With a copy problem it is left
    // out, or there would be two ways to start the same installation.
    default:
      return hasCopyProblem ? null : (
        <Button
          variant="contained"
          startIcon={<SystemUpdateOutlined />}
          disabled={phase !== 'idle' || signerWarning !== undefined}
          onClick={() => updates.install()}
          data-testid="update-install"
        >
          {button}
        </Button>
      )
  }
}

/**
 * The second button is for those whose return from the settings did not start the installation by
 * itself. It asks the phone again, so a tap without the permission changes nothing.
 */
function InstallPermissionPanel() {
  const { updates } = useCoreClient()
  return (
    <Stack spacing={1.5} data-testid="update-permission">
      <Typography sx={{ fontWeight: 700 }}>Izinkan pemasangan dari aplikasi ini</Typography>
      <Typography>
        Sekali saja: tekan "Buka pengaturan", nyalakan "Izinkan dari sumber ini", lalu kembali ke
        aplikasi. Pemasangan lanjut sendiri.
      </Typography>
      <Stack direction="row" useFlexGap spacing={1} sx={{ flexWrap: 'wrap' }}>
        <Button variant="contained" onClick={() => updates.openInstallSettings()}>
          Buka pengaturan
        </Button>
        <Button variant="outlined" onClick={() => updates.resumeAfterPermission()}>
          Sudah, pasang
        </Button>
      </Stack>
    </Stack>
  )
}
