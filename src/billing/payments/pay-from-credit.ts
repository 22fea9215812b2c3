import { freeCustomerCredit, freeCustomerCredits } from '../../backoffice/customers/customer-credit'
import {
  allMergedCustomerIds,
  resolveMergedCustomerIds,
} from '../../backoffice/customers/merged-customers'
import { isBegun } from '../../db/deeds'
import { withIdsFrom } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { billingAppFor } from '../billing-apps'
import type { BillInvoice } from '../invoices/invoice-rows'
import { computeLateFee } from '../invoices/late-fee'
import { payInvoice } from './pay-invoice'

/**
 * Pays what these customers owe out of their free credit, the bill that was due first before the others.
 * So nobody is asked for money, or fined for want of it, that the house has already.
 */
export function payFromCredit(store: StoreService, app: string, customerIds: readonly string[]) {
  const { db } = store
  const { heldCreditRefs } = billingAppFor(app)
  const heads = resolveMergedCustomerIds(db, customerIds)
  const payers = [...new Set(customerIds.map((id) => heads.get(id) ?? id))]
  db.transaction(() => {
    for (const customerId of freeCustomerCredits(db, payers, heldCreditRefs).keys()) {
      for (const bill of openBillsOf(db, app, customerId)) {
        const freeIdr = freeCustomerCredit(db, customerId, heldCreditRefs)
        if (freeIdr < 1) break
        payBillFromCredit(store, bill, freeIdr)
      }
    }
  })
}

const openBillsOf = (db: LocalDb, app: string, customerId: string) =>
  db.select<BillInvoice>(
    `SELECT * FROM bill_invoices
     WHERE status IN ('ISSUED', 'PART') AND app = ? AND deleted_at IS NULL
       AND customer_id IN (SELECT value FROM json_each(?))
     ORDER BY due_on, period_from, id`,
    [app, JSON.stringify(allMergedCustomerIds(db, customerId))],
  )

/** An ordinary payment by "Saldo", of at most what the bill needs. */
export function payBillFromCredit(store: StoreService, bill: BillInvoice, mostIdr: number) {
  const { db } = store
  const day = businessToday(db)
  const { id: invoiceId, subtotal_idr, late_fee_idr, paid_idr } = bill
  const feeIdr = computeLateFee(db, invoiceId, day).amountIdr
  const amountIdr = Math.min(mostIdr, subtotal_idr - (late_fee_idr ?? 0) + feeIdr - paid_idr)
  const idempotencyKey = `bill-credit|${invoiceId}|${creditPaymentsOf(db, invoiceId)}`
  // Another phone has paid it with the same credit, and not all rows of that are here yet.
  if (amountIdr < 1 || isBegun(db, idempotencyKey)) return
  const payment = { invoiceId, amountIdr, method: 'SALDO', idempotencyKey, day }
  withIdsFrom(idempotencyKey, () => payInvoice(store, { ...payment, isAutomatic: true }))
}

/** Also cancelled ones: a bill that is open again gets another payment, not the same. */
const creditPaymentsOf = (db: LocalDb, invoiceId: string) =>
  db.selectOne<{ count: number }>(
    `SELECT count(*) AS count FROM bill_payments
     WHERE invoice_id = ? AND method = 'SALDO' AND amount_idr > 0`,
    [invoiceId],
  )!.count
