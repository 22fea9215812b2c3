/*
 * Shows the outcome of a stored payment: one card per result with its receipt buttons, then what
 * was left over as credit. The cards share one deliver function, and that function remembers
 * whether a first receipt was already printed, so the order of printing decides which one counts
 * as new.
 */
import CheckCircle from '@mui/icons-material/CheckCircle'
import { Alert, Box, Button, Card, Stack, Typography } from '@mui/material'
import { useRef } from 'react'
import type { BillPaymentResult } from '../../../billing/payments/pay-invoice'
import type { CoreClient } from '../../../ui/core-connection'
import { BottomBar, useGoBack } from '../../../ui/Page'
import { rupiahText } from '../../../values/money'
import { invoiceStatusLabels } from '../bill-status-labels'
import { PaymentReceiptButtons } from './PaymentReceiptButtons'

/** What a tenant's money has paid, with its receipts. */
export function PaidBills({ results }: { results: readonly BillPaymentResult[] }) {
  const goBack = useGoBack()
  // Called once here and not per card, since the flag inside must cover all receipts. With three
  // results the first one printed is new and the other two are copies.
  const deliver = useFirstPrint()
  const excessIdr = results.reduce((sum, result) => sum + result.excessIdr, 0)
  // Nothing was applied to a bill, so all of that money became credit.
  const early = results.filter(({ appliedIdr }) => appliedIdr === 0)
  // True only if no result paid anything on a bill. It would also be true for an empty list, but
  // then the excess is 0 and the text that uses it is not shown.
  const isEarly = early.length === results.length
  return (
    <Stack component="section" data-testid="pay-done" sx={{ flex: 1 }}>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, py: 2 }}>
        <CheckCircle color="success" fontSize="large" />
        <Typography variant="h6" component="h2">
          Pembayaran tersimpan
        </Typography>
      </Box>
      <Stack spacing={1.5}>
        {results.map((result) => (
          <Card key={result.paymentId} sx={{ p: 2 }}>
            <Typography sx={{ fontWeight: 600 }}>{result.number}</Typography>
            <Typography variant="body2" color="textSecondary" sx={{ mb: 1.5 }}>
              {result.appliedIdr > 0
                ? `${statusLabel(result.status)} · ${rupiahText(result.appliedIdr)}`
                : `Bayar lebih awal · ${rupiahText(result.excessIdr)}`}
            </Typography>
            <PaymentReceiptButtons paymentId={result.paymentId} deliver={deliver} />
          </Card>
        ))}
        {excessIdr > 0 && (
          <Typography>
            {isEarly
              ? 'Uangnya jadi saldo penghuni untuk tagihan berikutnya.'
              : `Kelebihan ${rupiahText(excessIdr)} jadi saldo penghuni.`}
            {early.some(({ status }) => status !== 'PAID') && ' Denda yang lama masih terbuka.'}
          </Typography>
        )}
        {results.some(({ maybeTwice }) => maybeTwice) && (
          <Alert severity="error">
            Mungkin dicatat dua kali: ada pembayaran sama besar dalam 24 jam. Cek di rincian
            tagihan.
          </Alert>
        )}
      </Stack>
      <BottomBar>
        <Button variant="contained" fullWidth onClick={goBack} data-testid="pay-close">
          Selesai
        </Button>
      </BottomBar>
    </Stack>
  )
}

/** The money goes into the cash drawer once: all that is printed after the first receipt are copies. */
function useFirstPrint() {
  // A ref, because the value must be seen at once by the next call and changing it needs no new
  // render.
  const wasPrinted = useRef(false)
  return ({ payments }: CoreClient) =>
    async (paymentId: string) => {
      if (wasPrinted.current) return payments.deliverReceiptCopy(paymentId)
      // Set before waiting, so that a second press during the first printing already gives a copy.
      wasPrinted.current = true
      try {
        // The await is needed: a promise returned without it would fail outside this try, and the
        // flag would stay set.
        return await payments.deliverNewReceipt(paymentId)
      } catch (error) {
        // The first receipt did not get through, so the next try may be the new one again.
        wasPrinted.current = false
        throw error
      }
    }
}

/**
 * A status without a label is shown as it is.
 */
const statusLabel = (status: string) =>
  invoiceStatusLabels[status as keyof typeof invoiceStatusLabels] ?? status
