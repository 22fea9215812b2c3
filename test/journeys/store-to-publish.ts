import { resolveCurrentLocationId } from '../../src/store/locations'
import { loadHash } from '../../src/values/hash'
import { memoryDatabases } from '../memory-databases'
import { addService } from '../sales'
import { addStaff, storeFile, testStore } from '../store'

/** It offers two services, and a guard has sent from where it stands. */
async function storeToPublish() {
  await loadHash()
  const files = new Map([['/dravio.db', await storeFile]])
  const store = await testStore({ databases: memoryDatabases(files) })
  addService(store, 'Cuci motor', 15_000)
  addService(store, 'Galon', 20_000)
  store.db.execute('UPDATE items SET archived = 0')
  const guard = addStaff(store, 'CASHIER', { name: 'Budi' })
  store.db.execute(
    `UPDATE locations SET pending_point_lat_e6 = -6914744, pending_point_lng_e6 = 107709810,
       pending_point_accuracy_m = 12, pending_point_by = ?, pending_point_at = ? WHERE id = ?`,
    [guard, '2026-03-05T01:07:00.000Z', resolveCurrentLocationId(store.db)],
  )
  store.db.close()
  return files.get('/dravio.db')!
}

/** In base64. */
export const database = Buffer.from(await storeToPublish()).toString('base64')
