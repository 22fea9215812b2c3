/*
 * Sets up a tenant in steps that build on each other: the setting, a room, its lease, the occupant
 * and the vehicles, and returns their ids.
 */
import { findRow, insertRow } from '../src/db/rows'
import { insertLeaseOccupant } from '../src/kos/leases/lease-occupants'
import { gatePostLocationId } from '../src/kos/settings/gate-config'
import { changeSetting } from '../src/store/settings'
import { addLease, addRoom } from './rooms'
import type { TestApp } from './store'

/** Somebody who lives in a room of their own, with so many motorbikes; the gate book is on. */
export function addGateTenant(app: TestApp, code: string, { name = 'Sari', vehicles = 0 } = {}) {
  const { db } = app
  changeSetting(db, 'kos', { gate: { enabled: true } })
  const unitId = addRoom(app, { code })
  const leaseId = addLease(app, unitId, {}, { name })
  // The occupant has to be the customer whom the lease already names, so the id is read back from
  // the lease row.
  const { customer_id: customerId } = findRow(db, 'kos_leases', leaseId)!
  const occupantId = insertLeaseOccupant(db, {
    leaseId,
    customerId: customerId as string,
    role: 'PENANGGUNG',
    fromOn: '2027-01-01',
  })
  const vehicleIds = Array.from({ length: vehicles }, (_, index) => {
    // Ids follow from code and index, as in vehicle-A1-0, so each tenant in a database needs a
    // code of their own.
    const id = `vehicle-${code}-${index}`
    const at = '2027-01-01T00:00:00.000Z'
    insertRow(db, 'kos_lease_vehicles', {
      id,
      lease_id: leaseId,
      plate: `D ${index} ${code}`,
      created_at: at,
      updated_at: at,
    })
    return id
  })
  return { occupantId, unitId, leaseId, vehicleIds, locationId: gatePostLocationId(db) }
}
