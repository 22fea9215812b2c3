import type { LocalDb } from '../../db/local-db'
import type { Month } from '../terms/terms'
import { isIssuedStatus } from './invoice-status'

export interface BilledPeriods {
  /** Their bill was issued; a cancelled bill counts as well. */
  issued: ReadonlySet<Month>
  /** Their bill is there and can still change. */
  open: ReadonlySet<Month>
}

/** For which periods schedules have bills, read for all of them in one query. */
export function billedPeriods(
  db: LocalDb,
  scheduleIds: readonly string[],
): (scheduleId: string) => BilledPeriods {
  // In the order of its index: SQLite has nothing to sort, and no row to look at.
  const rows = db.select<{ scheduleId: string; status: string; periods: string }>(
    `SELECT schedule_id AS scheduleId, status, group_concat(period) AS periods FROM bill_invoices
     WHERE schedule_id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL
     GROUP BY schedule_id, status`,
    [JSON.stringify(scheduleIds)],
  )
  const bySchedule = new Map<string, { issued: Set<Month>; open: Set<Month> }>()
  for (const { scheduleId, status, periods } of rows) {
    const billed = bySchedule.get(scheduleId) ?? { issued: new Set(), open: new Set() }
    bySchedule.set(scheduleId, billed)
    const kind = isIssuedStatus(status) ? billed.issued : billed.open
    for (const period of periods.split(',')) kind.add(period)
  }
  return (scheduleId) => bySchedule.get(scheduleId) ?? { issued: none, open: none }
}

const none: ReadonlySet<Month> = new Set()
