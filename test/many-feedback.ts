import { appClock, isoUtc } from '../src/db/clock'
import type { LocalDb } from '../src/db/local-db'

/** Every tenant answers once in three months, each on another day. */
export const fillWithFeedback = (db: LocalDb, months: number) =>
  db.execute(
    `WITH RECURSIVE turns(turn) AS (SELECT 0 UNION ALL SELECT turn + 1 FROM turns WHERE turn < ? / 3 - 1),
       answers AS (
         SELECT l.id AS lease_id, l.unit_id, turn,
           strftime('%Y-%m-%dT%H:%M:%fZ', ?, '-' || (turn * 90 + row_number() OVER () % 90) || ' days') AS at
         FROM turns JOIN kos_leases l ON l.status = 'AKTIF')
     INSERT INTO kos_feedback (id, kind, lease_id, unit_id, answers_json, at, created_at, updated_at)
     SELECT 'feedback-' || turn || '-' || lease_id, 'SURVEI', lease_id, unit_id,
       '{"comfort": 4, "stay": "MUNGKIN", "note": "Air kadang kecil kalau pagi"}', at, at, at
     FROM answers`,
    [months, isoUtc(appClock())],
  )
