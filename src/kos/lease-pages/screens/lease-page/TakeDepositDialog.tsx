/*
 * Asks whether the rest of a deposit is taken now or was held all along, and reports the choice
 * through one callback. It keeps no state: the parent owns open and must close the dialog when
 * answer is called.
 */
import {
  Button,
  Dialog,
  DialogActions,
  DialogContent,
  DialogContentText,
  DialogTitle,
} from '@mui/material'
import { useBackToClose } from '../../../../ui/back-to-close'
import { rupiahText } from '../../../../values/money'

interface TakeDepositDialogProps {
  open: boolean
  amountIdr: number
  /** The tenant came before the house was in the app, and may have paid then. */
  mayBeHeld: boolean
  /**
   * 'TAKE' is money received now, 'HELD' is money that was already there, and undefined means the
   * user backed out, so nothing should be recorded.
   */
  answer: (how: 'TAKE' | 'HELD' | undefined) => void
}

export function TakeDepositDialog({ open, amountIdr, mayBeHeld, answer }: TakeDepositDialogProps) {
  // Batal, the dialog's own onClose and the back handling all share this, so each way out gives
  // the same undefined.
  const close = () => answer(undefined)
  useBackToClose(open, close)
  return (
    <Dialog open={open} onClose={close}>
      <DialogTitle>Terima sisa deposit</DialogTitle>
      <DialogContent>
        <DialogContentText>{rupiahText(amountIdr)} tunai.</DialogContentText>
        {mayBeHeld && (
          <Button
            variant="outlined"
            onClick={() => answer('HELD')}
            data-testid="deposit-in-held"
            sx={{ mt: 2 }}
          >
            Sudah lama saya pegang
          </Button>
        )}
      </DialogContent>
      <DialogActions>
        <Button onClick={close}>Batal</Button>
        <Button onClick={() => answer('TAKE')} data-testid="deposit-in-ok">
          Terima
        </Button>
      </DialogActions>
    </Dialog>
  )
}
