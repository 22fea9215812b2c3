/*
 * Turns the scan of a vehicle's sticker into one gate event at the location of the post. The right
 * to do gate work is checked first, then the vehicle is sought among the vehicles of the listed
 * tenants, and the driver among the tenants on its lease. Nothing is written until all of this has
 * succeeded.
 */
import { nowIso } from '../../db/clock'
import type { StoreService } from '../../store/store-service'
import { notFound } from '../../values/app-error'
import { isAfterGate } from '../gate/gate-closing'
import { type Direction, insertGateEvent } from '../gate/gate-events'
import { requireGateWork } from '../gate/gate-rights'
import { listGateTenants } from '../gate/gate-tenants'
import { gatePostLocationId } from '../settings/gate-config'

export interface StickerPassage {
  vehicleId: string
  cardId: string
  direction: Direction
  /** null: the guard doesn't know who drives. */
  driverId: string | null
}

/** A vehicle whose sticker was scanned passes the gate. Gives the text that says so. */
export function recordStickerScan(
  store: StoreService,
  { vehicleId, cardId, direction, driverId }: StickerPassage,
) {
  const { db } = store
  const locationId = gatePostLocationId(db)
  requireGateWork(store, locationId)
  const tenants = listGateTenants(store, locationId)
  const holder = tenants.find(({ vehicles }) =>
    vehicles.some((vehicle) => vehicle.vehicleId === vehicleId),
  )
  const vehicle = holder?.vehicles.find((one) => one.vehicleId === vehicleId)
  if (!holder || !vehicle) throw notFound('Kendaraan')
  // The driver may be somebody other than `holder`, but has to be on the lease of the vehicle.
  const driver = tenants.find(
    ({ occupantId, leaseId }) => occupantId === driverId && leaseId === vehicle.leaseId,
  )
  // null passes and gives an event of the vehicle alone; an id that fits nobody on the lease is
  // refused.
  if (driverId !== null && !driver) throw notFound('Penghuni')
  // Read once, so that the stored time and the one judged by `isAfterGate` can't differ.
  const happened_at = nowIso()
  db.transaction(() =>
    insertGateEvent(store, {
      location_id: locationId,
      direction,
      subject: driver ? 'PENGHUNI' : 'KENDARAAN',
      occupant_id: driver?.occupantId ?? null,
      customer_id: driver?.customerId ?? null,
      lease_id: vehicle.leaseId,
      unit_id: holder.unitId,
      vehicle_id: vehicleId,
      plate: vehicle.plate,
      via: 'STIKER',
      happened_at,
      card_id: cardId,
      after_gate: Number(
        driver !== undefined && isAfterGate(db, { locationId, direction, at: happened_at }),
      ),
    }),
  )
  return `${vehicle.plate} ${direction === 'KELUAR' ? 'keluar' : 'masuk'} tercatat`
}
