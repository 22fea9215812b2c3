/*
 * Explains a GPS problem in a dialog, with directions to the setting where there are some. It
 * keeps no open state: it is open as long as it is rendered, so the caller has to stop rendering
 * it in onClose.
 */
import {
  Button,
  Dialog,
  DialogActions,
  DialogContent,
  DialogTitle,
  Typography,
} from '@mui/material'
import { useBackToClose } from '../../../ui/back-to-close'
import type { GpsProblem } from '../gps-fix'
import { gpsProblemTexts, wayToGpsSettings } from '../gps-problem'

export function GpsProblemDialog({
  problem,
  onClose,
}: {
  problem: GpsProblem
  onClose: () => void
}) {
  useBackToClose(true, onClose)
  // Standalone display mode means that the page runs as an installed app in a window of its own,
  // where the browser's address bar named in the other text doesn't exist.
  const way = wayToGpsSettings(problem, matchMedia('(display-mode: standalone)').matches)
  return (
    <Dialog open onClose={onClose} data-testid={`gps-problem-${problem}`}>
      <DialogTitle>Lokasi belum didapat</DialogTitle>
      <DialogContent>
        <Typography>{gpsProblemTexts[problem]}</Typography>
        {way && <Typography sx={{ mt: 2 }}>{way}</Typography>}
      </DialogContent>
      <DialogActions>
        <Button onClick={onClose}>Tutup</Button>
      </DialogActions>
    </Dialog>
  )
}
