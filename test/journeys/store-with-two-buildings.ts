import { loadHash } from '../../src/values/hash'
import { newLease } from '../leases'
import { memoryDatabases } from '../memory-databases'
import { addRoom, addRoomType } from '../rooms'
import { addLocation, storeFile, testStore } from '../store'

/** In each of them somebody lives on the first floor. */
async function storeWithTwoBuildings() {
  await loadHash()
  const files = new Map([['/dravio.db', await storeFile]])
  const store = await testStore({ databases: memoryDatabases(files) })
  addRoomType(store)
  const rooms = [
    addRoom(store, { code: 'A1' }),
    addRoom(store, { code: 'B1', location_id: addLocation(store, { name: 'Cimahi' }) }),
  ]
  for (const unitId of rooms) store.core.leases.create(newLease(unitId, { startOn: '2026-01-01' }))
  store.db.close()
  return files.get('/dravio.db')!
}

/** In base64. */
export const database = Buffer.from(await storeWithTwoBuildings()).toString('base64')
