/*
 * Inserts finished tasks with one recursive SQL statement, counting back from now in equal steps.
 */
import { appClock, isoUtc } from '../src/db/clock'
import type { LocalDb } from '../src/db/local-db'

/**
 * Spaces the tasks as well as counting them: 24 / 20 puts them 1.2 hours apart, so task 20 lies
 * exactly one day back.
 */
const A_DAY = 20

/** What guardians asked in the last days; all of it was done. */
export const fillWithGuardTasks = (db: LocalDb, days: number) =>
  db.execute(
    `WITH RECURSIVE tasks(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM tasks WHERE n < ?1),
       times AS (SELECT n, strftime('%Y-%m-%dT%H:%M:%fZ', ?2, (-n * 24.0 / ?3) || ' hours') AS at
         FROM tasks)
     INSERT INTO kos_guard_tasks (id, request_id, location_id, kind, status, result, due_at, done_at,
       created_at, updated_at)
     SELECT 'task-' || n, n, (SELECT location_id FROM kos_units LIMIT 1), 'HUBUNGI', 'SELESAI',
       'DISAMPAIKAN', at, at, at, at FROM times`,
    [days * A_DAY, isoUtc(appClock()), A_DAY],
  )
