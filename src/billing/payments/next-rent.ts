import { allMergedCustomerIds } from '../../backoffice/customers/merged-customers'
import type { LocalDb } from '../../db/local-db'
import { businessToday, businessZone } from '../../store/business-zone'
import { sumOf } from '../../values/sum-of'
import { billingAppFor } from '../billing-apps'
import { amountsBeforeLateFee, type BillInvoice, paymentsByInvoice } from '../invoices/invoice-rows'
import { lateFeeQuote } from '../invoices/late-fee'

/** The late fee of a bill that lacks nothing else. */
export interface OpenFine {
  fineIdr: number
  /** What the bill came to without it. */
  billIdr: number
}

/** Whether more than its late fee is open. */
export const lacksRent = ({ subtotal_idr, paid_idr, late_fee_idr }: BillInvoice) =>
  paid_idr < subtotal_idr - (late_fee_idr ?? 0)

/** undefined: more than that is open, or nothing. */
export function openFine(bill: BillInvoice, pendingLateFeeIdr: number): OpenFine | undefined {
  const fineIdr = bill.subtotal_idr + pendingLateFeeIdr - bill.paid_idr
  if (fineIdr <= 0 || lacksRent(bill)) return undefined
  return { fineIdr, billIdr: bill.subtotal_idr - (bill.late_fee_idr ?? 0) }
}

/** Of a bill: its rent may come in two halves and without its electricity. Less is never taken for rent. */
export const leastRent = ({ billIdr }: Pick<OpenFine, 'billIdr'>) => Math.ceil(billIdr / 4)

/**
 * From which sum on money of somebody who owes only fines is their next rent: more than the fines, and no less
 * than rent may be. Rent first never costs anybody anything, since a fine bears no fine.
 */
export const leastNextRent = (fines: readonly OpenFine[]) =>
  Math.max(sumOf(fines, ({ fineIdr }) => fineIdr) + 1, Math.min(...fines.map(leastRent)))

/** The late fees of those bills that lack nothing else, by bill. */
function openFines(db: LocalDb, bills: readonly BillInvoice[]): ReadonlyMap<string, OpenFine> {
  const covered = bills.filter((bill) => !lacksRent(bill))
  const ids = covered.map(({ id }) => id)
  const payments = paymentsByInvoice(db, ids)
  const amounts = amountsBeforeLateFee(db, ids)
  const [asOf, zone] = [businessToday(db), businessZone(db)]
  return new Map(
    covered.flatMap((bill) => {
      const parts = { baseIdr: amounts.get(bill.id) ?? 0, payments: payments.get(bill.id) ?? [] }
      const { amountIdr } = lateFeeQuote(bill, { ...parts, asOf, zone })
      const fine = openFine(bill, Math.max(0, amountIdr - (bill.late_fee_idr ?? 0)))
      return fine ? [[bill.id, fine]] : []
    }),
  )
}

/** The same for what could pay this bill; never: more than its fine is open, or no other bill will follow. */
export function nextRentFrom(db: LocalDb, bill: BillInvoice): number {
  const payer = allMergedCustomerIds(db, bill.customer_id)
  const isOpen = openFines(db, [bill]).has(bill.id)
  const isBilled = () => billingAppFor(bill.app).customersToBill(db, payer).size > 0
  if (!isOpen || !isBilled()) return Number.POSITIVE_INFINITY
  const others = db.select<BillInvoice>(
    `SELECT * FROM bill_invoices WHERE status IN ('ISSUED', 'PART') AND app = ? AND deleted_at IS NULL
       AND id <> ? AND customer_id IN (SELECT value FROM json_each(?))`,
    [bill.app, bill.id, JSON.stringify(payer)],
  )
  return leastNextRent([...openFines(db, [bill, ...others]).values()])
}

/** For many at once: whose credit is the next rent, as all their open bills lack only fines. */
export function nextRentWaits(db: LocalDb, app: string, bills: readonly BillInvoice[]) {
  const fines = openFines(db, bills)
  const billed = billingAppFor(app).customersToBill(
    db,
    bills.map(({ customer_id }) => customer_id),
  )
  return (own: readonly BillInvoice[], creditIdr: number) => {
    const ownFines = own.flatMap(({ id }) => fines.get(id) ?? [])
    return (
      ownFines.length === own.length &&
      own.some(({ customer_id }) => billed.has(customer_id)) &&
      creditIdr >= leastNextRent(ownFines)
    )
  }
}
