import type { Row } from '../../db/schema/tables'
import { gateConfig } from '../settings/gate-config'

export type GuardTask = Row<'kos_guard_tasks'>

/** TICK is time that passes; the others are what people do. */
export type GuardTaskAction =
  | { type: 'TICK' }
  | { type: 'AMBIL'; by: string }
  | { type: 'HASIL'; by: string; result: string }
  | { type: 'BATAL' }

export interface GuardTaskStep {
  /** Why nothing changes. */
  error?: 'SUDAH_SELESAI' | 'HASIL_SALAH'
  /** NAIK: nobody has taken the task, and the owner is to know. */
  effect?: 'NAIK' | 'TIDAK_TERJAWAB' | 'DIAMBIL' | 'HASIL' | 'DIBATALKAN'
  changes: Partial<GuardTask>
}

export interface GuardTaskView {
  /** Open and not due yet, open and due, or closed. */
  phase: 'NANTI' | 'AKTIF' | 'SELESAI'
  /** Still untouched long after its time: the guardian is shown the owner's number. */
  ownerContact: boolean
}

const { limits, taskResults } = gateConfig

export const isOpenTask = ({ status }: Pick<GuardTask, 'status'>) =>
  status === 'BARU' || status === 'DIKERJAKAN'

/** When the task is to be done. */
export const taskTime = ({ due_at, created_at }: Pick<GuardTask, 'due_at' | 'created_at'>) =>
  due_at || created_at

const minutesLate = (task: GuardTask, now: string) =>
  (Date.parse(now) - Date.parse(taskTime(task))) / 60_000

/** What an action changes in a task; the web pages and the cloud follow the same rules. */
export function applyGuardTaskAction(
  task: GuardTask,
  action: GuardTaskAction,
  now: string,
): GuardTaskStep {
  if (action.type === 'TICK') return tick(task, now)
  if (action.type === 'HASIL') return finish(task, action, now)
  if (!isOpenTask(task)) return { error: 'SUDAH_SELESAI', changes: {} }
  return action.type === 'AMBIL'
    ? {
        effect: 'DIAMBIL',
        changes: { status: 'DIKERJAKAN', taken_by: action.by, taken_at: now },
      }
    : { effect: 'DIBATALKAN', changes: { status: 'DIBATALKAN', done_at: now } }
}

function tick(task: GuardTask, now: string): GuardTaskStep {
  if (!isOpenTask(task)) return { changes: {} }
  const late = minutesLate(task, now)
  const expires = task.kind === 'BANGUNKAN' ? limits.wakeExpireMinutes : limits.callExpireMinutes
  if (late >= expires) {
    return { effect: 'TIDAK_TERJAWAB', changes: { status: 'TIDAK_TERJAWAB', done_at: now } }
  }
  const isUntouched = task.status === 'BARU' && !task.escalated_at
  return isUntouched && late >= limits.escalateMinutes
    ? { effect: 'NAIK', changes: { escalated_at: now } }
    : { changes: {} }
}

/** Also for a task that was given up: somebody has seen to it after all. */
function finish(
  task: GuardTask,
  { by, result }: { by: string; result: string },
  now: string,
): GuardTaskStep {
  const known = resultsFor(task.kind).find(({ code }) => code === result)
  if (!known) {
    return { error: 'HASIL_SALAH', changes: {} }
  }
  if (!isOpenTask(task) && task.status !== 'TIDAK_TERJAWAB') {
    return { error: 'SUDAH_SELESAI', changes: {} }
  }
  return {
    effect: 'HASIL',
    changes: {
      status: 'SELESAI',
      result: known.code,
      done_by: by,
      done_at: now,
      ...(!task.taken_by && { taken_by: by, taken_at: now }),
    },
  }
}

/** What can come of a task of that kind. */
export const resultsFor = (kind: string) =>
  taskResults.filter(({ kinds }) => kinds.some((known) => known === kind))

export const guardTaskView = (task: GuardTask, now: string): GuardTaskView => ({
  phase: isOpenTask(task) ? (minutesLate(task, now) < 0 ? 'NANTI' : 'AKTIF') : 'SELESAI',
  ownerContact: task.status === 'BARU' && minutesLate(task, now) >= limits.ownerContactMinutes,
})
