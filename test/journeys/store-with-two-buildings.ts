import { newLease } from '../leases'
import { addRoom, addRoomType } from '../rooms'
import { addLocation, type TestApp } from '../store'

/** In each of them somebody lives on the first floor. */
export function houseOfTwoBuildings(store: TestApp) {
  addRoomType(store)
  const rooms = [
    addRoom(store, { code: 'A1' }),
    addRoom(store, { code: 'B1', location_id: addLocation(store, { name: 'Cimahi' }) }),
  ]
  for (const unitId of rooms) store.core.leases.create(newLease(unitId, { startOn: '2026-01-01' }))
}
