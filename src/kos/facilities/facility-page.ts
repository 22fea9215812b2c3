/*
 * Gathers everything the page of one facility shows: its state, the events that can be recorded,
 * its settings, its tasks and its latest history. facilityPage reads the facility and its tasks
 * once and passes them to the helpers, which turn them into display texts and form values. Nothing
 * is written here. The business day is read once, so expiry and what counts as done today rest on
 * the same date.
 */
import { asOptions, moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import { requireRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { type Day, dateTimeShortText, shortDateText } from '../../values/days'
import { maySpend } from '../costs/kos-costs'
import { scheduleText, yearlyDay } from './check-schedule'
import { facilityEventLabel } from './facility-events'
import {
  type FacilityTask,
  facilityExpiryState,
  facilityStatusLabel,
  stockOf,
} from './facility-records'

export type FacilityPage = ReturnType<typeof facilityPage>
export type FacilityTaskRow = FacilityPage['tasks'][number]

type Facility = Row<'kos_facilities'>

/**
 * Put straight into the SQL text, so it must stay a plain number.
 */
const HISTORY_ROWS = 20

/** All that its page shows of a facility. */
export function facilityPage(store: StoreService, id: string) {
  const { db } = store
  const facility = requireRow(db, 'kos_facilities', id, 'Fasilitas')
  const { kind, name, status, cost_rule, expires_on, show_on_link } = facility
  const today = businessToday(db)
  // Paused tasks are included and marked by isActive; only deleted ones are left out.
  const tasks = db.select<FacilityTask>(
    `SELECT * FROM kos_facility_tasks WHERE facility_id = ? AND deleted_at IS NULL
     ORDER BY created_at, id`,
    [id],
  )
  return {
    kind,
    name,
    statusText: facilityStatusLabel(status),
    details: detailsOf(facility, today),
    needsCare: status !== 'NORMAL',
    canOperate: store.hasPermission('services.operate'),
    canManage: store.hasPermission('settings.manage'),
    canSpend: maySpend(store),
    events: eventsOf(facility),
    settings: {
      showOnLink: show_on_link === 1,
      costRule: kind === 'GAS' ? cost_rule || 'TERMASUK' : undefined,
      costRules: asOptions(moduleCatalog.kos.gasCostRules),
      expiresOn: expires_on,
      today,
    },
    schedules: asOptions(moduleCatalog.kos.facilityEvery),
    tasks: taskRows(db, id, tasks, today),
    history: history(db, facility, tasks),
  }
}

function detailsOf(facility: Facility, today: Day) {
  const { kind, cost_rule, expires_on } = facility
  const stock = stockOf(facility)
  // A missing or unreadable date gives NONE, so the expiry line below is built only for a date
  // that could be parsed.
  const { state, daysLeft } = facilityExpiryState(expires_on, today)
  // Has an entry for each state, so the lookup can't miss. SOON with daysLeft 3 adds " (3 hari
  // lagi)".
  const left = { EXPIRED: ' (sudah lewat)', SOON: ` (${daysLeft} hari lagi)`, OK: '', NONE: '' }
  // Whatever is not PATUNGAN, an empty rule too, reads as included in the rent, in line with the
  // TERMASUK default in the settings.
  const gasCost = cost_rule === 'PATUNGAN' ? 'patungan per kamar' : 'termasuk sewa'
  return [
    stock && `Terpasang ${stock.inUse} · cadangan ${stock.spare}`,
    state !== 'NONE' && `Kedaluwarsa ${shortDateText(expires_on)}${left[state]}`,
    kind === 'GAS' && `Biaya gas: ${gasCost}`,
  ]
    .filter(Boolean)
    .join('\n')
}

/** What can have happened to it in its present state. */
function eventsOf(facility: Facility) {
  const { kind, status } = facility
  const isStocked = stockOf(facility) !== undefined
  // A gas facility that is NORMAL offers SWAP, BUY, EMPTY and BROKEN; once HABIS it offers SWAP,
  // BUY, BROKEN and FIXED. A kind without stock that is NORMAL offers only BROKEN. The codes must
  // be ones that applyFacilityEvent knows, since it throws on others.
  const events = [
    isStocked && 'SWAP',
    isStocked && 'BUY',
    isStocked && status !== 'HABIS' && 'EMPTY',
    status !== 'RUSAK' && 'BROKEN',
    status !== 'NORMAL' && 'FIXED',
  ]
  return events
    .filter((event) => event !== false)
    .map((event) => ({ event, label: facilityEventLabel(event, kind) }))
}

function taskRows(db: LocalDb, facilityId: string, tasks: readonly FacilityTask[], today: Day) {
  // Matches the day that a check answers, due_on, not the time it was entered. Rows from
  // recordFacilityEvent set no due_on and so don't count.
  const done = db
    .select<{ task_id: string }>(
      `SELECT task_id FROM kos_facility_checks
       WHERE facility_id = ? AND due_on = ? AND deleted_at IS NULL`,
      [facilityId, today],
    )
    .map(({ task_id }) => task_id)
  return tasks.map((task) => {
    const { id, title, every, weekday, month_day } = task
    const photoRequired = task.photo_required === 1
    // The form needs both a month and a date, whatever the schedule. For MONTHLY, month_day is the
    // date itself: 15 gives month 1, date 15, and null gives date 1.
    const day = every === 'MONTHLY' ? { month: 1, date: month_day ?? 1 } : yearlyDay(month_day)
    return {
      id,
      title,
      details: `${scheduleText(task)}${photoRequired ? ' · wajib foto' : ''}`,
      photoRequired,
      isActive: task.active === 1,
      isDoneToday: done.includes(id),
      values: { title, every, weekday: weekday ?? 1, ...day, photoRequired },
    }
  })
}

function history(db: LocalDb, { id, kind }: Facility, tasks: readonly FacilityTask[]) {
  // Holds no deleted tasks, so a check of a task removed since then is titled "Cek".
  const titles = new Map(tasks.map((task) => [task.id, task.title]))
  // LEFT JOIN keeps checks whose user is not found; they show "-" as the name.
  const rows = db.select<Row<'kos_facility_checks'> & { userName: string | null }>(
    `SELECT c.*, u.name AS userName FROM kos_facility_checks c LEFT JOIN users u ON u.id = c.user_id
     WHERE c.facility_id = ? AND c.deleted_at IS NULL ORDER BY c.at DESC LIMIT ${HISTORY_ROWS}`,
    [id],
  )
  return rows.map(({ id: key, at, task_id, status, userName, note, photo_id }) => {
    // A row with a task is a check and takes the task's title; one without is an event. The kind
    // is needed to tell "Ganti galon" from "Ganti tabung".
    const what = task_id ? (titles.get(task_id) ?? 'Cek') : facilityEventLabel(status, kind)
    return {
      key,
      title: `${dateTimeShortText(at)} · ${what}`,
      details: [userName ?? '-', note, photo_id && 'berfoto'].filter(Boolean).join(' · '),
    }
  })
}
