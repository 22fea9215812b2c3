/*
 * Cancels a payment in two steps that hang on one piece of state, the reason. The first dialog
 * only hands the typed reason back; the second sends it to the core with the payment id and the
 * PIN.
 */
import { useState } from 'react'
import { useCore } from '../../../ui/core'
import { OwnPinDialog, ReasonDialog } from './ask-dialogs'

interface CancelPaymentDialogProps {
  payment: { id: string; number: string; amountText: string }
  onClose: () => void
}

/** Takes a reason, and then one's own PIN. */
export function CancelPaymentDialog({
  payment: { id, number, amountText },
  onClose,
}: CancelPaymentDialogProps) {
  // Undefined means that the first step is still open. Setting it swaps the dialogs.
  const [reason, setReason] = useState<string>()
  // Falls back to no notes, so the dialog need not wait for them.
  const { data: notes = [] } = useCore((core) => core.payments.cancelNotes, id)
  return reason === undefined ? (
    <ReasonDialog
      title={`Batalkan pembayaran ${number}?`}
      messages={[
        `Pembayaran tidak dihapus. Dicatat koreksi minus ${amountText} dan uangnya dikembalikan lewat retur.`,
        ...notes,
      ]}
      submit="Batalkan pembayaran"
      cancel="Tutup"
      minLength={3}
      save={async (_, typed) => typed}
      onSaved={setReason}
      onClose={onClose}
    />
  ) : (
    <OwnPinDialog
      title="PIN untuk membatalkan pembayaran"
      save={(core, pin) => core.payments.cancelPayment({ paymentId: id, reason, pin })}
      doneText="Pembayaran dibatalkan"
      onClose={onClose}
    />
  )
}
