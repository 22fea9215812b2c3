import { appClock, isoUtc } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { changeRow, deleteByIds } from '../../db/rows'
import { erasedGuardian } from '../../db/schema/erased'
import { erasedValues } from '../../db/schema/tables'
import { DAY } from '../../store/periodic-work'
import { runWhileApplying } from '../../store/sync-flag'
import { forgetVersionsOf } from '../../sync/known-versions'
import { groupBy } from '../../values/group-by'
import { type GuardianRequest, type GuardianRow, guardianStatusNow } from './guardian-status'

const daysAgo = (days: number) => isoUtc(new Date(appClock().getTime() - days * DAY))

/** Forgets, on all phones, who the guardians were that ended a month ago; gives their number. */
export function anonymiseOldGuardians(db: LocalDb) {
  const old = db.select<GuardianRow>(
    `SELECT * FROM kos_guardians
     WHERE deleted_at IS NULL AND status IN ('DICABUT', 'SELESAI', 'DITOLAK') AND name <> ?
       AND coalesce(revoked_at, updated_at) < ?`,
    [erasedGuardian, daysAgo(30)],
  )
  if (old.length === 0) return 0
  db.transaction(() => {
    for (const guardian of old)
      changeRow(db, 'kos_guardians', guardian, erasedValues('kos_guardians'))
    forgetVersionsOf(
      db,
      'kos_guardians',
      old.map(({ id }) => id),
    )
  })
  return old.length
}

const KEPT_DAYS = 90

/** What is older has been forgotten, or soon will be. */
export const keptSince = () => daysAgo(KEPT_DAYS)

/** What guardians asked and guards did about it; every phone forgets by itself. */
export function purgeOldGuardTasks(db: LocalDb) {
  const requests = oldRequests(db)
  const tasks = db
    .select<{ id: string }>(
      'SELECT id FROM kos_guard_tasks WHERE coalesce(done_at, due_at, created_at) < ?',
      [keptSince()],
    )
    .map(({ id }) => id)
  if (requests.length + tasks.length === 0) return { requests: 0, tasks: 0 }
  runWhileApplying(db, () => {
    deleteByIds(db, 'kos_guardian_requests', requests)
    deleteByIds(db, 'kos_guard_tasks', tasks)
  })
  return { requests: requests.length, tasks: tasks.length }
}

function oldRequests(db: LocalDb) {
  const old = db.select<GuardianRequest>('SELECT * FROM kos_guardian_requests WHERE at < ?', [
    keptSince(),
  ])
  const byGuardian = groupBy(old, ({ guardian_id }) => guardian_id)
  const guardians = new Map(
    db
      .select<GuardianRow>(
        'SELECT * FROM kos_guardians WHERE id IN (SELECT value FROM json_each(?))',
        [JSON.stringify([...byGuardian.keys()])],
      )
      .map((guardian) => [guardian.id, guardian]),
  )
  return [...byGuardian]
    .filter(([id, requests]) => !isNews(guardians.get(id ?? ''), requests))
    .flatMap(([, requests]) => requests.map(({ id }) => id))
}

/**
 * Whether the guardian's row doesn't say yet what was asked on the web pages. Without these requests
 * a guardian whom the tenant has stopped would see the tenant again.
 */
function isNews(guardian: GuardianRow | undefined, requests: readonly GuardianRequest[]) {
  if (guardian?.status !== 'AKTIF' && guardian?.status !== 'MENUNGGU') return false
  const { status, requestsOn } = guardianStatusNow(guardian, requests)
  return status !== guardian.status || Number(requestsOn) !== guardian.requests_on
}
