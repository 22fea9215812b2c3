/*
 * Watches for a notice about a new version and brings it up at a quiet moment. An offer becomes a
 * question, a block makes the update required, and a cover is drawn over the page for as long as
 * the notice lasts. An effect looks again and again until nothing is begun, and then tells the
 * notice once.
 */
import { Box, CircularProgress, Typography } from '@mui/material'
import { useEffect, useRef } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { didNotTakeOver, onNewVersion } from '../../../platform/update'
import { askConfirmation } from '../../../ui/confirm'
import { useCore, useCoreClient } from '../../../ui/core'
import { isFirstPage, isNothingBegun } from '../../../ui/nothing-begun'

const LOOK_EVERY_MS = 500

/** Tells of a new version where nobody is in the middle of anything: on a first page, with nothing open. */
export function UpdateNotices() {
  const core = useCoreClient()
  const navigate = useNavigate()
  const { pathname } = useLocation()
  const { data: notice } = useCore((core) => core.app.updateNotice)
  const isFirst = isFirstPage(pathname)
  // A ref outlives a new run of the effect, so a notice that changes while a question is open does
  // not open a second one.
  const isTelling = useRef(false)

  useEffect(() => onNewVersion(() => void core.updates.newVersionCame()), [core])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same offer is told once
  useEffect(() => {
    // A cover needs no quiet moment and is drawn directly below.
    if (!notice || notice.kind === 'cover' || !isFirst) return
    const tell = async () => {
      if (notice.kind === 'block') return didNotTakeOver() ? undefined : core.updates.require()
      const { title, text } = notice
      const isWanted = await askConfirmation({
        title,
        text,
        yes: 'Perbarui',
        no: 'Nanti',
        testId: 'update-accept',
        noTestId: 'update-later',
      })
      // This comes before the answer is looked at, so "Nanti" and "Perbarui" both put the offer
      // off.
      await core.updates.postpone()
      if (!isWanted) return
      navigate('/pembaruan')
      await core.updates.install()
    }
    // A busy moment only means another look 500 ms later. The timer ends before the telling
    // begins, so it cannot tell twice.
    const timer = setInterval(() => {
      if (isTelling.current || !isNothingBegun()) return
      clearInterval(timer)
      isTelling.current = true
      void tell().finally(() => {
        isTelling.current = false
      })
    }, LOOK_EVERY_MS)
    // Leaving the first page stops the looking, but does not close a question that is already
    // open.
    return () => clearInterval(timer)
  }, [JSON.stringify(notice), isFirst])

  return notice?.kind === 'cover' ? <Cover text={notice.text} /> : null
}

/** Whoever began something now, such as taking money, would be interrupted by the new version. */
const Cover = ({ text }: { text: string }) => (
  <Box
    role="status"
    data-testid="update-cover"
    sx={{
      position: 'fixed',
      inset: 0,
      zIndex: 'tooltip',
      display: 'grid',
      alignContent: 'center',
      justifyItems: 'center',
      gap: 2,
      p: 3,
      textAlign: 'center',
      bgcolor: 'background.default',
    }}
  >
    <CircularProgress aria-hidden />
    <Typography variant="h6">{text}</Typography>
    <Typography color="textSecondary">
      Jangan tutup aplikasi. Setelah selesai, aplikasi terbuka lagi dengan data yang sama.
    </Typography>
  </Box>
)
