import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import { addDays, type Day } from '../../values/days'
import { ENDS_SOON_DAYS } from './ends-soon'
import type { KosLease } from './lease-records'
import { OPEN, RUNNING } from './lease-statuses'

export interface EndingLease extends KosLease {
  unitCode: string
  tenantName: string
  tenantPhone: string | null
  /** The day on which the tenant leaves, or else the last of the lease. */
  endsOn: Day
}

/** Running leases that end within so many days and that nobody has renewed, the soonest first. */
export const listLeasesEnding = (
  db: LocalDb,
  days = ENDS_SOON_DAYS,
  today: Day = businessToday(db),
) => runningUntil(db, today, addDays(today, days))

/**
 * The same of tenants who could stay: they have not given notice, and nobody else has their room before
 * another month would be over.
 */
export const listLeasesToRenew = (db: LocalDb, days: number, today: Day) =>
  runningUntil(db, today, addDays(today, days), CAN_STAY)

/** The month begins on the day after the last one and ends within the next calendar month, however short that is. */
export const CAN_STAY = `l.move_out_on IS NULL AND NOT EXISTS (
  SELECT 1 FROM kos_leases other WHERE other.unit_id = l.unit_id AND other.id <> l.id
    AND other.deleted_at IS NULL AND other.status IN ${OPEN}
    AND other.start_on < min(date(l.end_on, '+1 day', '+1 month'),
      date(l.end_on, '+1 day', 'start of month', '+2 months', '-1 day'))
    AND coalesce(other.move_out_on, other.end_on, '9999') > l.end_on)`

/** Those that end soon, and those that nobody has renewed or settled since: no bill follows for them. */
export function endingAndEndedLeases(db: LocalDb, today: Day) {
  const leases = runningUntil(db, '', addDays(today, ENDS_SOON_DAYS))
  const isEnded = ({ endsOn }: EndingLease) => endsOn < today
  return { ended: leases.filter(isEnded), ending: leases.filter((lease) => !isEnded(lease)) }
}

const runningUntil = (db: LocalDb, from: Day, to: Day, condition = 'true'): EndingLease[] =>
  db.select<EndingLease>(
    `SELECT l.*, u.code AS unitCode, c.name AS tenantName, c.phone AS tenantPhone,
       coalesce(l.move_out_on, l.end_on) AS endsOn
     FROM kos_leases l JOIN kos_units u ON u.id = l.unit_id JOIN customers c ON c.id = l.customer_id
     WHERE l.deleted_at IS NULL AND l.status IN ${RUNNING}
       AND coalesce(l.move_out_on, l.end_on) BETWEEN ? AND ?
       AND NOT EXISTS (SELECT 1 FROM kos_leases n WHERE n.prev_lease_id = l.id
         AND n.deleted_at IS NULL AND n.status <> 'BATAL')
       AND ${condition}
     ORDER BY endsOn, u.code, l.id`,
    [from, to],
  )
