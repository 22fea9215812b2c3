import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import type { Day } from '../../values/days'
import { readJsonObject } from '../../values/json'
import { readTerms } from './read-terms'
import type { ScheduleTerms } from './terms'

/** The terms of a schedule in the order in which they were written. */
export const loadScheduleTerms = (db: LocalDb, scheduleId: string): ScheduleTerms[] =>
  loadTermsOfSchedules(db, [scheduleId]).get(scheduleId) ?? []

/** The same for many schedules in one query. */
export function loadTermsOfSchedules(db: LocalDb, scheduleIds: readonly string[]) {
  const histories = new Map<string, ScheduleTerms[]>()
  const rows = db.select<
    Pick<Row<'bill_schedule_terms'>, 'schedule_id' | 'effective_on' | 'terms_json' | 'at'>
  >(
    `SELECT schedule_id, effective_on, terms_json, at FROM bill_schedule_terms
     WHERE schedule_id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL
     ORDER BY at, id`,
    [JSON.stringify(scheduleIds)],
  )
  for (const { schedule_id, effective_on, terms_json, at } of rows) {
    const document = readJsonObject(terms_json, 'bill_schedule_terms.terms_json')
    const entry = { effectiveOn: effective_on, terms: readTerms(document), document, at }
    const history = histories.get(schedule_id)
    if (history) history.push(entry)
    else histories.set(schedule_id, [entry])
  }
  return histories
}

/** What was written last counts, also when an entry before it begins on a later day. */
export const entryInEffect = <Entry extends { effectiveOn: Day }>(
  history: readonly Entry[],
  day: Day,
): Entry | undefined => history.findLast(({ effectiveOn }) => effectiveOn <= day)

/** What somebody goes by on a day: until the first terms hold, these. undefined: they have not come yet. */
export const entryToGoBy = <Entry extends { effectiveOn: Day }>(
  history: readonly Entry[],
  day: Day,
): Entry | undefined => entryInEffect(history, day) ?? history[0]

/** undefined: none of the terms holds yet. */
export const termsInEffect = (history: readonly ScheduleTerms[], day: Day) =>
  entryInEffect(history, day)?.terms
