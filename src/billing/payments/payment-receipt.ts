/*
 * Puts a receipt together from the stored payment, its bill, the customer and the user who took
 * the money, and writes nothing. The split over the bill's lines comes from the payment's
 * allocation record. As the rows are read anew each time, the balance shown is that of the bill
 * now, not at the time of the payment.
 */
import type { LocalDb } from '../../db/local-db'
import { findRow } from '../../db/rows'
import { inviteLineShown } from '../../pos/printer/made-with-footer'
import type { PaymentReceipt } from '../../printing/payment-receipt'
import { businessProfile } from '../../store/business-profile'
import { businessZone, localDateInZone } from '../../store/business-zone'
import { notFound } from '../../values/app-error'
import {
  billingConfig,
  billingSettings,
  lineKindLabel,
  paymentMethodLabel,
} from '../billing-settings'
import { type BillPayment, listInvoiceLines, loadBillInvoice } from '../invoices/invoice-rows'
import { creditedExcess, isEarlyPayment, parseAllocJson } from '../invoices/payment-record'

/** The receipt of a payment or a correction, made of its rows whenever it is asked for. */
export function kuitansiForPayment(db: LocalDb, paymentId: string): PaymentReceipt {
  const payment = findRow(db, 'bill_payments', paymentId)
  if (!payment) throw notFound('Pembayaran')
  const invoice = loadBillInvoice(db, payment.invoice_id)
  const { amount_idr: amount } = payment
  const { stampDutyNote, madeWith } = billingConfig.receipt
  // An empty string falls through to the user as well, which `??` would not do.
  const receiverId = payment.confirmed_by || payment.user_id
  return {
    number: payment.number,
    businessName: businessProfile(db).name,
    payer: findRow(db, 'customers', invoice.customer_id)?.name ?? '',
    bill: isEarlyPayment(payment)
      ? undefined
      : {
          number: invoice.number,
          period: invoice.period,
          balance: invoice.subtotal_idr - invoice.paid_idr,
        },
    paidOn: localDateInZone(new Date(payment.at), businessZone(db)),
    method: paymentMethodLabel(payment.method),
    receiver: findRow(db, 'users', receiverId)?.name ?? '',
    amount,
    allocations: allocations(db, payment),
    note: amount > billingSettings(db).stampDutyThresholdIdr ? stampDutyNote : undefined,
    footer: inviteLineShown(db) === false ? undefined : madeWith,
  }
}

function allocations(db: LocalDb, payment: BillPayment) {
  const labels = new Map(
    listInvoiceLines(db, payment.invoice_id).map(({ id, label }) => [id, label]),
  )
  // A payment record without parts, such as a correction, gives an empty list here.
  const alloc = parseAllocJson(payment)
  const parts = (alloc.parts ?? []).map(({ line, kind, amount }) => ({
    label: labels.get(line) ?? lineKindLabel(kind),
    amount,
  }))
  // Caps the credit row at what the parts leave over. With 500,000 paid, parts of 450,000 and a
  // recorded excess that has grown to 80,000, the row shows 50,000 and the receipt still adds up.
  // For a correction the amount is negative, so the cap is too and no credit row appears.
  const spread = parts.reduce((sum, { amount }) => sum + amount, 0)
  // What became credit later, by a discount, was paid for a line at the time.
  const excess = Math.min(creditedExcess(alloc), payment.amount_idr - spread)
  const why = isEarlyPayment(payment) ? 'Dibayar lebih awal' : 'Kelebihan bayar'
  return excess > 0 ? [...parts, { label: `${why} (jadi saldo)`, amount: excess }] : parts
}
