/*
 * A button that asks the core for a GPS fix and hands it to the form, or opens a dialog if a
 * problem comes back. It is disabled while a request runs, so presses don't pile up. Two refs deal
 * with an answer that comes late: one tells whether the button is still mounted, the other holds
 * the newest onFix.
 */
import MyLocation from '@mui/icons-material/MyLocation'
import { Button, CircularProgress } from '@mui/material'
import { useEffect, useRef, useState } from 'react'
import { useCoreClient } from '../../../ui/core'
import type { GpsFix, GpsProblem } from '../gps-fix'
import { GpsProblemDialog } from './GpsProblemDialog'

interface UseCurrentLocationButtonProps {
  onFix: (fix: GpsFix) => void
  /** The position there is isn't exact enough. */
  retry: boolean
  testId?: string
}

export function UseCurrentLocationButton({
  onFix,
  retry,
  testId = 'pp-gps',
}: UseCurrentLocationButtonProps) {
  const core = useCoreClient()
  const isShown = useIsShown()
  // Much may be typed in the form until the position comes.
  const latest = useRef(onFix)
  // Renewed on each render. A running locate keeps the props of the render in which it was
  // pressed, and calling that older onFix could work on outdated form state.
  latest.current = onFix
  const [busy, setBusy] = useState(false)
  const [problem, setProblem] = useState<GpsProblem>()
  const locate = async () => {
    setBusy(true)
    try {
      const result = await core.mapPoint.captureGpsFix()
      // A problem comes as a string and a fix as an object, so the type alone tells them apart.
      if (typeof result === 'string') setProblem(result)
      else if (isShown.current) latest.current(result)
    } finally {
      // Runs after a throw as well, or the button would stay disabled.
      setBusy(false)
    }
  }
  return (
    <>
      <Button
        variant="outlined"
        startIcon={busy ? <CircularProgress size={18} thickness={5} /> : <MyLocation />}
        disabled={busy}
        onClick={locate}
        data-testid={testId}
        sx={{ minHeight: 48 }}
      >
        {busy ? 'Mencari lokasi…' : retry ? 'Coba lagi' : 'Pakai lokasi saat ini'}
      </Button>
      {problem && <GpsProblemDialog problem={problem} onClose={() => setProblem(undefined)} />}
    </>
  )
}

/** A form that was left must not be changed by a position that comes late. */
function useIsShown() {
  const isShown = useRef(false)
  useEffect(() => {
    // Set here and not just as the first value: React's strict mode runs an effect, its cleanup
    // and the effect again, and the ref must be true afterwards.
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])
  return isShown
}
