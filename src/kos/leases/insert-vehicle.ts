import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow } from '../../db/rows'
import { AppError } from '../../values/app-error'
import type { Day } from '../../values/days'
import { cleanText } from '../../values/texts'
import type { VehicleInput } from './new-lease'

export interface ParkedVehicle {
  /** For one that two phones may add. */
  id?: string
  leaseId: string
  vehicle: VehicleInput
  from: Day
  /** The last day, where it is known already. */
  to?: Day | null
}

/** Gives the id and the plate as it is kept. */
export function insertVehicle(
  db: LocalDb,
  { id, leaseId, vehicle, from, to = null }: ParkedVehicle,
) {
  const plate = cleanText(vehicle.plate, 15)?.toUpperCase()
  if (!plate) throw new AppError('INVALID', 'Isi plat nomor kendaraan').at('plate')
  const row = { ...newRow(), ...(id && { id }) }
  insertRow(db, 'kos_lease_vehicles', {
    ...row,
    lease_id: leaseId,
    fee_code: vehicle.feeCode,
    kind: vehicle.kind,
    plate,
    note: cleanText(vehicle.note, 100),
    from_on: from,
    to_on: to,
  })
  return { id: row.id, plate }
}
