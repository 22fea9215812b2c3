import { Button, Snackbar } from '@mui/material'
import { useState } from 'react'
import { createPortal } from 'react-dom'
import { type Snack, type SnackAction, shownSnack } from './snackbar'
import type { TechnicalDetails } from './TechnicalDetails'

const aboveEdge = 'max(var(--bottom-bar, 0px), var(--home-tabs, 0px), env(safe-area-inset-bottom))'

const places = {
  top: {},
  bottom: { bottom: { xs: `calc(${aboveEdge} + 16px)` } },
}

const FOR_READING = 4_000
/** A text that takes more than a glance. */
const FOR_READING_MUCH = 6_000
const FOR_AN_ACTION = 8_000
const FOR_DETAILS = 12_000

export interface SnackPlaceProps {
  /** Takes an error that nobody foresaw to its makers. */
  onReport: (text: string) => void
}

/** Where the app answers. */
export function SnackPlace({ onReport }: SnackPlaceProps) {
  const snack = shownSnack.use()
  const [closed, setClosed] = useState<Snack>()
  const { text = '', details, action } = snack ?? {}
  const place = snack?.atTop ? 'top' : 'bottom'
  const close = () => setClosed(snack)
  const inspection = useInspection()
  const button: SnackAction | undefined = details
    ? { label: 'Detail teknis', run: () => inspection.start({ text, details }) }
    : snack?.isUnexpected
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
          // A tap on it only closes it: nobody sees what lies below.
          sx={places[place]}
          autoHideDuration={snack?.isWaiting ? null : shownFor(text, { details, action })}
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
