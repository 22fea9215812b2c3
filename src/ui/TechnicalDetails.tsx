/*
 * Shows a message with its technical details in a dialog, and copies both as one text. The caller
 * owns `open`: the back button, the dialog itself and its buttons only ask for closing through
 * `onClose`.
 */
import {
  Button,
  Dialog,
  DialogActions,
  DialogContent,
  DialogTitle,
  Typography,
} from '@mui/material'
import { useBackToClose } from './back-to-close'
import { TechnicalText } from './TechnicalText'

interface TechnicalDetailsProps {
  text: string
  details: string
  open: boolean
  onClose: () => void
}

/** What the user can send to us when an error keeps coming back. */
export function TechnicalDetails({ text, details, open, onClose }: TechnicalDetailsProps) {
  useBackToClose(open, onClose)
  const copy = async () => {
    // Closing waits for the clipboard: when the write is refused, the dialog stays open and its
    // text can still be photographed.
    await navigator.clipboard.writeText(`${text}\n${details}`)
    onClose()
  }
  return (
    <Dialog open={open} onClose={onClose}>
      <DialogTitle>Detail teknis</DialogTitle>
      <DialogContent>
        <Typography gutterBottom>{text}</Typography>
        <TechnicalText>{details}</TechnicalText>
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
