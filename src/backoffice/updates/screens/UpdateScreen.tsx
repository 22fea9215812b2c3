/*
 * Shows the state of the app's own update and lets people choose a channel or ask for a check. The
 * data comes from one query, `core.updates.page`, and taps go back to actions of `core.updates`,
 * so nothing here keeps update state of its own. `Component` starts a look when the screen opens
 * and hands the loaded page to `Update`, which draws it. The phase decides whether the channel
 * buttons and the check button can be pressed.
 */
import Refresh from '@mui/icons-material/Refresh'
import {
  Alert,
  Button,
  CircularProgress,
  Stack,
  ToggleButton,
  ToggleButtonGroup,
  Typography,
} from '@mui/material'
import { useEffect } from 'react'
import { useAction, useCore, useCoreClient } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { UpdateChannel } from '../update-feed'
import type { UpdatePage } from '../update-page'
import { CopyProblem } from './CopyProblem'
import { OfferCard } from './OfferCard'

export function Component() {
  const core = useCoreClient()
  const page = useCore((core) => core.updates.page)
  // Opening the screen is enough to look for a version, without a tap. The effect depends on the
  // client alone, so a new page from the query does not start another look.
  useEffect(() => {
    void core.updates.look()
    // Whoever allowed the installation in the phone's settings comes back to see it go on.
    const resume = () => document.hidden || void core.updates.resumeAfterPermission()
    // The event comes both on leaving and on coming back; `document.hidden` lets just the return
    // through. The cleanup needs this same function, or each visit to the screen would leave one
    // more listener behind.
    document.addEventListener('visibilitychange', resume)
    return () => document.removeEventListener('visibilitychange', resume)
  }, [core])
  return (
    <Page title="Pembaruan aplikasi" width={760}>
      <Loaded from={page}>{(shown) => <Update {...shown} />}</Loaded>
    </Page>
  )
}

/**
 * The `Record` type makes a channel added to `UpdateChannel` a type error until it has its texts
 * here. The order of the keys is the order of the buttons.
 */
const channels: Record<UpdateChannel, { label: string; text: string }> = {
  stable: {
    label: 'Stabil',
    text: 'Stabil: versi yang sudah diuji. Disarankan untuk semua toko.',
  },
  beta: {
    label: 'Beta',
    text: 'Beta: versi baru lebih awal untuk toko uji coba. Bisa ada kekurangan kecil.',
  },
}

function Update({
  version,
  channel,
  phase,
  lastCheck,
  info,
  error,
  copyProblem,
  offer,
}: UpdatePage) {
  // An exclusive toggle group reports null when the chosen button is tapped again. The handler
  // below drops that null, so the page is never left without a channel.
  const change = useAction((core) => core.updates.changeChannel)
  const check = useAction((core) => core.updates.check)
  // Waiting for permission counts as rest: people can still check again or change the channel, and
  // are not stuck until they have visited the phone's settings.
  const isResting = phase === 'idle' || phase === 'needPermission'
  // Kept apart from `isResting`, because during a download or an installation the button is
  // disabled too, but must not say that it is checking.
  const isChecking = phase === 'checking'
  return (
    <Stack spacing={2}>
      <Typography data-testid="update-version">Versi di HP ini: {version}</Typography>
      <Stack spacing={1}>
        <PaddedSectionTitle>Jalur pembaruan</PaddedSectionTitle>
        <ToggleButtonGroup
          exclusive
          fullWidth
          color="primary"
          aria-label="Jalur pembaruan"
          value={channel}
          disabled={!isResting}
          onChange={(_, chosen: UpdateChannel | null) => chosen && change.run(chosen)}
        >
          {Object.entries(channels).map(([value, { label }]) => (
            <ToggleButton
              key={value}
              value={value}
              sx={{ minHeight: 48 }}
              data-testid={`update-channel-${value}`}
            >
              {label}
            </ToggleButton>
          ))}
        </ToggleButtonGroup>
        <Typography variant="body2" color="textSecondary">
          {channels[channel].text}
        </Typography>
      </Stack>
      <Button
        variant="outlined"
        startIcon={isChecking ? <CircularProgress size={20} aria-hidden /> : <Refresh />}
        disabled={!isResting}
        onClick={() => check.run()}
        data-testid="update-check"
      >
        {isChecking ? 'Memeriksa…' : 'Periksa pembaruan'}
      </Button>
      {lastCheck && (
        <Typography variant="body2" color="textSecondary">
          {lastCheck}
        </Typography>
      )}
      {info && (
        <Typography role="status" data-testid="update-info">
          {info}
        </Typography>
      )}
      {error && (
        <Alert severity="error" data-testid="update-error">
          {error}
        </Alert>
      )}
      {copyProblem && <CopyProblem text={copyProblem} />}
      {offer && <OfferCard {...offer} phase={phase} hasCopyProblem={copyProblem !== undefined} />}
      <Typography variant="body2" color="textSecondary">
        Data di HP tetap aman: versi baru dipasang di atas aplikasi lama, dan backup dibuat dulu
        sebelum memasang. Jangan hapus aplikasi lama sebelum memasang versi baru — menghapus
        aplikasi juga menghapus datanya.
      </Typography>
    </Stack>
  )
}
