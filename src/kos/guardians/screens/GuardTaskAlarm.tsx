import { Snackbar } from '@mui/material'
import { useEffect, useState } from 'react'
import { ringAlarm } from '../../../platform/alarm'
import { queryClient, useCoreClient } from '../../../ui/core'

const TICK_MS = 20_000
const SHOWN_MS = 20_000

/**
 * Stands on all pages of the guard post: rings for a task whose time has come, and lets the page
 * read again, as tasks fall due and people are late although nothing was written.
 */
export function GuardTaskAlarm() {
  const core = useCoreClient()
  const [alarm, setAlarm] = useState<{ text: string }>()
  useEffect(() => {
    const tick = async () => {
      const text = await core.guardians.tick().catch(() => null)
      if (text) {
        ringAlarm()
        setAlarm({ text })
      }
    }
    tick()
    const timer = setInterval(() => {
      tick()
      queryClient.invalidateQueries()
    }, TICK_MS)
    return () => clearInterval(timer)
  }, [core])
  return (
    <Snackbar
      open={alarm !== undefined}
      message={alarm?.text}
      autoHideDuration={SHOWN_MS}
      onClose={(_, reason) => reason !== 'clickaway' && setAlarm(undefined)}
      data-testid="task-alarm"
      anchorOrigin={{ vertical: 'top', horizontal: 'center' }}
      // It stays for long, but never before what the guard opens or taps.
      sx={{
        zIndex: 'appBar',
        top: { xs: 72 },
        pointerEvents: 'none',
        '.MuiSnackbarContent-message': { fontSize: '1.125rem', fontWeight: 700 },
      }}
    />
  )
}
