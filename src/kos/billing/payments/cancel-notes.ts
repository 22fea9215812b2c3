import { freeCustomerCredit } from '../../../backoffice/customers/customer-credit'
import { listBillPayments } from '../../../billing/invoices/invoice-rows'
import {
  creditedExcess,
  isEarlyPayment,
  keptOf,
  paidBeyond,
  parseAllocJson,
} from '../../../billing/invoices/payment-record'
import { nextRentFrom } from '../../../billing/payments/next-rent'
import { openDrawerOf } from '../../../billing/payments/noted-cash'
import { moduleCatalog } from '../../../catalog/module-catalog'
import { findRow, requireRow } from '../../../db/rows'
import { ownSystemRole, type StoreService } from '../../../store/store-service'
import { rupiahText } from '../../../values/money'
import { kosInvoiceById } from '../kos-invoices'

/** What comes of cancelling a payment, beside the bill itself: each is a sentence or two. */
export function cancelNotes(store: StoreService, paymentId: string): string[] {
  store.requirePermission('services.operate')
  const { db } = store
  const payment = requireRow(db, 'bill_payments', paymentId, 'Pembayaran')
  const { invoice } = kosInvoiceById(store, payment.invoice_id)
  const freeIdr = freeCustomerCredit(db, invoice.customer_id, moduleCatalog.kos.heldCreditRefs)
  const excessIdr = creditedExcess(parseAllocJson(payment))
  const isSpent = excessIdr > freeIdr
  const leftIdr = freeIdr - excessIdr + (payment.method === 'SALDO' ? payment.amount_idr : 0)
  // Two phones may both have taken money for the bill: it is still paid without one of them.
  const beyondIdr = paidBeyond(invoice, listBillPayments(db, invoice.id))
  const paid_idr = invoice.paid_idr + beyondIdr - keptOf(payment)
  const paysTomorrow =
    leftIdr > 0 &&
    paid_idr < invoice.subtotal_idr &&
    leftIdr < nextRentFrom(db, { ...invoice, paid_idr })
  return [
    ...(payment.method === 'CASH' ? [drawerNote(store, paymentId)] : []),
    ...(isSpent ? ['Tagihan lain yang sudah dibayar dari kelebihannya jadi terbuka lagi.'] : []),
    ...(paysTomorrow && !isEarlyPayment(payment)
      ? [
          `Penghuni ini punya saldo ${rupiahText(leftIdr)}. Besok saldo itu otomatis membayar tagihan ini, jadi catat pembayaran yang benar hari ini.`,
        ]
      : []),
  ]
}

/** Who holds the cash notes it anew: anybody else would have too much at the next count. */
function drawerNote({ db, session }: StoreService, paymentId: string) {
  const userId = openDrawerOf(db, paymentId)?.user_id ?? session.userId
  const name = userId === session.userId ? 'Anda' : (findRow(db, 'users', userId)?.name ?? '-')
  const card = ownSystemRole(db, userId) === 'OWNER' ? 'Kas hari ini' : 'Kas saya'
  return `Uangnya keluar dari "${card}" ${name}. Kalau uangnya memang ada, ${name} yang mencatatnya lagi.`
}
