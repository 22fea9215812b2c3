import { freeCustomerCredits } from '../../backoffice/customers/customer-credit'
import { headsOf } from '../../backoffice/customers/merged-customers'
import type { BillInvoice } from '../../billing/invoices/invoice-rows'
import { leastNextRent } from '../../billing/payments/next-rent'
import { draftDay } from '../../billing/plan/rent-plan'
import { loadTermsOfSchedules, termsInEffect } from '../../billing/terms/schedule-terms'
import type { Month } from '../../billing/terms/terms'
import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import type { Day } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { KOS } from './kos-billing-app'
import { dueNow, inTurn, type KosInvoiceRow, listKosInvoices, openFineOf } from './kos-invoices'

type PlannedBill = Pick<BillInvoice, 'schedule_id' | 'period_from'>

/** The day on which each bill would be made by itself. Those of new leases are there long before it. */
function draftDays(db: LocalDb, bills: readonly PlannedBill[]) {
  const terms = loadTermsOfSchedules(db, [...new Set(bills.map(({ schedule_id }) => schedule_id))])
  return ({ schedule_id, period_from }: PlannedBill): Day => {
    const inEffect = termsInEffect(terms.get(schedule_id) ?? [], period_from)
    return inEffect ? draftDay(period_from, inEffect) : period_from
  }
}

/** Bills that nobody issued yet, of all months. */
export const listUnissuedKosInvoices = (store: StoreService) =>
  listKosInvoices(store, { statuses: ['DRAFT', 'READY', 'WAITING_METER'] })

/** Those that are ready, and whose time to go out has come. */
export function billsToIssue(db: LocalDb, rows: readonly KosInvoiceRow[]) {
  const ready = rows.filter(({ displayStatus }) => displayStatus === 'READY')
  const draftOn = draftDays(
    db,
    ready.map(({ invoice }) => invoice),
  )
  const today = businessToday(db)
  return ready.filter(({ invoice }) => draftOn(invoice) <= today)
}

/**
 * What is due already, though its bill isn't out, whatever holds that up, the oldest first: the tenants are
 * not reminded of it.
 */
export function lateUnissued(db: LocalDb, unissued: readonly KosInvoiceRow[]) {
  const today = businessToday(db)
  const late = unissued.filter(({ invoice }) => invoice.due_on < today)
  return lessCredit(db, late).filter(({ owedIdr }) => owedIdr > 0)
}

/**
 * What is still to come in for each bill, the oldest first and mere fines last: credit of their tenants pays
 * in that order, but no fine with the next rent.
 */
export function lessCredit(db: LocalDb, bills: readonly KosInvoiceRow[]) {
  const heads = headsOf(
    db,
    bills.map(({ invoice }) => invoice.customer_id),
  )
  const payerOf = ({ invoice }: KosInvoiceRow) => heads(invoice.customer_id)
  const credit = new Map(
    freeCustomerCredits(db, [...new Set(bills.map(payerOf))], moduleCatalog.kos.heldCreditRefs),
  )
  const fined = groupBy(bills.filter(openFineOf), payerOf)
  const nextRentFrom = (payer: string) =>
    leastNextRent((fined.get(payer) ?? []).flatMap((row) => openFineOf(row) ?? []))
  return inTurn(bills).map((row) => {
    const payer = payerOf(row)
    const creditIdr = credit.get(payer) ?? 0
    // One that waits for its meter may come to less than nothing, as parking comes back.
    const dueIdr = Math.max(0, dueNow(row))
    if (creditIdr > 0 && openFineOf(row) && creditIdr >= nextRentFrom(payer)) {
      return { row, owedIdr: dueIdr }
    }
    credit.set(payer, Math.max(0, creditIdr - dueIdr))
    return { row, owedIdr: Math.max(0, dueIdr - creditIdr) }
  })
}

/** Months to come of which some bills are made by now, not only the first one of a new lease. */
export function begunMonths(db: LocalDb): ReadonlySet<Month> {
  const today = businessToday(db)
  const ahead = db.select<PlannedBill & { period: Month }>(
    `SELECT schedule_id, period_from, period FROM bill_invoices
     WHERE app = ? AND period > ? AND deleted_at IS NULL`,
    [KOS, today.slice(0, 7)],
  )
  const draftOn = draftDays(db, ahead)
  return new Set(ahead.filter((bill) => draftOn(bill) <= today).map(({ period }) => period))
}
