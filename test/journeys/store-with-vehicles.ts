import { updateRow } from '../../src/db/rows'
import { loadHash } from '../../src/values/hash'
import { addGateTenant } from '../gate'
import { memoryDatabases } from '../memory-databases'
import { storeFile, testStore } from '../store'

const people = [
  ['101', 'Rina Amelia', 'MOTOR', 'D 4821 KQ'],
  ['102', 'Budi Santoso', 'MOBIL', 'D 1190 ABC'],
  ['201', 'Maya Anggraini', 'SEPEDA', '-'],
] as const

/** A house with a gate book, whose tenants have a vehicle each. */
async function storeWithVehicles() {
  await loadHash()
  const files = new Map([['/dravio.db', await storeFile]])
  const store = await testStore({ databases: memoryDatabases(files) })
  for (const [code, name, kind, plate] of people) {
    const { vehicleIds } = addGateTenant(store, code, { name, vehicles: 1 })
    updateRow(store.db, 'kos_lease_vehicles', { kind, plate }, 'id = ?', [vehicleIds[0]!])
  }
  store.db.close()
  return files.get('/dravio.db')!
}

/** In base64. */
export const database = Buffer.from(await storeWithVehicles()).toString('base64')
