import {
  Button,
  Dialog,
  DialogActions,
  DialogContent,
  DialogContentText,
  DialogTitle,
} from '@mui/material'
import { useCashReceiptGuard } from '../../../../pos/cash/screens/cash-receipt-guard'
import { useBackToClose } from '../../../../ui/back-to-close'
import { useAction } from '../../../../ui/core'
import { rupiahText } from '../../../../values/money'

interface TakeDepositDialogProps {
  leaseId: string
  amountIdr: number
  /** The tenant came before the house was in the app, and may have paid then. */
  mayBeHeld: boolean
  onClose: () => void
}

export function TakeDepositDialog({
  leaseId,
  amountIdr,
  mayBeHeld,
  onClose,
}: TakeDepositDialogProps) {
  const guardCashReceipt = useCashReceiptGuard()
  const take = useAction((core) => core.leases.addDeposit, 'Deposit diterima')
  const note = useAction((core) => core.leases.addDeposit, 'Deposit lama dicatat')
  const isBusy = take.busy || note.busy
  const close = () => !isBusy && onClose()
  useBackToClose(true, close)
  const receive = async () => {
    if ((await guardCashReceipt()) && (await take.run(leaseId, amountIdr))) onClose()
  }
  const noteHeld = async () => {
    if (await note.run(leaseId, amountIdr, { opening: true })) onClose()
  }
  return (
    <Dialog open onClose={close}>
      <DialogTitle>Terima sisa deposit</DialogTitle>
      <DialogContent>
        <DialogContentText>{rupiahText(amountIdr)} tunai.</DialogContentText>
        {mayBeHeld && (
          <Button
            variant="outlined"
            disabled={isBusy}
            onClick={noteHeld}
            data-testid="deposit-in-held"
            sx={{ mt: 2 }}
          >
            Sudah lama saya pegang
          </Button>
        )}
      </DialogContent>
      <DialogActions>
        <Button onClick={close}>Batal</Button>
        <Button disabled={isBusy} onClick={receive} data-testid="deposit-in-ok">
          Terima
        </Button>
      </DialogActions>
    </Dialog>
  )
}
