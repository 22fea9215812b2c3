import { Button, Snackbar } from '@mui/material'
import { lazy, Suspense, useState } from 'react'
import { createPortal } from 'react-dom'
import { AppError, errorText } from '../values/app-error'
import { inTurn } from './in-turn'
import { sharedValue } from './shared-value'

interface Snack {
  /** Each message starts anew, also one with the same text. */
  id: number
  text: string
  details: string | undefined
}

const shown = sharedValue<Snack | undefined>(undefined)

const showInTurn = inTurn<Snack>(shown.set)
let count = 0

function show(text: string, details?: string) {
  count += 1
  showInTurn({ id: count, text, details })
  return count
}

export const showSnack = (text: string) => void show(text)

/** Gives an id for `takeBackSnack`. */
export const showErrorSnack = (error: unknown) =>
  show(errorText(error), error instanceof AppError ? error.details : undefined)

/** For a refusal that holds no longer: a mistyped PIN must not follow its user into the app. */
export function takeBackSnack(id: number | undefined) {
  if (id !== undefined && shown.get()?.id === id) shown.set(undefined)
}

const TechnicalDetails = lazy(() => import('./TechnicalDetails'))

/** The one place where the app answers; it stands once, at the root. */
export function Snackbars() {
  const snack = shown.use()
  const [closed, setClosed] = useState<Snack>()
  const [inspected, setInspected] = useState<{ text: string; details: string }>()
  const [isInspecting, setInspecting] = useState(false)
  const details = snack?.details
  const close = () => setClosed(snack)
  return (
    <>
      {createPortal(
        <Snackbar
          key={snack?.id}
          open={snack !== undefined && snack !== closed}
          message={snack?.text}
          // Below the title bar it covers neither the way back nor the buttons that are pressed next.
          anchorOrigin={{ vertical: 'top', horizontal: 'center' }}
          sx={{ top: { xs: 64 }, pointerEvents: details ? 'auto' : 'none' }}
          autoHideDuration={details ? 12_000 : 4_000}
          onClose={(_, reason) => reason !== 'clickaway' && close()}
          onClick={close} // whoever needs what lies below
          action={
            details && (
              <Button
                color="inherit"
                size="small"
                onClick={() => {
                  setInspected({ text: snack.text, details })
                  setInspecting(true)
                }}
              >
                Detail teknis
              </Button>
            )
          }
        />,
        // An open dialog hides the rest of the page from screen readers, but not what comes after it.
        document.body,
      )}
      {inspected && (
        <Suspense>
          <TechnicalDetails
            {...inspected}
            open={isInspecting}
            onClose={() => setInspecting(false)}
          />
        </Suspense>
      )}
    </>
  )
}
