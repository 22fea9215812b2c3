import { freeCustomerCredit, freeCustomerCredits } from '../../backoffice/customers/customer-credit'
import { allMergedCustomerIds, headsOf } from '../../backoffice/customers/merged-customers'
import { isBegun } from '../../db/deeds'
import { withIdsFrom } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { businessToday, businessZone, localDateInZone } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import type { Day } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { type BillingApp, billingAppFor } from '../billing-apps'
import { type BillInvoice, loadBillInvoice } from '../invoices/invoice-rows'
import { computeLateFee } from '../invoices/late-fee'
import { isCancelled, parseAllocJson } from '../invoices/payment-record'
import { cancelledToday } from './cancelled-today'
import { lateFeeDay } from './late-fee-line'
import { lacksRent, nextRentFrom, nextRentWaits } from './next-rent'
import { payInvoice } from './pay-invoice'

type Log = (error: unknown) => void

/**
 * Whoever has free credit and an open bill pays the one with the other, the bill that was due first before
 * the others and mere fines last: nobody is asked for money, or fined for want of it, that the house has
 * already. One tenant for whom it fails is told and holds up no other.
 */
export function payFromCredit(store: StoreService, app: string, onError: Log) {
  const { db } = store
  const owing = db.select<{ id: string }>(
    `SELECT DISTINCT customer_id AS id FROM bill_invoices
     WHERE status IN ('ISSUED', 'PART') AND app = ? AND deleted_at IS NULL`,
    [app],
  )
  const credits = freeCustomerCredits(
    db,
    owing.map(({ id }) => id),
    billingAppFor(app).heldCreditRefs,
  )
  const bills = credits.size > 0 ? billsToPay(db, app, [...credits.keys()]) : []
  if (bills.length === 0) return
  const heads = headsOf(db, [...credits.keys()])
  const waits = nextRentWaits(db, app, bills)
  const byPayer = [...groupBy(bills, ({ customer_id }) => heads(customer_id)).values()].filter(
    (own) => !waits(own, credits.get(own[0]!.customer_id) ?? 0),
  )
  if (byPayer.length === 0) return
  db.transaction(() => {
    for (const own of byPayer) {
      try {
        db.transaction(() => {
          for (const { id } of own) {
            // A late fee may turn out to be due with the payment.
            while (payBillFromCredit(store, loadBillInvoice(db, id)));
          }
        })
      } catch (error) {
        onError(error)
      }
    }
  })
}

function billsToPay(db: LocalDb, app: string, customerIds: readonly string[]) {
  const isLeftAlone = cancelledToday(db)
  const heads = headsOf(db, customerIds)
  const bills = db.select<BillInvoice>(
    `SELECT * FROM bill_invoices
     WHERE status IN ('ISSUED', 'PART') AND app = ? AND deleted_at IS NULL
       AND customer_id IN (SELECT value FROM json_each(?))
     ORDER BY paid_idr >= subtotal_idr - coalesce(late_fee_idr, 0), due_on, period_from, id`,
    [app, JSON.stringify(customerIds)],
  )
  // Tomorrow the credit pays that rent: no fine takes it today.
  const waiting = new Set(
    bills
      .filter((bill) => isLeftAlone.has(bill.id) && lacksRent(bill))
      .map(({ customer_id }) => heads(customer_id)),
  )
  return bills.filter(
    (bill) =>
      !isLeftAlone.has(bill.id) && (lacksRent(bill) || !waiting.has(heads(bill.customer_id))),
  )
}

/**
 * An ordinary payment by "Saldo", of at most what the bill needs; says whether that still lacks something.
 * The next rent stays where it is, beside a mere fine.
 */
export function payBillFromCredit(
  store: StoreService,
  bill: BillInvoice,
  mostIdr = Number.POSITIVE_INFINITY,
): boolean {
  const { db } = store
  const { heldCreditRefs } = billingAppFor(bill.app)
  const { id: invoiceId, customer_id, subtotal_idr, late_fee_idr, paid_idr } = bill
  const freeIdr = freeCustomerCredit(db, customer_id, heldCreditRefs)
  const usableIdr = Math.min(freeIdr, mostIdr)
  if (usableIdr < 1 || usableIdr >= nextRentFrom(db, bill)) return false
  const day = businessToday(db)
  const openIdr = subtotal_idr - (late_fee_idr ?? 0) - paid_idr
  const neededIdr = Math.min(usableIdr, Math.max(1, openIdr))
  const sentOn = creditDay(db, bill, { heldCreditRefs, newerIdr: freeIdr - neededIdr }) ?? day
  const feeDay = lateFeeDay(db, bill, { amountIdr: usableIdr, day, sentOn })
  const feeIdr = computeLateFee(db, invoiceId, feeDay).amountIdr
  const amountIdr = Math.min(usableIdr, openIdr + feeIdr)
  const idempotencyKey = `bill-credit|${invoiceId}|${creditPaymentsOf(db, invoiceId)}`
  // Another phone has paid it with the same credit, and not all rows of that are here yet.
  if (amountIdr < 1 || isBegun(db, idempotencyKey)) return false
  const payment = { invoiceId, amountIdr, method: 'SALDO', idempotencyKey, day, sentOn }
  const pay = () => payInvoice(store, { ...payment, isAutomatic: true })
  return withIdsFrom(idempotencyKey, pay).status === 'PART'
}

/**
 * The day on which the credit came that is spent next, as the oldest goes first: it counts from then on,
 * whenever it gets to pay. What a bill had too much came with its payment, also where somebody says so weeks
 * later, and what a transfer left over with that transfer.
 */
function creditDay(
  db: LocalDb,
  { customer_id: customerId }: BillInvoice,
  { heldCreditRefs, newerIdr }: Pick<BillingApp, 'heldCreditRefs'> & { newerIdr: number },
): Day | undefined {
  const zone = businessZone(db)
  const came = db
    .select<{ amount: number; at: string; alloc_json: string | null }>(
      `SELECT c.amount, coalesce(p.at, c.at) AS at, p.alloc_json FROM customer_credits c
       LEFT JOIN bill_payments p ON c.ref_type = 'bill_invoice' AND p.id = (
         SELECT id FROM bill_payments WHERE invoice_id = c.ref_id AND at <= c.at AND amount_idr > 0
           AND iif(json_valid(alloc_json), alloc_json ->> 'excess', 0) > 0
         ORDER BY at DESC, id DESC LIMIT 1)
       WHERE c.customer_id IN (SELECT value FROM json_each(?)) AND c.amount > 0
         AND coalesce(c.ref_type, '') NOT IN (SELECT value FROM json_each(?))
         AND NOT ${isCancelled('p')}`,
      [JSON.stringify(allMergedCustomerIds(db, customerId)), JSON.stringify(heldCreditRefs)],
    )
    .map(({ amount, at, alloc_json }) => ({
      amount,
      day: parseAllocJson({ alloc_json }).sentOn ?? localDateInZone(new Date(at), zone),
    }))
    .sort((a, b) => (a.day < b.day ? 1 : -1))
  let leftIdr = newerIdr
  return came.find(({ amount }) => {
    leftIdr -= amount
    return leftIdr < 0
  })?.day
}

/** Also cancelled ones: a bill that is open again gets another payment, not the same. */
const creditPaymentsOf = (db: LocalDb, invoiceId: string) =>
  db.selectOne<{ count: number }>(
    `SELECT count(*) AS count FROM bill_payments
     WHERE invoice_id = ? AND method = 'SALDO' AND amount_idr > 0`,
    [invoiceId],
  )!.count
