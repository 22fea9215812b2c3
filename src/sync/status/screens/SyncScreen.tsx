/*
 * Shows how sync stands on this phone and what can be done about it, all from a single page query.
 * Loaded hands the result to the parts: Standing is there in every case, CutOff and RefusedRows
 * only when there is something to tell, and isOn decides between SyncActions and SwitchOn. While
 * sync is on, the query is repeated on a timer, so the figures follow runs that were not started
 * from this screen.
 */
import { Alert, Button, Card, CardContent, Stack, Typography } from '@mui/material'
import { useEffect } from 'react'
import { Link } from 'react-router'
import { useAction, useCore } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { KeyValueRow } from '../../../ui/rows'
import { groupDigits } from '../../../values/money'
import { accountPaths } from '../../owner-account/screens/account-paths'
import type { SyncPage } from '../sync-page'
import { SwitchOn } from './SwitchOn'
import { SyncActions } from './SyncActions'

const LOOK_AGAIN_MS = 2000

/** What this phone shares with the others of its store. */
export function Component() {
  const page = useCore((core) => core.sync.page)
  const { refetch } = page
  // Only this flag goes into the effect's dependencies; with the whole page among them, each
  // changed answer would restart the timer. It is undefined until the page has loaded, and then no
  // timer runs.
  const isOn = page.data?.isOn
  // What waits to be sent changes without a word to the screens.
  useEffect(() => {
    if (!isOn) return
    const timer = setInterval(refetch, LOOK_AGAIN_MS)
    // Stops the timer when the screen is left or sync goes off; otherwise it would go on asking,
    // and a second one would join it at the next visit.
    return () => clearInterval(timer)
  }, [isOn, refetch])
  return (
    <Page title="Sinkronisasi">
      <Loaded from={page}>
        {(sync) => (
          <Stack spacing={2}>
            <Standing {...sync} />
            {sync.isCutOff && <CutOff {...sync} />}
            {sync.refused.length > 0 && <RefusedRows refused={sync.refused} />}
            {sync.isOn ? <SyncActions {...sync} /> : <SwitchOn {...sync} />}
          </Stack>
        )}
      </Loaded>
    </Page>
  )
}

/**
 * The error and the skipped rows stand outside the check of isOn, so they stay readable after sync
 * was switched off.
 */
const Standing = ({ isOn, unapplied, ...sync }: SyncPage) => (
  <Card>
    <CardContent sx={{ '&:last-child': { pb: 2 } }}>
      <KeyValueRow label="Status" value={isOn ? 'Aktif' : 'Mati'} />
      {isOn && (
        <>
          <KeyValueRow label="Kode perangkat" value={sync.deviceCode ?? '-'} />
          <KeyValueRow
            label="Belum terkirim"
            value={<span data-testid="sync-pending">{groupDigits(sync.pending)} perubahan</span>}
          />
          <KeyValueRow label="Terakhir kirim" value={sync.lastPush} />
          <KeyValueRow label="Terakhir terima" value={sync.lastPull} />
        </>
      )}
      {sync.error && (
        <Typography color="error" sx={{ pt: 1, overflowWrap: 'anywhere' }} data-testid="sync-error">
          {sync.error}
        </Typography>
      )}
      {unapplied.count > 0 && (
        <Typography sx={{ pt: 1 }} data-testid="sync-unapplied">
          {unapplied.count} data dilewati karena bentrok (mis. username sama). Yang dilewati:{' '}
          {unapplied.names}. Dicoba lagi di setiap sinkron.
        </Typography>
      )}
    </CardContent>
  </Card>
)

/**
 * Only the owner gets the way to the sign-in; anyone else is told to fetch the owner.
 */
const CutOff = ({ isOwner }: SyncPage) => (
  <Alert severity="warning" data-testid="sync-cut-off">
    {isOwner
      ? 'Server tidak lagi mengenali HP ini. Masuk lagi ke akun pemilik supaya data terkirim.'
      : 'Server tidak lagi mengenali HP ini. Minta pemilik masuk ke aplikasi di HP ini dan ke akun pemilik.'}
    {isOwner && (
      <Button component={Link} to={accountPaths.signIn} color="inherit" sx={{ display: 'flex' }}>
        Masuk akun pemilik
      </Button>
    )}
  </Alert>
)

/**
 * An entry stands for a group of rows, with the count in its name, such as '1 Kamar & biaya'. The
 * same name may come with several reasons, so both together make the key.
 */
function RefusedRows({ refused }: Pick<SyncPage, 'refused'>) {
  // Queues the refused rows again, empties the list and waits for a run, so the button says
  // 'Mengirim…' until that run is over.
  const send = useAction((core) => core.sync.sendRefused)
  return (
    <Alert severity="warning" data-testid="sync-refused">
      <Typography sx={{ fontWeight: 700 }}>Tidak diterima server</Typography>
      {refused.map(({ name, reason }) => (
        <Typography key={name + reason} variant="body2" sx={{ overflowWrap: 'anywhere' }}>
          {name}: {reason}
        </Typography>
      ))}
      <Typography variant="body2" sx={{ pt: 1 }}>
        Datanya tetap ada di HP ini, tetapi belum terlihat di HP lain.
      </Typography>
      <Button color="inherit" disabled={send.busy} onClick={() => send.run()} sx={{ ml: -1 }}>
        {send.busy ? 'Mengirim…' : 'Kirim ulang'}
      </Button>
    </Alert>
  )
}
