import { laterThan, nowIso } from './clock'
import type { LocalDb } from './local-db'

/** Tables that tell what happened to a row, with the column that names it. */
const histories = {
  kos_ticket_logs: 'ticket_id',
  kos_package_logs: 'package_id',
  kos_facility_checks: 'facility_id',
} as const

/**
 * When an entry that is written now happened: never before the last one known, as the phone that wrote
 * it may be minutes ahead. Their order says how the row stands.
 */
export function nextEntryAt(db: LocalDb, history: keyof typeof histories, rowId: string) {
  const now = nowIso()
  const last = db.selectOne<{ at: string | null }>(
    `SELECT max(at) AS at FROM ${history} WHERE ${histories[history]} = ?`,
    [rowId],
  )?.at
  // Within one millisecond the ids have the order.
  return last && last > now ? laterThan(last, now) : now
}
