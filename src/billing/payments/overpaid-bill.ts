import { isCreditPosted, postCustomerCredit } from '../../backoffice/customers/customer-credit'
import { newIdInVersion } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { changeRowInPlace } from '../../db/rows'
import { sharedIds } from '../../db/shared-ids'
import type { StoreService } from '../../store/store-service'
import { sumOf } from '../../values/sum-of'
import { allocatePayments } from '../invoices/allocation'
import {
  type BillInvoice,
  type BillPayment,
  listBillPayments,
  listInvoiceLines,
} from '../invoices/invoice-rows'
import {
  type AllocJson,
  allocationPayment,
  parseAllocJson,
  voidedPaymentIds,
} from '../invoices/payment-record'

/**
 * When a bill has become smaller than what was paid for it, the difference is the tenant's credit.
 * The payments keep it as theirs, so that cancelling one takes it back.
 */
export function creditOverpaid(store: StoreService, { id, number, customer_id }: BillInvoice) {
  const { db } = store
  const rows = listBillPayments(db, id)
  const cancelled = voidedPaymentIds(rows)
  const { payments } = allocatePayments(
    listInvoiceLines(db, id).map(({ kind, amount_idr }) => ({ kind, amountIdr: amount_idr })),
    rows.map(allocationPayment),
  )
  rows.forEach((row, index) => {
    const credited = allocationPayment(row).creditedIdr
    const overpaid = payments[index]!.excessIdr - credited
    if (row.amount_idr < 1 || cancelled.has(row.id) || overpaid < 1) return
    const creditId = newIdInVersion(sharedIds.overpaid(row.id, credited, overpaid))
    // Another phone's may be here before what it says of the payment.
    if (!isCreditPosted(db, creditId)) {
      postCustomerCredit(store, {
        id: creditId,
        customerId: customer_id,
        amount: overpaid,
        kind: 'TOPUP',
        note: `Kelebihan bayar ${number}, periksa`,
        refType: 'bill_invoice',
        refId: id,
      })
    }
    const alloc: AllocJson = { ...parseAllocJson(row), excess: credited + overpaid }
    // The sale has brought this money into the accounts: nobody has to decide about it.
    if (credited === 0) alloc.excessFix = 'SETOR'
    changeRowInPlace(db, 'bill_payments', row, { alloc_json: JSON.stringify(alloc) })
  })
}

/** What a payment gave as credit since it was noted, the first one first, and what it had given by then. */
export function creditedLater(db: LocalDb, payment: BillPayment) {
  const credits = db.select<{ id: string; customer_id: string; amount: number }>(
    `SELECT id, customer_id, amount FROM customer_credits
     WHERE ref_type = 'bill_invoice' AND ref_id = ? AND kind = 'TOPUP' AND amount > 0`,
    [payment.invoice_id],
  )
  let untilIdr = payment.amount_idr - sumOf(parseAllocJson(payment).parts ?? [], (p) => p.amount)
  const next = () =>
    credits.find(({ id, amount }) => id === sharedIds.overpaid(payment.id, untilIdr, amount))
  const found: { id: string; customer_id: string; amount: number; untilIdr: number }[] = []
  for (let credit = next(); credit; credit = next()) {
    untilIdr += credit.amount
    found.push({ ...credit, untilIdr })
  }
  return found
}
