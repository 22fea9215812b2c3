import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import type { Day } from '../../values/days'
import type { RoomBoardRow } from '../rooms/room-listing'

/** Rooms by their status. One with late bills counts as late as well. */
export function unitStatusCounts(rows: readonly Pick<RoomBoardRow, 'unit' | 'lateDays'>[]) {
  const counts: Record<string, number> = {
    TOTAL: 0,
    KOSONG: 0,
    TERISI: 0,
    DIPESAN: 0,
    AKAN_KOSONG: 0,
    PERBAIKAN: 0,
    TELAT: 0,
  }
  const add = (key: string) => {
    counts[key] = (counts[key] ?? 0) + 1
  }
  for (const { unit, lateDays } of rows) {
    if (unit.status === 'NONAKTIF') continue
    add('TOTAL')
    add(unit.status)
    if (lateDays > 0) add('TELAT')
  }
  return counts
}

export interface OverdueBooking {
  leaseId: string
  roomCode: string
  tenantName: string
  bookedUntil: Day
}

/** Bookings whose room was held until a day that has passed, the oldest first. */
export const listOverdueBookings = (db: LocalDb): OverdueBooking[] =>
  db.select<OverdueBooking>(
    `SELECT l.id AS leaseId, u.code AS roomCode, c.name AS tenantName, l.booked_until AS bookedUntil
     FROM kos_leases l JOIN kos_units u ON u.id = l.unit_id JOIN customers c ON c.id = l.customer_id
     WHERE l.deleted_at IS NULL AND l.status = 'DIPESAN' AND l.booked_until < ?
     ORDER BY l.booked_until, u.code, l.id`,
    [businessToday(db)],
  )
