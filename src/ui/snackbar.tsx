import {
  Button,
  Dialog,
  DialogActions,
  DialogContent,
  DialogTitle,
  Snackbar,
  Typography,
} from '@mui/material'
import { useEffect, useState } from 'react'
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

/** The one place where the app answers; it stands once, at the root. */
export function Snackbars() {
  const snack = shown.use()
  const [open, setOpen] = useState(false)
  const [inspected, setInspected] = useState<Snack>()
  useEffect(() => setOpen(snack !== undefined), [snack])
  return (
    <>
      <Snackbar
        key={snack?.text}
        open={open}
        message={snack?.text}
        // Below the title bar it covers neither the way back nor the buttons that are pressed next.
        anchorOrigin={{ vertical: 'top', horizontal: 'center' }}
        sx={{ top: { xs: 64 }, pointerEvents: snack?.details ? 'auto' : 'none' }}
        autoHideDuration={snack?.details ? 12_000 : 4_000}
        onClose={(_, reason) => reason !== 'clickaway' && setOpen(false)}
        action={
          snack?.details && (
            <Button
              color="inherit"
              size="small"
              onClick={() => {
                setOpen(false)
                setInspected(snack)
              }}
            >
              Detail teknis
            </Button>
          )
        }
      />
      <TechnicalDetails snack={inspected} onClose={() => setInspected(undefined)} />
    </>
  )
}

function TechnicalDetails({ snack, onClose }: { snack: Snack | undefined; onClose: () => void }) {
  const copy = async () => {
    await navigator.clipboard.writeText(`${snack?.text}\n${snack?.details}`)
    onClose()
  }
  return (
    <Dialog open={snack !== undefined} onClose={onClose}>
      <DialogTitle>Detail teknis</DialogTitle>
      <DialogContent>
        <Typography gutterBottom>{snack?.text}</Typography>
        <TechnicalText>{snack?.details}</TechnicalText>
        <Typography color="textSecondary">
          Foto layar ini atau tekan Salin, lalu kirim ke tim Dravio.
        </Typography>
      </DialogContent>
      <DialogActions>
        <Button onClick={copy}>Salin</Button>
        <Button onClick={onClose}>Tutup</Button>
      </DialogActions>
    </Dialog>
  )
}

export const TechnicalText = ({ children }: { children: string | undefined }) => (
  <Typography
    component="pre"
    data-testid="technical-detail"
    sx={{
      fontFamily: 'monospace',
      fontSize: 12,
      whiteSpace: 'pre-wrap',
      overflowWrap: 'anywhere',
      userSelect: 'text',
      my: 2,
    }}
  >
    {children}
  </Typography>
)
