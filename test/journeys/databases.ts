/*
 * Importing this module builds every database that journeys can start from and keeps its bytes by
 * name. Each one begins with the same empty-handed store file, is filled by its own function, and
 * is finished before the next begins.
 */
import { loadHash } from '../../src/values/hash'
import { damagePage } from '../damaged-page'
import { memoryDatabases } from '../memory-databases'
import { storeFile, type TestStore, testStore } from '../store'
import { guardPostPhone } from './guard-post-phone'
import { sampleHouseWithStaff } from './sample-house-with-staff'
import { storeToPublish } from './store-to-publish'
import { houseWithBills } from './store-with-bills'
import { houseWithGuard } from './store-with-guard'
import { houseWithParcels } from './store-with-parcels'
import { storeWithSale } from './store-with-sale'
import { storeWithSales } from './store-with-sales'
import { houseOfTwoBuildings } from './store-with-two-buildings'
import { houseWithVehicles } from './store-with-vehicles'

/** Most can still be read, but nobody can sign in. */
const damagedHouse = ({ db }: TestStore) => damagePage(db, 'audit_logs')

/**
 * The keys are also the type of the names that can be asked for, so a new entry extends both.
 */
const stores = {
  damagedHouse,
  guardPostPhone,
  houseOfTwoBuildings,
  houseWithBills,
  houseWithGuard,
  houseWithParcels,
  houseWithVehicles,
  sampleHouseWithStaff,
  storeToPublish,
  storeWithSale,
  storeWithSales,
}

export type DatabaseName = keyof typeof stores

/**
 * The filling is not awaited, so it must be done when it returns: the database is closed right
 * after it, and then its bytes are taken from the map.
 */
async function databaseWith(fill: (store: TestStore) => void) {
  const files = new Map([['/dravio.db', await storeFile]])
  const store = await testStore({ databases: memoryDatabases(files) })
  fill(store)
  store.db.close()
  return files.get('/dravio.db')!
}

await loadHash()

/** By the name under which journeys ask for them. */
export const databases = new Map<string, Uint8Array>()
for (const [name, fill] of Object.entries(stores)) databases.set(name, await databaseWith(fill))
