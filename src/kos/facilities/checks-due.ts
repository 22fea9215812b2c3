import type { LocalDb } from '../../db/local-db'
import { businessToday, businessZone } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { addDays, type Day, shortDateText } from '../../values/days'
import { listActiveLocations } from '../settings/kos-settings'
import { calendarDays, checkDueDays } from './check-schedule'
import { type FacilityTask, type KosFacility, loadFacilities } from './facility-records'

const DAYS_LOOKED_BACK = 30

/** A check that somebody should do. */
export interface DueCheck {
  facility: KosFacility
  task: FacilityTask
  dueOn: Day
  /** How often it was missed of late; 0 for a check of today. */
  missed: number
}

/**
 * First those that were missed the last time, then those of today, each in the order of the tasks'
 * ids.
 */
export function checksDue(
  db: LocalDb,
  facilities = loadFacilities(db),
  today = businessToday(db),
): DueCheck[] {
  const zone = businessZone(db)
  const days = calendarDays(addDays(today, -DAYS_LOOKED_BACK), today)
  const isDone = checksDone(db, days[0]!.day, today)
  const missed: DueCheck[] = []
  const due: DueCheck[] = []
  for (const { facility, task } of scheduledTasks(facilities)) {
    const dueDays = checkDueDays(task, days, zone)
    const open = dueDays.filter((day) => !isDone(task.id, day))
    const earlier = open.filter((day) => day < today)
    const last = dueDays.findLast((day) => day < today)
    if (last && last === earlier.at(-1)) {
      missed.push({ facility, task, dueOn: last, missed: earlier.length })
    }
    if (open.at(-1) === today) due.push({ facility, task, dueOn: today, missed: 0 })
  }
  return [...missed, ...due]
}

const scheduledTasks = (facilities: readonly KosFacility[]) =>
  facilities
    .flatMap((facility) => facility.tasks.map((task) => ({ facility, task })))
    .filter(({ task }) => task.active === 1)
    .sort((a, b) => (a.task.id < b.task.id ? -1 : 1))

/** The index of each facility's checks by day: years of them are never read. */
export function checksDone(db: LocalDb, from: Day, to: Day) {
  const checks = db.select<{ task_id: string; due_on: Day }>(
    `SELECT c.task_id, c.due_on FROM kos_facilities f CROSS JOIN kos_facility_checks c
     WHERE f.deleted_at IS NULL AND c.facility_id = f.id AND c.due_on BETWEEN ? AND ?
       AND c.task_id IS NOT NULL AND c.deleted_at IS NULL`,
    [from, to],
  )
  const done = new Set(checks.map(({ task_id, due_on }) => `${task_id} ${due_on}`))
  return (taskId: string, day: Day) => done.has(`${taskId} ${day}`)
}

/** A check due as a row of a list. */
export interface FacilityTaskTile {
  taskId: string
  dueOn: Day
  kind: string
  title: string
  details: string
  photoRequired: boolean
  isMissed: boolean
}

/** What is to be checked today, for everybody who looks after the house. */
export function facilityTaskTiles(
  { db }: StoreService,
  facilities = loadFacilities(db),
): FacilityTaskTile[] {
  const hasBuildings = listActiveLocations(db).length > 1
  return checksDue(db, facilities).map(({ facility, task, dueOn, missed }) => ({
    taskId: task.id,
    dueOn,
    kind: facility.kind,
    title: task.title,
    details: [
      facility.name,
      hasBuildings && facility.locationName,
      missed
        ? `Terlewat ${shortDateText(dueOn)}${missed > 1 ? ` (${missed} kali)` : ''}`
        : 'Hari ini',
      task.photo_required === 1 && 'wajib foto',
    ]
      .filter(Boolean)
      .join(' · '),
    photoRequired: task.photo_required === 1,
    isMissed: missed > 0,
  }))
}
