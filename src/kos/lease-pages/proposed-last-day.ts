import type { LocalDb } from '../../db/local-db'
import { type Day, dayBefore, isDay } from '../../values/days'
import { undecidedRequests } from '../link-requests/undecided-requests'
import type { KosLease } from '../tenancies/lease-records'

/**
 * What a notice proposes: of a renewal that is still to come nothing is left, and whoever has not moved
 * in yet will hardly do so before they leave.
 */
export function proposedLastDay(db: LocalDb, lease: KosLease, today: Day): Day {
  const { start_on, end_on, move_out_on, prev_lease_id } = lease
  if (move_out_on) return move_out_on
  if (start_on && start_on > today) return prev_lease_id ? dayBefore(start_on) : start_on
  return announcedDay(db, lease) ?? end_on ?? lastDayUntil(db, lease, today)
}

/** What the tenant last wrote on their own page, and nobody has answered. Who has paid for later has stayed. */
function announcedDay(db: LocalDb, { id, schedule_id, start_on, end_on }: KosLease) {
  const requests = undecidedRequests(db, 'KELUAR')
  const day = requests.findLast(({ leaseId }) => leaseId === id)?.payload.date
  if (!isDay(day) || day < (start_on ?? '') || day > (end_on ?? '9999')) return undefined
  const isPaidForLater = db.selectOne(
    `SELECT 1 FROM bill_invoices WHERE schedule_id = ? AND period_from > ? AND paid_idr > 0
       AND deleted_at IS NULL`,
    [schedule_id, day],
  )
  return isPaidForLater ? undefined : day
}

/** Whoever leaves as a month begins has paid up to the day before, and owes no other month. */
function lastDayUntil(db: LocalDb, { schedule_id, start_on }: KosLease, today: Day) {
  const begins = db.selectOne(
    `SELECT 1 FROM bill_invoices WHERE schedule_id = ? AND period_from = ? AND period_from > ?
       AND paid_idr = 0 AND status <> 'VOID' AND deleted_at IS NULL`,
    [schedule_id, today, start_on],
  )
  return begins ? dayBefore(today) : today
}
