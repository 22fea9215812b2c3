import type { LocalDb } from '../../db/local-db'
import { findRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import type { Day } from '../../values/days'

type Vehicle = Row<'kos_lease_vehicles'>

export const isParkedOn = ({ to_on, deleted_at }: Vehicle, day: Day) =>
  !deleted_at && (!to_on || to_on >= day)

/**
 * The vehicle that carries a sticker. A renewed lease has a row of its own for it, and nobody
 * prints a new sticker for the same motorbike.
 */
export function vehicleOfSticker(db: LocalDb, vehicleId: string | null, today: Day) {
  const vehicle = findRow(db, 'kos_lease_vehicles', vehicleId)
  return vehicle && !isParkedOn(vehicle, today)
    ? (goesOnAs(db, vehicle, today) ?? vehicle)
    : vehicle
}

const goesOnAs = (db: LocalDb, { lease_id, plate, kind }: Vehicle, today: Day) =>
  db.selectOne<Vehicle>(
    `WITH RECURSIVE renewals(id) AS (
       VALUES (?) UNION
       SELECT next.id FROM renewals JOIN kos_leases next ON next.prev_lease_id = renewals.id
         AND next.deleted_at IS NULL AND next.status IN ('AKTIF', 'AKAN_KELUAR', 'SELESAI'))
     SELECT v.* FROM renewals JOIN kos_lease_vehicles v ON v.lease_id = renewals.id
     WHERE v.deleted_at IS NULL AND v.plate = ? AND v.kind = ?
       AND (v.to_on IS NULL OR v.to_on >= ?)
     ORDER BY v.from_on, v.id LIMIT 1`,
    [lease_id, plate, kind, today],
  )
