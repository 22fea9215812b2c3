import { isEarlyPayment } from '../../../billing/invoices/payment-record'
import { kuitansiForPayment } from '../../../billing/payments/payment-receipt'
import { findRow } from '../../../db/rows'
import { deliverPaymentReceipt } from '../../../pos/printer/deliver-payment-receipt'
import { paymentReceiptText } from '../../../printing/payment-receipt'
import type { StoreService } from '../../../store/store-service'
import { notFound } from '../../../values/app-error'
import { rupiahText } from '../../../values/money'
import { billingWaTemplate, fillWaTemplate, NO_ACCOUNT } from '../../messages/wa-templates'
import { invoiceTemplateValues } from '../invoice-texts'
import { kosInvoiceById } from '../kos-invoices'

/** A chat that waits to be opened. */
export interface TenantMessage {
  /** null: none, or not for this person to see. */
  phone: string | null
  text: string
}

/** Asks for what is left: credit may have paid the bill before it went out. */
export function invoiceWaText(store: StoreService, invoiceId: string): TenantMessage {
  const row = kosInvoiceById(store, invoiceId)
  const { rev, sent_at, paid_idr } = row.invoice
  const template = billingWaTemplate(store.db, (rev ?? 0) >= 1 && sent_at ? 'billUpdated' : 'bill')
  const values = invoiceTemplateValues(store, row)
  if (paid_idr > 0) {
    values.rincian += `\nSudah dibayar: ${rupiahText(-paid_idr)}`
    values.total = rupiahText(row.balanceIdr)
  }
  const { pendingLateFeeIdr: fee } = row
  if (fee > 0) {
    values.rincian += `\n${(row.invoice.late_fee_idr ?? 0) > 0 ? 'Tambahan denda' : 'Denda'} sampai hari ini: ${rupiahText(fee)}`
    values.total = values.sisa
  }
  // Who owes nothing is not told where to pay.
  if (row.balanceIdr <= 0) values.rekening = NO_ACCOUNT
  return { phone: row.tenantPhone, text: fillWaTemplate(template, values) }
}

/** The tenant's thanks with the receipt below. */
export function receiptWaText(store: StoreService, paymentId: string): TenantMessage {
  const { db } = store
  const payment = requirePayment(store, paymentId)
  const row = kosInvoiceById(store, payment.invoice_id)
  const isEarly = isEarlyPayment(payment)
  const thanks = fillWaTemplate(billingWaTemplate(db, 'receipt'), {
    ...invoiceTemplateValues(store, row),
    // After "periode".
    ...(isEarly && { periode: 'berikutnya' }),
    total: rupiahText(payment.amount_idr),
    // What that one will lack nobody knows yet.
    sisa: isEarly ? null : rupiahText(row.balanceIdr),
  })
  const receipt = paymentReceiptText(kuitansiForPayment(db, paymentId))
  return { phone: row.tenantPhone, text: `${thanks}\n\n${receipt}` }
}

/** The print offered right after the payment, which may open the cash drawer. */
export function deliverNewReceipt(store: StoreService, paymentId: string) {
  const { method } = requirePayment(store, paymentId)
  const receipt = kuitansiForPayment(store.db, paymentId)
  return deliverPaymentReceipt(store, receipt, method === 'CASH' ? 'cash' : 'cashless')
}

/** Any later copy. */
export const deliverReceiptCopy = (store: StoreService, paymentId: string) =>
  deliverPaymentReceipt(store, kuitansiForPayment(store.db, paymentId))

function requirePayment({ db }: StoreService, id: string) {
  const payment = findRow(db, 'bill_payments', id)
  if (!payment) throw notFound('Pembayaran')
  return payment
}
