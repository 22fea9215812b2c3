/*
 * Reports how well facility checks were kept and what gas cost in a span. Checks are counted by
 * comparing the days on which each task was due with the checks recorded, while gas comes from
 * expenses linked to a gas facility.
 */
import type { LocalDb } from '../../db/local-db'
import { businessToday, businessZone } from '../../store/business-zone'
import { dayBefore } from '../../values/days'
import { calendarDays, checkDueDays } from '../facilities/check-schedule'
import { checksDone } from '../facilities/checks-due'
import { loadFacilities } from '../facilities/facility-records'
import type { ReportSpan } from './report-span'
import { type ReportTable, shortMonthText } from './report-table'

export const facilityTables = (db: LocalDb, span: ReportSpan): ReportTable[] => [
  {
    title: 'Cek fasilitas',
    headers: ['Fasilitas', 'Jadwal', 'Dicek', 'Terlewat'],
    rows: checkRows(db, span),
  },
  { title: 'Gas dibeli', headers: ['Bulan', { money: 'Biaya' }], rows: gasRows(db, span) },
]

/** Today's checks can still be done, so that they are not counted yet. */
function checkRows(db: LocalDb, { from, to }: ReportSpan) {
  const today = businessToday(db)
  // For a span up to the 31st, seen on the 15th, this is the 14th. A span that ended before today
  // is counted in full.
  const last = to < today ? to : dayBefore(today)
  const zone = businessZone(db)
  const days = calendarDays(from, last)
  const isDone = checksDone(db, from, last)
  // One entry for each active task and due day, true when it was done. Five due days with three
  // done give 5, 3 and 2. A facility without active tasks keeps its row, with zeros.
  return loadFacilities(db).map(({ name, locationName, tasks }) => {
    const checks = tasks
      .filter(({ active }) => active === 1)
      .flatMap((task) => checkDueDays(task, days, zone).map((day) => isDone(task.id, day)))
    const done = checks.filter(Boolean).length
    const title = locationName ? `${name} (${locationName})` : name
    return [title, String(checks.length), String(done), String(checks.length - done)]
  })
}

/**
 * The sum without GROUP BY would give one row with null when nothing was bought; HAVING drops it,
 * so the table stays empty. The one row is named after the month of from.
 */
const gasRows = (db: LocalDb, { from, start, end }: ReportSpan) =>
  db
    .select<{ amount: number }>(
      // An expense may be linked to several bottles, and was paid once.
      `SELECT sum(e.amount) AS amount FROM expenses e
       WHERE e.at >= ? AND e.at < ? AND e.voided_at IS NULL AND EXISTS (
         SELECT 1 FROM kos_cost_links c JOIN kos_facilities f ON f.id = c.facility_id
         WHERE c.expense_id = e.id AND c.deleted_at IS NULL AND f.kind = 'GAS')
       HAVING count(*) > 0`,
      [start, end],
    )
    .map(({ amount }) => [shortMonthText(from), amount])
