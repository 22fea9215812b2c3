import { refreshInvoicesOf } from '../../billing/invoices/refresh-invoices'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow } from '../../db/rows'
import type { Day } from '../../values/days'
import { refreshUnitStatus } from '../rooms/room-status'
import type { KosLease } from '../tenancies/lease-records'
import { OPEN, RUNNING } from '../tenancies/lease-statuses'
import { restoreWrittenLines } from './dropped-bills'
import './kos-billing-app'

/**
 * Ends the leases that another one has replaced, from the day after their last, and returns how many.
 * One whose renewal was taken back is settled instead.
 * Their bills are brought up to date once more before that: nothing changes them afterwards.
 */
export function closeRenewedLeases(
  db: LocalDb,
  today: Day,
  onError: (error: unknown) => void,
): number {
  leaveRenewalsToo(db, today)
  forgetOldNotices(db, today)
  const leases = db.select<KosLease>(
    `SELECT * FROM kos_leases l
     WHERE deleted_at IS NULL AND status IN ${RUNNING} AND end_on < ?
       AND EXISTS (SELECT 1 FROM kos_leases next WHERE next.prev_lease_id = l.id
         AND next.deleted_at IS NULL AND next.status IN ${RUNNING}
         AND coalesce(next.move_out_on, '9999') >= next.start_on)
     ORDER BY end_on, id`,
    [today],
  )
  if (leases.length === 0) return 0
  return db.transaction(
    () => leases.filter((lease) => closeLease(db, lease, today, onError)).length,
  )
}

/**
 * One phone renewed a lease of which another one noted that the tenant leaves, or settled it: where both happen
 * on one phone, nobody stays. The home asks for the rest.
 */
function leaveRenewalsToo(db: LocalDb, today: Day) {
  const renewals = db.select<KosLease & { leavesOn: Day }>(
    `SELECT next.*, l.move_out_on AS leavesOn
     FROM kos_leases l JOIN kos_leases next ON next.prev_lease_id = l.id
     WHERE l.move_out_on <= l.end_on AND l.deleted_at IS NULL
       AND (l.status = 'AKAN_KELUAR' AND ${STILL_LEAVES} OR EXISTS (SELECT 1 FROM kos_moveouts
         WHERE lease_id = l.id AND status = 'SELESAI' AND deleted_at IS NULL))
       AND next.status = 'AKTIF' AND next.move_out_on IS NULL AND next.deleted_at IS NULL`,
  )
  if (renewals.length === 0) return
  db.transaction(() => {
    for (const { leavesOn: move_out_on, ...lease } of renewals) {
      changeRow(db, 'kos_leases', lease, { status: 'AKAN_KELUAR', move_out_on })
      refreshUnitStatus(db, lease.unit_id, today)
    }
  })
}

/** The lease itself changes for other reasons, too, as when it is signed. NULL: the log is still on its way. */
const NOTICE_AT = `(SELECT max(at) FROM audit_logs WHERE entity = 'kos_leases'
  AND entity_id = l.id AND action = 'KOS_MOVE_OUT_SET'
  AND iif(json_valid(after_json), after_json ->> 'moveOutOn', NULL) = l.move_out_on)`

/** Also where somebody else has signed for the room since. */
const STILL_LEAVES = `(${NOTICE_AT} >= next.created_at OR EXISTS (
  SELECT 1 FROM kos_leases other WHERE other.unit_id = l.unit_id AND other.customer_id <> l.customer_id
    AND other.deleted_at IS NULL AND other.status IN ${OPEN} AND other.start_on > l.move_out_on))`

/**
 * Who renewed on one phone after the notice on another one has changed their mind: where both happen on one
 * phone, the notice is taken back first. The bills until the renewal come back with the next planning.
 */
function forgetOldNotices(db: LocalDb, today: Day) {
  const leases = db.select<KosLease>(
    `SELECT l.* FROM kos_leases l JOIN kos_leases next ON next.prev_lease_id = l.id
     WHERE l.status = 'AKAN_KELUAR' AND l.deleted_at IS NULL AND NOT ${STILL_LEAVES}
       AND next.status = 'AKTIF' AND next.move_out_on IS NULL AND next.deleted_at IS NULL`,
  )
  if (leases.length === 0) return
  db.transaction(() => {
    for (const lease of leases) {
      changeRow(db, 'kos_leases', lease, { status: 'AKTIF', move_out_on: null })
      restoreWrittenLines(db, lease.schedule_id)
      refreshUnitStatus(db, lease.unit_id, today)
    }
  })
}

/** One whose bills can't be planned stays open until they can. */
function closeLease(db: LocalDb, lease: KosLease, today: Day, onError: (error: unknown) => void) {
  try {
    db.transaction(() => {
      endSchedule(db, lease.schedule_id, today)
      changeRow(db, 'kos_leases', lease, { status: 'SELESAI' })
      refreshUnitStatus(db, lease.unit_id, today)
    })
    return true
  } catch (error) {
    onError(error)
    return false
  }
}

function endSchedule(db: LocalDb, id: string | null, today: Day) {
  const schedule = findRow(db, 'bill_schedules', id)
  if (!schedule) return
  refreshInvoicesOf(db, [schedule], today, (error) => {
    throw error
  })
  changeRow(db, 'bill_schedules', schedule, { status: 'ENDED' })
}
