/*
 * Works out what each daily drawer of a location held, by carrying the closing cash of one over as
 * the opening cash of the next. `dailyDrawerChain` sums sales, movements and refunds per drawer in
 * SQL, puts the drawers in order by `drawerDayKey`, adds the debts collected in cash from
 * `receivableCashOf` and then runs through them once. The order matters, because each total rests
 * on all drawers before it. Nothing is written; the chain is computed anew at every call.
 */
import type { LocalDb } from '../../db/local-db'
import { defaultLocationId } from '../../store/location-access'
import { type Day, ymdText } from '../../values/days'
import { cashDayStartHour } from './cash-settings'
import { DAILY_DRAWER, type Shift } from './open-shifts'

/** What a daily drawer holds; each one starts with what the one before ended with. */
export interface DrawerChainEntry {
  openingCash: number
  receivableCash: number
  closingCash: number
}

const MINUTE = 60_000

/**
 * Minutes east of UTC, the opposite sign of `getTimezoneOffset`: seven hours ahead it returns -420
 * and this gives 420. With a day that starts at 4, `businessDayOf` then moves a moment by 420 -
 * 240 = 180 minutes.
 */
export const deviceUtcOffsetMinutes = (at: Date) => 0 - at.getTimezoneOffset()

/** The day to which a moment belongs when days begin at that hour. */
export const businessDayOf = (at: string, offsetMinutes: number, dayStartHour: number): Day =>
  ymdText(new Date(new Date(at).getTime() + (offsetMinutes - dayStartHour * 60) * MINUTE))

/** Day and place within the day, from the number of the drawer or else from its opening. */
export function drawerDayKey(db: LocalDb, { number, opened_at }: Shift) {
  // A number ending in 20260301-2 gives 2026-03-01 and sequence 2; without the suffix the sequence
  // is 1.
  const [, year, month, day, sequence] = /(\d{4})(\d{2})(\d{2})(?:-(\d+))?$/.exec(number) ?? []
  if (year) return { day: `${year}-${month}-${day}`, sequence: Number(sequence ?? 1) }
  const offset = deviceUtcOffsetMinutes(new Date(opened_at))
  return { day: businessDayOf(opened_at, offset, cashDayStartHour(db)), sequence: 1 }
}

export function dailyDrawerChain(db: LocalDb, locationId: string): Map<string, DrawerChainEntry> {
  const drawers = db
    .select<Shift & { cash: number }>(
      `SELECT s.*,
         coalesce((SELECT sum(p.amount) FROM payments p JOIN sales x ON x.id = p.sale_id
           WHERE x.shift_id = s.id AND x.status = 'COMPLETED' AND p.method = 'CASH')
           - (SELECT coalesce(sum(change_amount), 0) FROM sales
             WHERE shift_id = s.id AND status = 'COMPLETED'), 0)
         + (SELECT coalesce(sum(CASE type WHEN 'IN' THEN amount WHEN 'OUT' THEN -amount END), 0)
           FROM cash_movements WHERE shift_id = s.id)
         - (SELECT coalesce(sum(total - receivable_credit), 0) FROM refunds
           WHERE shift_id = s.id AND method = 'CASH') AS cash
       FROM shifts s
       WHERE location_id = ? AND substr(note, 1, ${DAILY_DRAWER.length}) = ?`,
      [locationId, DAILY_DRAWER],
    )
    .map((drawer) => ({ drawer, key: drawerDayKey(db, drawer) }))
    .sort(
      (a, b) =>
        compare(a.key.day, b.key.day) ||
        a.key.sequence - b.key.sequence ||
        compare(a.drawer.id, b.drawer.id),
    )
    .map(({ drawer }) => drawer)
  const received = receivableCashOf(db, locationId, drawers)
  const chain = new Map<string, DrawerChainEntry>()
  // Only the first drawer's stored opening counts; those of later drawers are passed over. Opening
  // with 100.000, taking 50.000 in cash and 20.000 on debts, it closes with 170.000, which opens
  // the next. Without drawers the map stays empty.
  let openingCash = drawers[0]?.opening_cash ?? 0
  for (const { id, cash } of drawers) {
    const receivableCash = received.get(id) ?? 0
    const closingCash = openingCash + cash + receivableCash
    chain.set(id, { openingCash, receivableCash, closingCash })
    openingCash = closingCash
  }
  return chain
}

/**
 * Gives 0 for equal texts, so that `||` in the sort goes on to the next key.
 */
const compare = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0)

/** What was collected on debts while each drawer was in use, by drawer. */
function receivableCashOf(db: LocalDb, locationId: string, drawers: readonly Shift[]) {
  // Drawers without such payments get no entry, which the caller reads as 0.
  const sums = new Map<string, number>()
  if (drawers.length === 0) return sums
  const payments = db.select<{ at: string; amount: number }>(
    `SELECT rp.at, rp.amount FROM receivable_payments rp
     JOIN cash_accounts a ON a.id = rp.account_id
     WHERE a.type = 'CASH_DRAWER' AND coalesce(a.location_id, ?) = ? AND rp.at >= ?`,
    [defaultLocationId(db) ?? '', locationId, drawers.map(({ opened_at }) => opened_at).sort()[0]!],
  )
  // Times are compared as text. A payment at the very moment the next drawer opens belongs to that
  // next one, and one made after a drawer closed and before the next opened is counted in none.
  for (const { at, amount } of payments) {
    const drawer = drawers.find(({ opened_at, closed_at }, index) => {
      const next = drawers[index + 1]
      return opened_at <= at && (!closed_at || at <= closed_at) && (!next || at < next.opened_at)
    })
    if (drawer) sums.set(drawer.id, (sums.get(drawer.id) ?? 0) + amount)
  }
  return sums
}
