import { Button, Snackbar } from '@mui/material'
import { lazy, Suspense, useEffect, useState } from 'react'
import { AppError, errorText } from '../app/app-error'
import { sharedValue } from './shared-value'

interface Snack {
  text: string
  details?: string | undefined
}

const shown = sharedValue<Snack | undefined>(undefined)

export const showSnack = (text: string) => shown.set({ text })

export const showErrorSnack = (error: unknown) =>
  shown.set({
    text: errorText(error),
    details: error instanceof AppError ? error.details : undefined,
  })

const TechnicalDetails = lazy(() => import('./TechnicalDetails'))

/** The one place where the app answers; it stands once, at the root. */
export function Snackbars() {
  const snack = shown.use()
  const [open, setOpen] = useState(false)
  const [inspected, setInspected] = useState<Required<Snack>>()
  useEffect(() => setOpen(snack !== undefined), [snack])
  const details = snack?.details
  return (
    <>
      <Snackbar
        key={snack?.text}
        open={open}
        message={snack?.text}
        // Below the title bar it covers neither the way back nor the buttons that are pressed next.
        anchorOrigin={{ vertical: 'top', horizontal: 'center' }}
        sx={{ top: { xs: 64 }, pointerEvents: details ? 'auto' : 'none' }}
        autoHideDuration={details ? 12_000 : 4_000}
        onClose={(_, reason) => reason !== 'clickaway' && setOpen(false)}
        action={
          details && (
            <Button
              color="inherit"
              size="small"
              onClick={() => {
                setOpen(false)
                setInspected({ text: snack.text, details })
              }}
            >
              Detail teknis
            </Button>
          )
        }
      />
      {inspected && (
        <Suspense>
          <TechnicalDetails {...inspected} onClose={() => setInspected(undefined)} />
        </Suspense>
      )}
    </>
  )
}
