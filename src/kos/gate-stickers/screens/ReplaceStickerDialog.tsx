/*
 * Asks what happened to a vehicle's sticker and has it replaced with the answer as the reason.
 * Both answers share one handler, which closes the dialog after the replacement has run.
 */
import {
  Button,
  Dialog,
  DialogActions,
  DialogContent,
  DialogContentText,
  DialogTitle,
} from '@mui/material'
import { gateTexts } from '../../../catalog/gate-texts'
import { useBackToClose } from '../../../ui/back-to-close'
import { useAction } from '../../../ui/core'

interface ReplaceStickerDialogProps {
  vehicleId: string
  plate: string
  onClose: () => void
}

/** The reason is the answer: who asks for a new sticker knows what became of the old one. */
export function ReplaceStickerDialog({ vehicleId, plate, onClose }: ReplaceStickerDialogProps) {
  const replace = useAction(
    (core) => core.gateStickers.replace,
    'Stiker baru dibuat. Cetak lalu tempel.',
  )
  // Constantly true, as the dialog is open for as long as it is mounted.
  useBackToClose(true, onClose)
  // Called while rendering, with the reason; what it returns is the click handler.
  const answer = (reason: 'RUSAK' | 'HILANG') => async () => {
    // Awaited before closing, so that `busy` keeps both answers disabled meanwhile and a second
    // tap can't replace the sticker again.
    await replace.run(vehicleId, reason)
    onClose()
  }
  return (
    <Dialog open onClose={onClose}>
      <DialogTitle>Ganti stiker {plate}?</DialogTitle>
      <DialogContent>
        <DialogContentText>{gateTexts.stickerReplaceHint}</DialogContentText>
      </DialogContent>
      <DialogActions>
        <Button onClick={onClose}>Batal</Button>
        <Button onClick={answer('RUSAK')} disabled={replace.busy} data-testid="sticker-damaged">
          Rusak
        </Button>
        <Button
          variant="contained"
          onClick={answer('HILANG')}
          disabled={replace.busy}
          data-testid="sticker-lost"
        >
          Hilang
        </Button>
      </DialogActions>
    </Dialog>
  )
}
