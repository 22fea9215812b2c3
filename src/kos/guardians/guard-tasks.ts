/*
 * Turns stored guard tasks into the cards that a guard post works from, and closes those left
 * undone too long. Reading and expiring run the same TICK of `applyGuardTaskAction`: the cards use
 * its outcome without writing it, `expireGuardTasks` writes it. The status after that tick,
 * together with the right to do tasks, decides the phase, the texts and the buttons of a card.
 * Expiry works on all open tasks of the business, whereas the list keeps to one gate post.
 */
import { labelOf } from '../../catalog/module-catalog'
import { appClock, isoUtc, nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { changeRow } from '../../db/rows'
import { businessZone, clockTextInZone } from '../../store/business-zone'
import { HOUR } from '../../store/periodic-work'
import type { StoreService } from '../../store/store-service'
import { groupBy } from '../../values/group-by'
import { canOperateGate, isKosManager } from '../gate/gate-rights'
import { gateDisplayName } from '../gate/gate-tenants'
import {
  gateConfig,
  gatePostLocationId,
  kosGateText,
  kosGateTextFilled,
} from '../settings/gate-config'
import {
  applyGuardTaskAction,
  type GuardTask,
  type GuardTaskView,
  guardTaskView,
  isOpenTask,
  resultsFor,
  taskTime,
} from './guard-task-steps'
import { guardianRelationLabel } from './guardian-status'

/** A task as the guard post and the page "Tugas wali" show it. */
export type GuardTaskCard = ReturnType<typeof taskCard>

/** At the guard post of this phone, and managers anywhere. */
export const mayDoGuardTasks = (store: StoreService) => canOperateGate(store) || isKosManager(store)

/**
 * The added columns come from left joins, so each is null when the guardian, room, tenant or staff
 * member cannot be found.
 */
interface ListedTask extends GuardTask {
  wali: string | null
  relation: string | null
  relation_note: string | null
  room: string | null
  tenant: string | null
  nickname: string | null
  taker: string | null
}

/**
 * Both pieces begin with the bare column, because the list puts `t.` in front: `t.${open}` reads
 * "t.status IN (...)". A condition on a second column added here would go without that prefix.
 */
const open = "status IN ('BARU', 'DIKERJAKAN')"
const closed = "status IN ('SELESAI', 'TIDAK_TERJAWAB', 'DIBATALKAN')"

/** What is due now, then what comes, then what was closed in the last hours. */
export function listGuardTasks(
  store: StoreService,
  { hours = 12, locationId = gatePostLocationId(store.db) } = {},
): GuardTaskCard[] {
  const { db } = store
  // AND binds tighter than OR, so the time limit holds for closed tasks only and an open one is
  // listed however old it is. With 12 hours at 20:00, a task closed at 07:00 is out and one closed
  // at 09:00 is in. The plus before `location_id` keeps SQLite from using an index for that term.
  const tasks = db.select<ListedTask>(
    `SELECT t.*, g.name AS wali, g.relation, g.relation_note, u.code AS room, c.name AS tenant,
       p.nickname, us.name AS taker
     FROM kos_guard_tasks t
     LEFT JOIN kos_guardians g ON g.id = t.guardian_id
     LEFT JOIN kos_units u ON u.id = t.unit_id
     LEFT JOIN kos_lease_occupants o ON o.id = t.occupant_id
     LEFT JOIN customers c ON c.id = o.customer_id
     LEFT JOIN kos_tenant_profiles p ON p.customer_id = o.customer_id AND p.deleted_at IS NULL
     LEFT JOIN users us ON us.id = t.taken_by
     WHERE (t.${open} OR t.${closed} AND t.updated_at >= ?)
       AND +t.location_id = ? AND t.deleted_at IS NULL
     ORDER BY coalesce(t.due_at, t.created_at), t.id`,
    [isoUtc(new Date(appClock().getTime() - hours * HOUR)), locationId],
  )
  if (tasks.length === 0) return []
  // Read once, so that all cards are judged at the same moment and by the same rights.
  const context = { now: nowIso(), zone: businessZone(db), mayWork: mayDoGuardTasks(store) }
  const phases = groupBy(
    tasks.map((task) => taskCard(task, context)),
    ({ phase }) => phase,
  )
  const cards = (phase: GuardTaskView['phase']) => phases.get(phase) ?? []
  // The query sorts by due time, earliest first. Closed tasks are turned round, so that the latest
  // of them stands on top.
  return [...cards('AKTIF'), ...cards('NANTI'), ...cards('SELESAI').reverse()]
}

interface TaskContext {
  now: string
  zone: string
  mayWork: boolean
}

function taskCard(stored: ListedTask, { now, zone, mayWork }: TaskContext) {
  // The tick may change no status, and then the stored one stands. Everything below reads `task`,
  // not `stored`; otherwise a task whose time has run out would still offer to be taken.
  const { status = stored.status } = applyGuardTaskAction(stored, { type: 'TICK' }, now).changes
  const task = { ...stored, status }
  const { kind } = task
  const { phase } = guardTaskView(task, now)
  // A tenant name of blanks also becomes "Penghuni", since it is trimmed and tested with `||`. The
  // other names fall back only when they are null.
  const names = {
    nama: gateDisplayName(task.tenant?.trim() || 'Penghuni', task.nickname),
    kamar: task.room ?? '-',
    wali: task.wali ?? 'Wali',
    hubungan: guardianRelationLabel(task.relation, task.relation_note),
    petugas: task.taker ?? 'petugas',
  }
  const clockOf = (at: string) => clockTextInZone(new Date(at), zone)
  const time = kosGateTextFilled('taskAt', { jam: clockOf(taskTime(task)) })
  // Takes the place of the phase text in `state`, so a task in progress names who does it rather
  // than that it is due.
  const takenBy = status === 'DIKERJAKAN' ? kosGateTextFilled('taskTakenBy', names) : null
  // Results stay on offer for TIDAK_TERJAWAB although that status is closed, so a late outcome can
  // still be entered. Taking a task needs BARU.
  return {
    id: task.id,
    isWakeUp: kind === 'BANGUNKAN',
    title: kosGateTextFilled(kind === 'BANGUNKAN' ? 'taskWake' : 'taskCall', names),
    details: `${kosGateTextFilled('taskBy', names)} · ${time}`,
    urgent: task.urgent === 1 ? kosGateText('taskUrgent') : null,
    note: task.note ? kosGateTextFilled('taskNote', { catatan: task.note }) : null,
    phase,
    state: takenBy ?? stateText(task, phase, { nama: names.nama, clockOf }),
    takenBy,
    canTake: mayWork && status === 'BARU',
    /** What can be said to have come of it; none once that is known. */
    results: mayWork && (isOpenTask(task) || status === 'TIDAK_TERJAWAB') ? resultsFor(kind) : [],
    /** null: there is nobody whose requests could be paused. */
    pause:
      mayWork && task.guardian_id
        ? { guardianId: task.guardian_id, reasons: gateConfig.guardianPauseReasons }
        : null,
  }
}

function stateText(
  { status, result, done_by, done_at }: GuardTask,
  phase: string,
  { nama, clockOf }: { nama: string; clockOf: (at: string) => string },
) {
  // Open phases leave here, so the lines below deal with closed tasks only.
  if (phase !== 'SELESAI') return kosGateText(phase === 'NANTI' ? 'taskLater' : 'taskNow')
  if (status === 'TIDAK_TERJAWAB') return kosGateText('taskMissed')
  if (status === 'DIBATALKAN') return 'Dibatalkan'
  if (done_by === 'PENGHUNI') return kosGateTextFilled('taskTenantRead', { nama })
  // Either part may be missing: a result without `done_at` gives its label alone, and neither
  // gives an empty text.
  return [result && labelOf(gateConfig.taskResults, result), done_at && clockOf(done_at)]
    .filter(Boolean)
    .join(' ')
}

/** All of the business; usually there is none. */
export const openGuardTasks = (db: LocalDb) =>
  db.select<GuardTask>(`SELECT * FROM kos_guard_tasks WHERE ${open} AND deleted_at IS NULL`)

/** Gives up what nobody did in time. Belongs after a sync that brought tasks, too. */
export function expireGuardTasks(store: StoreService, tasks = openGuardTasks(store.db)) {
  if (tasks.length === 0 || !mayDoGuardTasks(store)) return 0
  const now = nowIso()
  // The tick itself decides what is late. Its step is kept beside the task, because the changes to
  // write come from it.
  const late = tasks
    .map((task) => ({ task, step: applyGuardTaskAction(task, { type: 'TICK' }, now) }))
    .filter(({ step }) => step.effect === 'TIDAK_TERJAWAB')
  if (late.length === 0) return 0
  // One transaction for all, so a failure halfway leaves none of them expired.
  store.db.transaction(() => {
    for (const { task, step } of late) changeRow(store.db, 'kos_guard_tasks', task, step.changes)
  })
  return late.length
}
