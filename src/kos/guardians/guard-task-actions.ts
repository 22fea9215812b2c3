/*
 * Carries out what a person at the guard post does: take a task, record its result, or pause a
 * guardian's requests. The right is checked first, then the change and its audit entry are written
 * in one transaction, so neither stands without the other. Which step a task allows is decided by
 * applyGuardTaskAction; here its error codes become messages for the user.
 */
import { appClock, isoUtc, nowIso } from '../../db/clock'
import { changeRow, requireRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import { HOUR } from '../../store/periodic-work'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { gateConfig } from '../settings/gate-config'
import { applyGuardTaskAction, type GuardTaskAction } from './guard-task-steps'
import { mayDoGuardTasks } from './guard-tasks'
import { loadGuardian } from './guardian-records'

/** "Saya kerjakan". Whoever comes later takes the task over. */
export function takeGuardTask(store: StoreService, id: string) {
  const by = store.session.userId
  runGuardTaskAction(store, id, { type: 'AMBIL', by }, 'KOS_GUARD_TASK_TAKE')
}

export function recordGuardTaskResult(store: StoreService, id: string, result: string) {
  const by = store.session.userId
  runGuardTaskAction(store, id, { type: 'HASIL', by, result }, 'KOS_GUARD_TASK_RESULT')
}

function runGuardTaskAction(
  store: StoreService,
  id: string,
  action: Exclude<GuardTaskAction, { type: 'TICK' | 'BATAL' }>,
  auditAction: string,
) {
  const { db } = store
  requireGuardTaskRight(store)
  db.transaction(() => {
    // Read inside the transaction, so the status that is checked is the one that gets changed.
    const task = requireRow(db, 'kos_guard_tasks', id, 'Tugas')
    // The second of two taps says nothing new.
    if (action.type === 'AMBIL' && task.status === 'DIKERJAKAN' && task.taken_by === action.by)
      return
    const { error, changes } = applyGuardTaskAction(task, action, nowIso())
    if (error) {
      const refusal =
        error === 'SUDAH_SELESAI' ? 'Tugas ini sudah selesai' : 'Pilih hasil yang sesuai'
      // Thrown before anything is written, so a refused action leaves neither a new version of the
      // task nor an audit entry.
      throw new AppError('INVALID', refusal)
    }
    changeRow(db, 'kos_guard_tasks', task, changes)
    // Taking a task changes no result, so the audit then shows the one that the task had, null for
    // a new task.
    const { status, result = task.result } = changes
    writeAudit(store, auditAction, 'kos_guard_tasks', id, { status, result })
  })
}

function requireGuardTaskRight(store: StoreService) {
  if (mayDoGuardTasks(store)) return
  throw new AppError('FORBIDDEN', 'Izin Pos jaga belum dinyalakan untuk Anda')
}

/** For a day the guardian's page takes no requests. */
export function pauseGuardianRequests(store: StoreService, guardianId: string, reason: string) {
  const { db } = store
  requireGuardTaskRight(store)
  // The reason is checked against the configured codes and goes to the audit only; the guardian's
  // row keeps just the end time.
  if (!gateConfig.guardianPauseReasons.some(({ code }) => code === reason)) {
    throw new AppError('INVALID', 'Pilih alasan')
  }
  // Counted from now, so a second pause replaces the end of the first rather than adding to it.
  const until = isoUtc(new Date(appClock().getTime() + gateConfig.limits.pauseHours * HOUR))
  db.transaction(() => {
    const { row } = loadGuardian(db, guardianId)
    changeRow(db, 'kos_guardians', row, { paused_until: until })
    writeAudit(store, 'KOS_GUARDIAN_PAUSE', 'kos_guardians', guardianId, { reason, until })
  })
}
