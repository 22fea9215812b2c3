/*
 * Computes what a shift sold, refunded and should have in its drawer, from the rows stored under
 * it. `shiftSummary` runs one grouped query per subject and combines the results; the sales come
 * first because their change is needed to correct the cash payments. Debt collections carry no
 * shift id, so they are matched by person and time, or for a daily drawer taken from the chain of
 * drawers at its location. Nothing is written, so the balance follows the rows as they stand at
 * the call.
 */
import type { LocalDb } from '../../db/local-db'
import { resolveCurrentLocationId } from '../../store/locations'
import { type DrawerChainEntry, dailyDrawerChain } from './daily-drawers'
import { DAILY_DRAWER, isDailyDrawerRow, type Shift } from './open-shifts'

/**
 * For CASH the amount is net of change. `saleCount` counts sales, not payments, so one sale paid
 * in two parts by the same method counts once.
 */
export interface PaymentTotal {
  method: string
  amount: number
  saleCount: number
}

/**
 * `total` is the full value of the refunds, including what was credited against a debt instead of
 * paid out.
 */
export interface RefundTotal {
  method: string
  total: number
  count: number
}

/** What a shift holds, in whole rupiah. */
export interface ShiftSummary {
  openingCash: number
  /** Cash that stayed in the drawer, without the change. */
  cashSales: number
  cashIn: number
  cashOut: number
  /** Collected on older debts. */
  receivableCash: number
  /** The largest first, as `refundsByMethod`. */
  paymentsByMethod: PaymentTotal[]
  completedCount: number
  completedTotal: number
  completedDiscount: number
  completedDue: number
  voidedCount: number
  voidedTotal: number
  /**
   * Only the part paid out in cash, so it can be lower than the CASH total in `refundsByMethod`.
   */
  cashRefunds: number
  refundCount: number
  refundTotal: number
  refundsByMethod: RefundTotal[]
  /** What should lie in the drawer. */
  expectedCash: number
}

/** The one balance of a drawer: screens, limits and closes all ask here. */
export function shiftSummary(db: LocalDb, shift: Shift): ShiftSummary {
  const sales = salesOf(db, shift.id)
  // Change is recorded per sale and not per payment, so it has to be summed from the sales before
  // the cash payments can be reduced by it.
  const payments = paymentsOf(db, shift.id, sales.COMPLETED.change)
  const movements = movementsOf(db, shift.id)
  const refunds = refundsOf(db, shift.id)
  // Undefined for an ordinary shift. For a daily drawer the entry replaces both the stored opening
  // cash and the collected debts, and a 0 from the chain stands because of `??`.
  const drawer = chainEntryOf(db, shift)
  const cash = {
    openingCash: drawer?.openingCash ?? shift.opening_cash,
    cashSales: payments.find(({ method }) => method === 'CASH')?.amount ?? 0,
    receivableCash: drawer?.receivableCash ?? receivableCashOf(db, shift),
    cashIn: movements.get('IN') ?? 0,
    cashOut: movements.get('OUT') ?? 0,
    cashRefunds: refunds.find(({ method }) => method === 'CASH')?.paid_out ?? 0,
  }
  // The balance isn't held at zero: with 50.000 put in and 200.000 taken out, `expectedCash` is
  // -150.000.
  return {
    ...cash,
    paymentsByMethod: payments,
    completedCount: sales.COMPLETED.n,
    completedTotal: sales.COMPLETED.total,
    completedDiscount: sales.COMPLETED.discount,
    completedDue: sales.COMPLETED.due,
    voidedCount: sales.VOIDED.n,
    voidedTotal: sales.VOIDED.total,
    refundCount: refunds.reduce((sum, { count }) => sum + count, 0),
    refundTotal: refunds.reduce((sum, { total }) => sum + total, 0),
    refundsByMethod: refunds.map(({ method, total, count }) => ({ method, total, count })),
    expectedCash:
      cash.openingCash +
      cash.cashSales +
      cash.receivableCash +
      cash.cashIn -
      cash.cashOut -
      cash.cashRefunds,
  }
}

