/*
 * Tells in numbers what a finished import did. It keeps no state: the caller shows it by rendering
 * it and must take it away in `onClose`, through which the button and the dialog's own ways of
 * closing all go.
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
import { groupDigits } from '../../../values/money'
import type { ImportResult } from '../import-planner'

/**
 * The line on opening balances is left out when there are none, while the other counts are shown
 * even at zero.
 */
export function ImportResultDialog({
  result: { total, created, updated, unchanged, openingBalances },
  onClose,
}: {
  result: ImportResult
  onClose: () => void
}) {
  // Fixed at true, like `open` below, because this component is mounted only while the dialog is
  // to be seen.
  useBackToClose(true, onClose)
  return (
    <Dialog open onClose={onClose} data-testid="import-result">
      <DialogTitle>Impor selesai</DialogTitle>
      <DialogContent>
        <Typography>{groupDigits(total)} baris diperiksa.</Typography>
        <Typography>
          {groupDigits(created)} data baru, {groupDigits(updated)} diperbarui,{' '}
          {groupDigits(unchanged)} tidak berubah.
        </Typography>
        {openingBalances > 0 && (
          <Typography>
            {groupDigits(openingBalances)} saldo awal dicatat ("Saldo awal impor").
          </Typography>
        )}
        <Typography variant="body2" color="textSecondary" sx={{ mt: 2 }}>
          Data ikut sinkron ke HP / komputer lain saat sinkronisasi aktif.
        </Typography>
      </DialogContent>
      <DialogActions>
        <Button onClick={onClose} autoFocus data-testid="import-done">
          Selesai
        </Button>
      </DialogActions>
    </Dialog>
  )
}
