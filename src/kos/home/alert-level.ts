/*
 * Tells from the local rows whether something urgent is open: an active emergency counts on every
 * phone, open guard tasks only on one set up as a gate post.
 */
import type { LocalDb } from '../../db/local-db'
import { activeAnnouncements, isEmergency } from '../announcements/announcement-records'
import { gatePostLocationId, readGateDevice } from '../settings/gate-config'

/** While something must not wait, phones ask each other for news more often. */
export function kosHomeAlertLevel(db: LocalDb): 'alert' | 'quiet' {
  // The first true ends the check, so tasks are looked up only on a gate post without an
  // emergency.
  const isUrgent =
    activeAnnouncements(db).some(isEmergency) ||
    (readGateDevice(db).post && hasOpenGuardTasksAtPost(db))
  return isUrgent ? 'alert' : 'quiet'
}

/**
 * The plus before location_id keeps SQLite from choosing an index by that column.
 */
const hasOpenGuardTasksAtPost = (db: LocalDb) =>
  db.selectOne(
    `SELECT 1 FROM kos_guard_tasks
     WHERE status IN ('BARU', 'DIKERJAKAN') AND +location_id = ? AND deleted_at IS NULL LIMIT 1`,
    [gatePostLocationId(db)],
  ) !== undefined
