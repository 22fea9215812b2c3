/*
 * Takes the payment for one guest stay, first with a choice of methods and then with the receipt.
 * A tapped method passes the cash guard, the payment is stored, its receipt is fetched, and
 * setting that receipt switches the view. The parent mounts the dialog with what is due and takes
 * it away in onClose, so each opening starts with a new key and no receipt.
 */
import {
  Button,
  Dialog,
  DialogActions,
  DialogContent,
  DialogContentText,
  DialogTitle,
  Stack,
} from '@mui/material'
import { useState } from 'react'
import { useCashReceiptGuard } from '../../../pos/cash/screens/cash-receipt-guard'
import { useBackToClose } from '../../../ui/back-to-close'
import { useAction } from '../../../ui/core'
import { openWhatsAppChat } from '../../../ui/whatsapp-chat'
import { rupiahText } from '../../../values/money'
import type { GuestDue } from '../guest-payments'

/** Takes the money for a guest at the desk, and then offers the receipt. */
export function GuestPaymentDialog({ due, onClose }: { due: GuestDue; onClose: () => void }) {
  const { stayId, amountIdr, methods } = due
  // Whatever is tapped here twice is paid once.
  const [key] = useState(() => crypto.randomUUID())
  // Unset until the payment has gone through; its presence decides which of the two dialogs shows.
  const [receipt, setReceipt] = useState<Receipt>()
  const guardCashReceipt = useCashReceiptGuard()
  const payment = useAction(
    (core) => async (method: string) => {
      // The receipt is made from what pay returns, so the order is fixed. If fetching it fails
      // after the payment was stored, another tap sends the same key again.
      const paid = await core.guests.pay(stayId, key, method)
      const message = await core.guests.receipt(stayId, paid)
      return { ...message, number: paid.receiptNumber }
    },
    'Pembayaran tamu tersimpan',
  )
  const pay = async (method: string) => {
    // The guard is asked for every method, not just for cash, and if it says no, nothing is sent.
    // A run without a result leaves the receipt unset, so the methods stay on screen for another
    // try.
    if (await guardCashReceipt()) setReceipt((await payment.run(method))?.value)
  }
  // Closing does nothing while the payment runs, so the dialog can't vanish before its outcome is
  // known. The back gesture goes through the same check.
  const close = () => !payment.busy && onClose()
  useBackToClose(true, close)
  // Stays below the hooks, which React must meet in the same order on each render.
  if (receipt) return <GuestReceipt receipt={receipt} onClose={onClose} />
  return (
    <Dialog open fullWidth maxWidth="xs" onClose={close} data-testid="guest-pay-dialog">
      <DialogTitle>Bayar tamu {rupiahText(amountIdr)}</DialogTitle>
      <DialogContent>
        <DialogContentText>
          Uang tunai masuk Kas saya. Kuitansi bisa dikirim lewat WA.
        </DialogContentText>
        <Stack spacing={1} sx={{ pt: 2 }}>
          {methods.map(({ code, label }) => (
            <Button
              key={code}
              variant="contained"
              disabled={payment.busy}
              onClick={() => pay(code)}
              data-testid={`guest-pay-${code}`}
            >
              {label}
            </Button>
          ))}
        </Stack>
      </DialogContent>
      <DialogActions>
        <Button onClick={close}>Batal</Button>
      </DialogActions>
    </Dialog>
  )
}

interface Receipt {
  number: string
  phone: string | null
  text: string
}

function GuestReceipt({ receipt, onClose }: { receipt: Receipt; onClose: () => void }) {
  const { number, phone, text } = receipt
  const send = () => {
    openWhatsAppChat(phone, text)
    onClose()
  }
  return (
    <Dialog open fullWidth maxWidth="xs" onClose={onClose} data-testid="guest-receipt">
      <DialogTitle sx={{ overflowWrap: 'anywhere' }}>Kuitansi {number}</DialogTitle>
      <DialogContent>
        <DialogContentText sx={{ whiteSpace: 'pre-line' }}>{text}</DialogContentText>
      </DialogContent>
      <DialogActions>
        <Button onClick={onClose} data-testid="guest-receipt-done">
          Selesai
        </Button>
        <Button variant="contained" onClick={send} data-testid="guest-receipt-wa">
          Kirim WA
        </Button>
      </DialogActions>
    </Dialog>
  )
}