function salesOf(db: LocalDb, shiftId: string) {
  // Stands in for a status without sales, where GROUP BY returns no row, so the summary shows
  // zeros.
  const none = { n: 0, total: 0, discount: 0, change: 0, due: 0 }
  const rows = db.select<typeof none & { status: string }>(
    `SELECT status, count(*) AS n, sum(grand_total) AS total, sum(discount_total) AS discount,
       sum(change_amount) AS change, sum(due_amount) AS due
     FROM sales WHERE shift_id = ? GROUP BY status`,
    [shiftId],
  )
  const of = (status: string) => rows.find((row) => row.status === status) ?? none
  return { COMPLETED: of('COMPLETED'), VOIDED: of('VOIDED') }
}

/**
 * Change comes off the CASH row after grouping, so the sort has to follow it: 100.000 cash with
 * 30.000 change becomes 70.000 and drops below a transfer of 80.000. Equal amounts stay in the
 * order of the method name, as the sort is stable.
 */
function paymentsOf(db: LocalDb, shiftId: string, change: number): PaymentTotal[] {
  return db
    .select<PaymentTotal>(
      `SELECT p.method, sum(p.amount) AS amount, count(DISTINCT p.sale_id) AS saleCount
       FROM sales s JOIN payments p ON p.sale_id = s.id
       WHERE s.shift_id = ? AND s.status = 'COMPLETED' GROUP BY p.method ORDER BY p.method`,
      [shiftId],
    )
    .map((paid) => (paid.method === 'CASH' ? { ...paid, amount: paid.amount - change } : paid))
    .sort((a, b) => b.amount - a.amount)
}

/**
 * A type without movements has no entry in the map, which is why the caller falls back to 0.
 */
const movementsOf = (db: LocalDb, shiftId: string) =>
  new Map(
    db
      .select<{ type: string; total: number }>(
        'SELECT type, sum(amount) AS total FROM cash_movements WHERE shift_id = ? GROUP BY type',
        [shiftId],
      )
      .map(({ type, total }) => [type, total]),
  )

/**
 * `paid_out` leaves out what was credited to the customer's debt: a refund of 50.000 with a credit
 * of 20.000 takes 30.000 from the drawer. The caller drops this column from `refundsByMethod`.
 */
const refundsOf = (db: LocalDb, shiftId: string) =>
  db.select<RefundTotal & { paid_out: number }>(
    `SELECT method, count(*) AS count, sum(total) AS total, sum(total - receivable_credit) AS paid_out
     FROM refunds WHERE shift_id = ? GROUP BY method ORDER BY sum(total) DESC, method`,
    [shiftId],
  )

/**
 * The `||` lets an empty location id, as well as null, fall back to the current location.
 */
const chainEntryOf = (db: LocalDb, shift: Shift): DrawerChainEntry | undefined =>
  isDailyDrawerRow(shift)
    ? dailyDrawerChain(db, shift.location_id || resolveCurrentLocationId(db)).get(shift.id)
    : undefined

/**
 * What the person collected into any drawer while the shift was open. Of two that they had open, such as
 * on two phones, the older one takes all money.
 */
const receivableCashOf = (db: LocalDb, { id, user_id, opened_at, closed_at }: Shift) =>
  db.selectOne<{ total: number }>(
    `SELECT coalesce(sum(rp.amount), 0) AS total FROM receivable_payments rp
     JOIN cash_accounts a ON a.id = rp.account_id
     WHERE rp.user_id = ?1 AND a.type = 'CASH_DRAWER' AND rp.at >= ?2 AND rp.at <= ?3
       AND NOT EXISTS (SELECT 1 FROM shifts s WHERE s.user_id = ?1
         AND (s.opened_at, s.id) < (?2, ?4) AND coalesce(s.closed_at, '9999') >= rp.at
         AND substr(coalesce(s.note, ''), 1, ${DAILY_DRAWER.length}) <> ?5)`,
    [user_id, opened_at, closed_at ?? '9999', id, DAILY_DRAWER],
  )?.total ?? 0
