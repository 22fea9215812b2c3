import { Button, Snackbar } from '@mui/material'
import { useState } from 'react'
import { createPortal } from 'react-dom'
import { AppError, errorText } from '../values/app-error'
import { inTurn } from './in-turn'
import { sharedValue } from './shared-value'
import type { TechnicalDetails } from './TechnicalDetails'

interface Snack {
  /** Each message starts anew, also one with the same text. */
  id: number
  text: string
  details: string | undefined
  action: SnackAction | undefined
  /** Nobody foresaw this error: the makers should hear of it. */
  isUnexpected: boolean
  /** For who is typing in a dialog: its buttons stand between the keyboard and what was typed. */
  atTop: boolean
}

interface SnackAction {
  label: string
  run: () => void
}

const shown = sharedValue<Snack | undefined>(undefined)

let count = 0
let cleared = 0
const showInTurn = inTurn<Snack>((snack) => snack.id > cleared && shown.set(snack))

function show(
  text: string,
  { details, action, isUnexpected = false, atTop = false }: Partial<Snack> = {},
) {
  count += 1
  showInTurn({ id: count, text, details, action, isUnexpected, atTop })
  return count
}

export const showSnack = (text: string, action?: SnackAction) => void show(text, { action })

/** Gives an id for `takeBackSnack`. */
export const showErrorSnack = (error: unknown) =>
  show(errorText(error), {
    details: error instanceof AppError ? error.details : undefined,
    isUnexpected: !(error instanceof AppError),
    atTop: Boolean(document.activeElement?.closest('.MuiDialog-root')),
  })

/** For a refusal that holds no longer: a mistyped PIN must not follow its user into the app. */
export function takeBackSnack(id: number | undefined) {
  if (id !== undefined && shown.get()?.id === id) shown.set(undefined)
}

/** Also those that still wait for their turn. */
export function clearSnacks() {
  cleared = count
  shown.set(undefined)
}

const aboveEdge = 'max(var(--bottom-bar, 0px), env(safe-area-inset-bottom))'
const FLOATING_BUTTON = 72

const places = {
  top: {},
  bottom: {
    bottom: { xs: `calc(${aboveEdge} + 16px)` },
    'body:has(.MuiFab-root) &': { bottom: `calc(${aboveEdge} + ${FLOATING_BUTTON}px)` },
  },
}

const FOR_READING = 4_000
/** A text that takes more than a glance. */
const FOR_READING_MUCH = 6_000
const FOR_AN_ACTION = 8_000
const FOR_DETAILS = 12_000

/**
 * The one place where the app answers; it stands once, at the root. `onReport` takes an error that
 * nobody foresaw to its makers.
 */
export function Snackbars({ onReport }: { onReport?: (text: string) => void }) {
  const snack = shown.use()
  const [closed, setClosed] = useState<Snack>()
  const { text = '', details, action } = snack ?? {}
  const place = snack?.atTop ? 'top' : 'bottom'
  const close = () => setClosed(snack)
  const inspection = useInspection()
  const button: SnackAction | undefined = details
    ? { label: 'Detail teknis', run: () => inspection.start({ text, details }) }
    : snack?.isUnexpected && onReport
      ? { label: 'Laporkan', run: () => onReport(text) }
      : action
  return (
    <>
      {createPortal(
        <Snackbar
          key={snack?.id}
          open={snack !== undefined && snack !== closed}
          message={text}
          anchorOrigin={{ vertical: place, horizontal: 'center' }}
          // A message without a button lets taps through to what lies below.
          sx={{ ...places[place], pointerEvents: button ? 'auto' : 'none' }}
          autoHideDuration={shownFor(text, { details, action })}
          onClose={(_, reason) => reason !== 'clickaway' && close()}
          onClick={close}
          action={
            button && (
              <Button color="inherit" size="small" onClick={button.run}>
                {button.label}
              </Button>
            )
          }
        />,
        // An open dialog hides the rest of the page from screen readers, but not what comes after it.
        document.body,
      )}
      {inspection.dialog}
    </>
  )
}

function shownFor(text: string, { details, action }: Pick<Snack, 'details' | 'action'>) {
  if (details) return FOR_DETAILS
  if (action) return FOR_AN_ACTION
  return text.length > 60 ? FOR_READING_MUCH : FOR_READING
}

/** The dialog comes when it is first asked for. */
function useInspection() {
  const [inspected, setInspected] = useState<{
    Dialog: typeof TechnicalDetails
    text: string
    details: string
  }>()
  const [open, setOpen] = useState(false)
  return {
    async start(message: { text: string; details: string }) {
      const { TechnicalDetails: Dialog } = await import('./TechnicalDetails')
      setInspected({ Dialog, ...message })
      setOpen(true)
    },
    dialog: inspected && (
      <inspected.Dialog {...inspected} open={open} onClose={() => setOpen(false)} />
    ),
  }
}
