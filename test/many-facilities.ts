/*
 * Fills a store with facilities and their past checks, for measuring with a long history. The
 * tasks are made from the app's templates, dated back to the first day, and then read again so
 * that the app's own schedule decides which days get a check.
 */
import { isoUtc } from '../src/db/clock'
import { newRow } from '../src/db/ids'
import { insertRow } from '../src/db/rows'
import { addFacilitiesFromTemplates, facilityTemplates } from '../src/kos/facilities/add-facilities'
import { calendarDays, checkDueDays } from '../src/kos/facilities/check-schedule'
import { loadFacilities } from '../src/kos/facilities/facility-records'
import { businessToday } from '../src/store/business-zone'
import { addDays, parseYmd } from '../src/values/days'
import type { TestApp } from './store'

const BUILDINGS = 10

/** All kinds in several buildings, each checked on every due day of so many years until yesterday. */
export function fillWithFacilities({ app, db }: Pick<TestApp, 'app' | 'db'>, years: number) {
  const today = businessToday(db)
  const first = addDays(today, -365 * years)
  const created_at = isoUtc(parseYmd(first))
  // The range ends yesterday, so whatever is due today is still unchecked.
  const days = calendarDays(first, addDays(today, -1))
  const kinds = facilityTemplates.map(({ kind }) => kind)
  db.transaction(() => {
    // Their buildings themselves would change what else is measured.
    for (let index = 0; index < BUILDINGS; index++) {
      addFacilitiesFromTemplates(app.store(), kinds, `building-${index}`)
    }
    // New tasks would carry the present time; dating them back makes the stored rows agree with
    // the checks that follow.
    db.execute('UPDATE kos_facility_tasks SET created_at = ?', [created_at])
    for (const { id: facility_id, tasks } of loadFacilities(db)) {
      for (const task of tasks) {
        for (const due_on of checkDueDays({ ...task, created_at }, days, 'WIB')) {
          const check = { facility_id, task_id: task.id, due_on, status: 'NORMAL' }
          // Three o'clock UTC is ten in the morning in WIB, so the check falls on its due day in
          // both zones.
          insertRow(db, 'kos_facility_checks', { ...newRow(), ...check, at: `${due_on}T03:00:00Z` })
        }
      }
    }
  })
}
