import { nowIso } from '../../db/clock'
import type { StoreService } from '../../store/store-service'
import { isText, readJsonList } from '../../values/json'
import { canOperateGate } from '../gate/gate-rights'
import { gatePostLocationId, kosGateTextFilled } from '../settings/gate-config'
import { guardTaskView } from './guard-task-steps'
import { expireGuardTasks, listGuardTasks, openGuardTasks } from './guard-tasks'

/** The open tasks for which this phone has rung. */
const rungKey = 'kos_guard_rung'

export interface GuardTaskAlarm {
  taskId: string
  /** "Waktunya: Bangunkan Sari, 101" */
  text: string
}

/**
 * What the guard post asks every 20 seconds: gives up what nobody did, and says what to ring for.
 * Each task rings once on this phone, also one that came late or fell due while the app was closed.
 */
export function tickGuardTasks(store: StoreService): GuardTaskAlarm | null {
  const { db } = store
  const before = openGuardTasks(db)
  if (before.length === 0) return null
  const locationId = gatePostLocationId(db)
  if (!canOperateGate(store, locationId)) return null
  const open = expireGuardTasks(store, before) > 0 ? openGuardTasks(db) : before

  const rung = new Set(readJsonList(db.readMeta(rungKey), `mobile_meta.${rungKey}`).filter(isText))
  const now = nowIso()
  const due = open.filter(
    (task) =>
      task.status === 'BARU' &&
      task.location_id === locationId &&
      guardTaskView(task, now).phase === 'AKTIF' &&
      !rung.has(task.id),
  )
  if (due.length === 0) return null
  const isDue = new Set(due.map(({ id }) => id))
  const kept = open.map(({ id }) => id).filter((id) => rung.has(id) || isDue.has(id))
  db.writeMeta(rungKey, JSON.stringify(kept))
  const first = listGuardTasks(store, { locationId }).find(({ id }) => isDue.has(id))
  return first
    ? { taskId: first.id, text: kosGateTextFilled('taskAlarm', { tugas: first.title }) }
    : null
}
