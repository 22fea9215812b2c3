/*
 * Lists the payments of a bill, with a warning on top when one seems to have been made twice.
 * Cancelling from a payment or from the warning goes through the same state, which opens one
 * shared dialog for the chosen payment. Keeping both payments needs no dialog and runs straight
 * from the warning.
 */
import { Box, Button, Card, Stack, Typography } from '@mui/material'
import { useState } from 'react'
import { useAction } from '../../../ui/core'
import { PaddedSectionTitle } from '../../../ui/rows'
import { dayTimeText } from '../../../values/days'
import type { BillDetail, BillPaymentView } from '../bill-detail'
import { CancelPaymentDialog } from './CancelPaymentDialog'
import { PaymentReceiptButtons } from './PaymentReceiptButtons'

/** What was paid on the bill, with the receipts. */
export function BillPayments({ bill }: { bill: BillDetail }) {
  // This is the payment that somebody asks to cancel, not one that is cancelled already. Closing
  // the dialog clears it.
  const [cancelled, setCancelled] = useState<BillPaymentView>()
  // It has to come after the hook, since React needs the same hooks on every render. Without
  // payments the cancel note is not shown either.
  if (bill.payments.length === 0) return null
  return (
    <>
      <PaddedSectionTitle>Pembayaran</PaddedSectionTitle>
      {bill.twicePaid && <TwicePaid bill={bill} payment={bill.twicePaid} onCancel={setCancelled} />}
      <Stack spacing={1}>
        {bill.payments.map((payment) => (
          <Payment key={payment.id} payment={payment} onCancel={setCancelled} />
        ))}
      </Stack>
      {bill.cancelNote && (
        <Typography
          variant="body2"
          color="textSecondary"
          sx={{ mt: 1.5 }}
          data-testid="bill-void-note"
        >
          {bill.cancelNote}
        </Typography>
      )}
      {cancelled && (
        <CancelPaymentDialog payment={cancelled} onClose={() => setCancelled(undefined)} />
      )}
    </>
  )
}

/**
 * Shared with the warning, so that both hand the whole payment to the dialog and not just its id.
 */
interface PaymentProps {
  payment: BillPaymentView
  onCancel: (payment: BillPaymentView) => void
}

function Payment({ payment, onCancel }: PaymentProps) {
  // A cancelled payment stays in the list, struck through and marked in words. The flags yield
  // false when they don't apply, and the filter drops these and an empty reason before joining, so
  // no stray dots remain.
  const { number, method, isCancelled, isForNextBill, amountText, at, reason } = payment
  // On a narrow screen the amount wraps below the number, and its automatic margin keeps it at the
  // right edge.
  return (
    <Card sx={{ p: 2 }} data-testid={`bill-pay-${number}`}>
      <Box sx={{ display: 'flex', flexWrap: 'wrap', columnGap: 2 }}>
        <Typography
          sx={{ flex: '1 1 8rem', ...(isCancelled && { textDecoration: 'line-through' }) }}
        >
          {[number, method, isCancelled && 'dibatalkan'].filter(Boolean).join(' · ')}
        </Typography>
        <Typography sx={{ ml: 'auto', fontWeight: 600, fontVariantNumeric: 'tabular-nums' }}>
          {amountText}
        </Typography>
      </Box>
      <Typography variant="body2" color="textSecondary">
        {[dayTimeText(at), isForNextBill && 'untuk tagihan berikutnya', reason]
          .filter(Boolean)
          .join(' · ')}
      </Typography>
      {payment.hasReceipt && (
        <Box sx={{ mt: 1.5 }}>
          <PaymentReceiptButtons paymentId={payment.id} />
        </Box>
      )}
      {payment.canCancel && (
        <Button
          color="error"
          onClick={() => onCancel(payment)}
          sx={{ mt: 1 }}
          data-testid={`bill-void-${number}`}
        >
          Batalkan
        </Button>
      )}
    </Card>
  )
}

/**
 * The two buttons depend on separate permissions, so one person may see both, another just the
 * text. Cancelling passes on the payment named in the warning, and nothing is cancelled until the
 * dialog is answered.
 */
function TwicePaid({
  bill: { canKeepTwice, canCancelPayments },
  payment,
  onCancel,
}: {
  bill: BillDetail
  /**
   * The caller draws this only when twicePaid is set, so undefined is ruled out here.
   */
  payment: NonNullable<BillDetail['twicePaid']>
  onCancel: PaymentProps['onCancel']
}) {
  const keep = useAction((core) => core.payments.keepBothPayments, 'Dua pembayaran dibiarkan')
  return (
    <Card sx={{ p: 2, mb: 1 }} data-testid="bill-duplicate">
      <Typography color="error">{payment.text}</Typography>
      <Stack direction="row" useFlexGap spacing={1} sx={{ flexWrap: 'wrap', mt: 1 }}>
        {canKeepTwice && (
          <Button
            variant="outlined"
            disabled={keep.busy}
            onClick={() => keep.run(payment.id)}
            data-testid="bill-dup-keep"
          >
            Benar dua kali
          </Button>
        )}
        {canCancelPayments && (
          <Button
            variant="contained"
            color="error"
            onClick={() => onCancel(payment)}
            data-testid="bill-dup-void"
          >
            Batalkan salah satu
          </Button>
        )}
      </Stack>
    </Card>
  )
}
