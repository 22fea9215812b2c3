/*
 * Reads back how much electricity and water the issued bills of some schedules charged. One query
 * fetches the lines for all schedules, and the function it returns splits those of one schedule by
 * utility without going to the database again. A schedule without such lines gets two empty lists.
 */
import type { LocalDb } from '../../db/local-db'
import { addDays, type Day } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { meteredUtilities, type Utility } from '../settings/utility-rules'

const LOOK_BACK_DAYS = 240

/** What the last issued bills of schedules charged by meter, the oldest first. */
export function loadBilledUses(db: LocalDb, scheduleIds: readonly string[], until: Day) {
  // Lines whose details contain "closing" are left out. Bills are compared by month, so the
  // look-back is cut to one: 240 days before 2025-09-01 is 2025-01-04, and bills from 2025-01 on
  // count.
  const rows = db.select<{ scheduleId: string; kind: string; qtyMilli: number }>(
    `SELECT i.schedule_id AS scheduleId, b.kind, b.qty_milli AS qtyMilli
     FROM bill_invoices i CROSS JOIN bill_invoice_lines b ON b.invoice_id = i.id
     WHERE i.schedule_id IN (SELECT value FROM json_each(?)) AND i.deleted_at IS NULL
       AND i.status IN ('ISSUED', 'PART', 'PAID') AND i.period >= ?
       AND b.ref_type = 'kos_meter_reading' AND b.deleted_at IS NULL
       AND instr(coalesce(b.detail_json, ''), '"closing"') = 0
     ORDER BY i.period, b.sort, b.id`,
    [JSON.stringify(scheduleIds), addDays(until, -LOOK_BACK_DAYS).slice(0, 7)],
  )
  const bySchedule = groupBy(rows, ({ scheduleId }) => scheduleId)
  return (scheduleId: string): Record<Utility, number[]> => {
    const uses = bySchedule.get(scheduleId) ?? []
    const usesOf = (utility: Utility) =>
      uses
        .filter(({ kind }) => kind === meteredUtilities[utility].lineKind)
        .map(({ qtyMilli }) => qtyMilli)
    return { electricity: usesOf('electricity'), water: usesOf('water') }
  }
}
