import type { LocalDb } from '../../db/local-db'
import { isAutomaticShift } from '../../pos/cash/kos-cash'
import { openShifts } from '../../pos/cash/open-shifts'
import { isPresent } from '../../pos/effects/other-tables'
import { qtyDisplayText } from '../../pos/sale-records/quantity-text'
import type { StoreService } from '../../store/store-service'
import type { Day } from '../../values/days'
import { itemSales } from './item-sales'
import { type MethodPaymentTotals, paymentsByMethod } from './payments-by-method'
import { dayPeriod, type Period } from './report-scope'
import { salesSummary } from './sales-summary'

/** The figures of one day, in whole rupiah. */
export interface DailySummary {
  day: Day
  transactions: number
  netSales: number
  unpaid: number
  refundCount: number
  refunds: number
  voidCount: number
  voidTotal: number
  /** Transfers and QRIS payments that nobody has found in the account yet. */
  needsCheck: number
  methodLines: Pick<MethodPaymentTotals, 'amount' | 'count' | 'label'>[]
  cashSales: number
  cashIn: number
  cashOut: number
  /** Counted at the close of shifts; below 0 something is missing. */
  cashDiff: number
  /** That somebody opened and has to close. */
  openShifts: number
  expenseTotal: number
  expenseCount: number
  /** Only in businesses that take orders for services. */
  ordersIn: number
  ordersPickedUp: number
  /** Name and quantity. */
  topSellers: [string, string][]
}

const TOP_SELLERS = 5

export function dailySummary(store: StoreService, day: Day): DailySummary {
  const { db } = store
  const period = dayPeriod(day)
  const { voids, ...sales } = salesSummary(store, period)
  const payments = paymentsByMethod(store, period)
  return {
    day,
    transactions: sales.transactions,
    netSales: sales.netSales,
    unpaid: sales.unpaid,
    refundCount: sales.refundCount,
    refunds: sales.refunds,
    voidCount: voids.count,
    voidTotal: voids.total,
    needsCheck: payments.reduce((sum, { pending, mismatch }) => sum + pending + mismatch, 0),
    methodLines: payments.map(({ amount, count, label }) => ({ amount, count, label })),
    cashSales: payments.find(({ method }) => method === 'CASH')?.amount ?? 0,
    ...cashOf(db, period),
    ...shiftsOf(db, period),
    ...expensesOf(db, period),
    ...ordersOf(db, period),
    topSellers: itemSales(store, period)
      .filter(({ qtyMilli }) => qtyMilli > 0)
      .slice(0, TOP_SELLERS)
      .map(({ name, qtyMilli }) => [name, qtyDisplayText(qtyMilli)]),
  }
}

const cashOf = (db: LocalDb, { from, until }: Period) =>
  db.selectOne<{ cashIn: number; cashOut: number }>(
    `SELECT coalesce(sum(amount) FILTER (WHERE type = 'IN'), 0) AS cashIn,
       coalesce(sum(amount) FILTER (WHERE type = 'OUT'), 0) AS cashOut
     FROM cash_movements WHERE at >= ? AND at < ?`,
    [from, until],
  )!

/** A shift over midnight counts on the day of its close, and on no other. */
const shiftsOf = (db: LocalDb, { from, until }: Period) => ({
  cashDiff: db.selectOne<{ sum: number }>(
    `SELECT coalesce(sum(cash_diff), 0) AS sum FROM shifts
     WHERE status = 'CLOSED' AND closed_at >= ? AND closed_at < ?`,
    [from, until],
  )!.sum,
  // Those that open by themselves are closed when their cash is handed over.
  openShifts: openShifts(db).filter((shift) => shift.opened_at < until && !isAutomaticShift(shift))
    .length,
})

const expensesOf = (db: LocalDb, { from, until }: Period) =>
  db.selectOne<{ expenseTotal: number; expenseCount: number }>(
    `SELECT coalesce(sum(amount), 0) AS expenseTotal, count(*) AS expenseCount FROM expenses
     WHERE at >= ? AND at < ? AND voided_at IS NULL AND prive = 0`,
    [from, until],
  )!

function ordersOf(db: LocalDb, { from, until }: Period) {
  const ordersWith = (time: string) =>
    db.selectOne<{ n: number }>(
      `SELECT count(*) AS n FROM service_orders WHERE ${time} >= ? AND ${time} < ?`,
      [from, until],
    )!.n
  return isPresent(db, 'service_orders')
    ? { ordersIn: ordersWith('received_at'), ordersPickedUp: ordersWith('picked_up_at') }
    : { ordersIn: 0, ordersPickedUp: 0 }
}
