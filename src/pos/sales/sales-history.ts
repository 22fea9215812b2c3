import { appClock } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { allowedLocationIds, defaultLocationId } from '../../store/location-access'
import type { StoreService } from '../../store/store-service'
import { rupiahText } from '../../values/money'
import { type HistoryPeriod, historyPeriodRange } from './history-period'
import type { ListedSale } from './sale-entry'

export interface SalesQuery {
  period: HistoryPeriod
  /** Part of a number or of a customer's name. */
  search: string
}

export type SalesHistory = ReturnType<typeof salesHistory>

/** All sales of a period, the newest first, and what they come to. */
export function salesHistory(store: StoreService, { period, search }: SalesQuery) {
  store.requirePermission('sales.view')
  return salesBetween(store, { ...historyPeriodRange(period, appClock()), search: search.trim() })
}

export function salesBetween(
  { db, session }: StoreService,
  { from, until, search }: { from: string; until: string; search: string },
) {
  const outlets = outletScope(db, session.userId)
  // There may be thousands: to join and group their payments would take twice as long.
  const rows = db.select<ListedSale>(
    `SELECT s.id, s.number, s.at, s.status, s.grand_total AS total, s.refunded_total AS returned,
       coalesce(c.name, u.name) AS who,
       (SELECT group_concat(method || iif(verification_status IN ('PENDING', 'MISMATCH'), '?', ''))
        FROM payments WHERE sale_id = s.id) AS methods
     FROM sales s LEFT JOIN users u ON u.id = s.user_id LEFT JOIN customers c ON c.id = s.customer_id
     WHERE s.at >= ? AND s.at < ? ${outlets.condition}
       ${search && 'AND (instr(lower(s.number), lower(?)) OR instr(lower(c.name), lower(?)))'}
     ORDER BY s.at DESC, s.id DESC`,
    [from, until, ...outlets.values, ...(search ? [search, search] : [])],
  )
  let [total, returned] = [0, 0]
  for (const row of rows) {
    if (row.status !== 'COMPLETED') continue
    total += row.total
    returned += row.returned
  }
  return {
    countText: `${rows.length} transaksi`,
    totalText: rupiahText(total),
    /** undefined: nothing came back. */
    returnedText: returned > 0 ? rupiahText(-returned) : undefined,
    sales: rows,
  }
}

/** Of the sales `s` those that a person may see; without a location they belong to the main one. */
export function outletScope(db: LocalDb, userId: string) {
  const allowed = allowedLocationIds(db, userId)
  return allowed
    ? {
        condition: 'AND coalesce(s.location_id, ?) IN (SELECT value FROM json_each(?))',
        values: [defaultLocationId(db) ?? '', JSON.stringify(allowed)],
      }
    : { condition: '', values: [] }
}
