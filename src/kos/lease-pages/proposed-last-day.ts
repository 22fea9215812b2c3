import { forecastBills } from '../../billing/invoices/refresh-invoices'
import type { LocalDb } from '../../db/local-db'
import { findRow } from '../../db/rows'
import { addDays, type Day, dayBefore, isDay } from '../../values/days'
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
  const announced = announcedDay(db, lease, today)
  if (announced) return lastDayPaid(db, lease, announced, today)
  return end_on ?? lastDayPaid(db, lease, today, today)
}

const RENT = `(SELECT coalesce(sum(amount_idr), 0) FROM bill_invoice_lines line
  WHERE line.invoice_id = bill_invoices.id AND line.kind IN ('RENT', 'DISCOUNT')
    AND line.deleted_at IS NULL)`

/** What stands beside the rent of a bill was used before. */
const USE = `iif(${RENT} > 0, subtotal_idr - coalesce(late_fee_idr, 0) - ${RENT}, 0)`

/** So long ago somebody who is still there has changed their mind. */
const FORGOTTEN_DAYS = 31

/** What the tenant last wrote on their own page, and nobody has answered. Who has paid for later has stayed. */
function announcedDay(db: LocalDb, { id, schedule_id, start_on, end_on }: KosLease, today: Day) {
  const requests = undecidedRequests(db, 'KELUAR')
  const day = requests.findLast(({ leaseId }) => leaseId === id)?.payload.date
  if (!isDay(day) || day < (start_on ?? '') || day > (end_on ?? '9999')) return undefined
  if (day < addDays(today, -FORGOTTEN_DAYS)) return undefined
  const isPaidForLater = db.selectOne(
    `SELECT 1 FROM bill_invoices WHERE schedule_id = ? AND period_from >= ? AND deleted_at IS NULL
       AND paid_idr > ${USE}`,
    [schedule_id, day],
  )
  return isPaidForLater ? undefined : day
}

/** Whoever leaves as a month begins has paid up to the day before, and owes no other month. */
function lastDayPaid(db: LocalDb, { schedule_id, start_on }: KosLease, day: Day, today: Day): Day {
  if (day <= (start_on ?? '')) return day
  const bill = db.selectOne<{ isPaid: 0 | 1 }>(
    `SELECT paid_idr > 0 AND paid_idr >= ${RENT} AS isPaid FROM bill_invoices
     WHERE schedule_id = ? AND period_from = ? AND status <> 'VOID' AND deleted_at IS NULL`,
    [schedule_id, day],
  )
  const begins = bill ? !bill.isPaid : day > today && isToBegin(db, schedule_id, day)
  return begins ? dayBefore(day) : day
}

/** Weeks ahead there is no bill yet. */
function isToBegin(db: LocalDb, scheduleId: string | null, day: Day) {
  const schedule = findRow(db, 'bill_schedules', scheduleId)
  return (
    schedule !== undefined && forecastBills(db, [schedule], day).some(({ from }) => from === day)
  )
}
