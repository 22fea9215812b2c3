import type { LocalDb } from '../../db/local-db'
import { findRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import type { Day } from '../../values/days'
import { sameRowOn } from '../tenancies/same-tenancy'

type Vehicle = Row<'kos_lease_vehicles'>

export const isParkedOn = ({ to_on, deleted_at }: Vehicle, day: Day) =>
  !deleted_at && (!to_on || to_on >= day)

/** The vehicle that carries a sticker. */
export const vehicleOfSticker = (db: LocalDb, vehicleId: string | null, today: Day) =>
  vehicleToday(db, findRow(db, 'kos_lease_vehicles', vehicleId), today)

/**
 * A renewed lease has a row of its own for the same motorbike, and nobody prints a new sticker for
 * that.
 */
export function vehicleToday(db: LocalDb, vehicle: Vehicle | undefined, today: Day) {
  if (!vehicle || isParkedOn(vehicle, today)) return vehicle
  const parkedAs = sameRowOn(db, 'kos_lease_vehicles', vehicle.id, today)
  return findRow(db, 'kos_lease_vehicles', parkedAs) ?? vehicle
}
