import type { LocalDb } from '../../db/local-db'
import { AppError } from '../../values/app-error'
import { type Day, shortDateText } from '../../values/days'
import { unitStatusLabel } from '../rooms/room-status'
import type { KosUnit } from '../rooms/rooms'
import type { KosLease } from './lease-records'

type OpenLease = Pick<
  KosLease,
  'id' | 'status' | 'start_on' | 'end_on' | 'move_out_on' | 'booked_until'
>

export const openLeasesOfUnit = (db: LocalDb, unitId: string) =>
  db.select<OpenLease>(
    `SELECT id, status, start_on, end_on, move_out_on, booked_until FROM kos_leases
     WHERE unit_id = ? AND deleted_at IS NULL AND status IN ('DIPESAN', 'AKTIF', 'AKAN_KELUAR')
     ORDER BY start_on, id`,
    [unitId],
  )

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
  if (status === 'PERBAIKAN' || status === 'NONAKTIF') {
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
