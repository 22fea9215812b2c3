import { freeCustomerCredits } from '../../backoffice/customers/customer-credit'
import type { BillInvoice } from '../../billing/invoices/invoice-rows'
import { draftDay } from '../../billing/plan/rent-plan'
import { loadTermsOfSchedules, termsInEffect } from '../../billing/terms/schedule-terms'
import type { Month } from '../../billing/terms/terms'
import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import type { Day } from '../../values/days'
import { KOS } from './kos-billing-app'
import { type KosInvoiceRow, listKosInvoices } from './kos-invoices'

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
 * What is due already, though nobody issued its bill: the tenants are not reminded of it. Credit of theirs
 * pays first, the oldest bill before the others.
 */
export function overdueToIssue(db: LocalDb, toIssue: readonly KosInvoiceRow[]) {
  const today = businessToday(db)
  const late = toIssue
    .filter(({ invoice }) => invoice.due_on < today)
    .sort((a, b) => (a.invoice.due_on < b.invoice.due_on ? -1 : 1))
  const credit = new Map(
    freeCustomerCredits(db, customersOf(late), moduleCatalog.kos.heldCreditRefs),
  )
  const unpaid = late.flatMap(({ invoice: { customer_id, period }, balanceIdr }) => {
    const left = credit.get(customer_id) ?? 0
    const owedIdr = balanceIdr - left
    credit.set(customer_id, Math.max(0, -owedIdr))
    return owedIdr > 0 ? [{ period, owedIdr }] : []
  })
  const [oldest] = unpaid
  return (
    oldest && {
      count: unpaid.length,
      sumIdr: unpaid.reduce((sum, { owedIdr }) => sum + owedIdr, 0),
      month: oldest.period,
    }
  )
}

const customersOf = (rows: readonly KosInvoiceRow[]) => [
  ...new Set(rows.map(({ invoice }) => invoice.customer_id)),
]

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
