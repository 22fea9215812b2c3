import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import { AppError } from '../../values/app-error'
import { addDays, type Day, shortDateText } from '../../values/days'
import { loadKosUnit } from '../rooms/room-records'
import { unitStatusLabel } from '../rooms/room-status'
import { isClosed } from '../rooms/room-uses'
import type { KosUnit } from '../rooms/rooms'
import type { KosLease } from '../tenancies/lease-records'
import { OPEN } from '../tenancies/lease-statuses'
import { leasesOfTenancy } from '../tenancies/same-tenancy'
import { leaseEndDate } from './lease-period'

type OpenLease = Pick<
  KosLease,
  'id' | 'status' | 'start_on' | 'end_on' | 'move_out_on' | 'booked_until'
>

export const openLeasesOfUnit = (db: LocalDb, unitId: string) =>
  db.select<OpenLease>(
    `SELECT id, status, start_on, end_on, move_out_on, booked_until FROM kos_leases
     WHERE unit_id = ? AND deleted_at IS NULL AND status IN ${OPEN}
     ORDER BY start_on, id`,
    [unitId],
  )

interface OtherTenant {
  name: string
  startOn: Day
  /** Has booked the room, or signed for a day to come. */
  isComing?: boolean
}

/** "Kamar A1 sudah dipesan Budi mulai 3 Feb 2026" */
export const roomTakenText = (
  { code }: Pick<KosUnit, 'code'>,
  { name, startOn, isComing }: OtherTenant,
) =>
  `Kamar ${code} sudah ${isComing ? 'dipesan' : 'ditempati'} ${name} mulai ${shortDateText(startOn)}`

/** Who has the room on one of the days by which a tenant would stay longer, or has had it. */
export function otherTenantUntil(
  db: LocalDb,
  lease: KosLease,
  lastDay: Day | null,
): OtherTenant | undefined {
  const leaves = lease.move_out_on ?? lease.end_on
  if (!leaves || (lastDay && lastDay <= leaves)) return undefined
  const today = businessToday(db)
  const own = leasesOfTenancy(db, lease.id).map(({ id }) => id)
  const other = db.selectOne<Omit<OtherTenant, 'isComing'> & { status: string }>(
    `SELECT coalesce(c.name, 'orang lain') AS name, l.start_on AS startOn, l.status
     FROM kos_leases l LEFT JOIN customers c ON c.id = l.customer_id
     WHERE l.unit_id = ? AND l.id NOT IN (SELECT value FROM json_each(?))
       AND l.deleted_at IS NULL AND l.start_on <= ?
       AND coalesce(l.move_out_on, l.end_on, '9999') > ?
       AND (l.status IN ${OPEN}
         OR l.status = 'SELESAI' AND coalesce(l.move_out_on, '9999') > l.start_on)
     ORDER BY l.start_on, l.id`,
    [lease.unit_id, JSON.stringify(own), lastDay ?? '9999', leaves],
  )
  return other && { ...other, isComing: other.status === 'DIPESAN' || other.startOn > today }
}

/** Who has the room before a tenant could have renewed for a month. */
export const tenantInTheWay = (db: LocalDb, lease: KosLease) =>
  lease.end_on ? otherTenantUntil(db, lease, leaseEndDate(addDays(lease.end_on, 1), 1)) : undefined

/** Refuses a tenant longer days on which the room is somebody else's. */
export function checkStaysLonger(db: LocalDb, lease: KosLease, lastDay: Day | null) {
  const other = otherTenantUntil(db, lease, lastDay)
  if (!other) return
  const taken = roomTakenText(loadKosUnit(db, lease.unit_id), other)
  throw new AppError('ROOM_TAKEN', taken).at('day')
}

interface WantedStay {
  from: Day
  /** null: nobody knows when it ends. */
  to: Day | null
  /** The booking that becomes the lease. */
  exceptLeaseId?: string | null
}

/** Refuses a room that is out of use, booked or lived in at that time. */
export function checkUnitFree(
  db: LocalDb,
  { id, code, status }: KosUnit,
  { from, to, exceptLeaseId = null }: WantedStay,
) {
  if (isClosed(status)) {
    const label = unitStatusLabel(status).toLowerCase()
    throw new AppError('INVALID', `Kamar ${code} sedang ${label}`)
  }
  const lastDay = ({ move_out_on, end_on }: OpenLease) => move_out_on ?? end_on
  const taken = openLeasesOfUnit(db, id).find((lease) => {
    const end = lastDay(lease)
    const isAfter = to !== null && lease.start_on !== null && lease.start_on > to
    const isBefore = end !== null && end < from
    return lease.id !== exceptLeaseId && !isAfter && !isBefore
  })
  if (!taken) return
  if (taken.status === 'DIPESAN') {
    throw new AppError('ROOM_TAKEN', `Kamar ${code} sudah dipesan orang lain`)
  }
  const end = lastDay(taken)
  const until = end ? ` sampai ${shortDateText(end)}` : ''
  throw new AppError('ROOM_TAKEN', `Kamar ${code} masih terisi${until}`)
}

/**
 * From which day on somebody new can have the room, as whoever lives there has given notice, or why nobody can
 * have it on any day.
 */
export function unitFreeOn(db: LocalDb, unit: KosUnit): { day?: Day; refusal?: string } {
  const [last] = openLeasesOfUnit(db, unit.id)
    .flatMap(({ move_out_on, end_on }) => {
      const leaves = move_out_on ?? end_on
      return leaves ? { leaves, isTold: move_out_on !== null } : []
    })
    .sort((a, b) => (a.leaves < b.leaves ? 1 : -1))
  const day = last && addDays(last.leaves, 1)
  try {
    checkUnitFree(db, unit, { from: day ?? businessToday(db), to: null })
    return last?.isTold ? { day } : {}
  } catch (error) {
    if (!(error instanceof AppError)) throw error
    return { refusal: error.message }
  }
}
