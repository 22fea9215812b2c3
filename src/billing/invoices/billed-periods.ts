import type { LocalDb } from '../../db/local-db'
import type { Month } from '../terms/terms'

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
  const rows = db.select<{ schedule_id: string; issued: string | null; open: string | null }>(
    `SELECT schedule_id,
       group_concat(period) FILTER (WHERE status NOT IN ('DRAFT', 'WAITING_METER', 'READY')) AS issued,
       group_concat(period) FILTER (WHERE status IN ('DRAFT', 'WAITING_METER', 'READY')) AS open
     FROM bill_invoices
     WHERE schedule_id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL
     GROUP BY schedule_id`,
    [JSON.stringify(scheduleIds)],
  )
  const bySchedule = new Map(
    rows.map(({ schedule_id, issued, open }) => [
      schedule_id,
      { issued: periodsIn(issued), open: periodsIn(open) },
    ]),
  )
  return (scheduleId) => bySchedule.get(scheduleId) ?? { issued: none, open: none }
}

const none: ReadonlySet<Month> = new Set()
const periodsIn = (list: string | null) => (list ? new Set(list.split(',')) : none)
