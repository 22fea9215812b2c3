import { seedSampleKos } from '../../src/kos/home/sample-kos'
import { setStaffRights } from '../../src/kos/staff-jobs/staff-jobs'
import { loadHash } from '../../src/values/hash'
import { memoryDatabases } from '../memory-databases'
import { addStaff, storeFile, testStore } from '../store'

/** The sample house as a real one, with a guard and a caretaker who have the owner's PIN. */
async function sampleHouse() {
  await loadHash()
  const files = new Map([['/dravio.db', await storeFile]])
  const store = await testStore({ databases: memoryDatabases(files) })
  const { app, db } = store
  db.transaction(() => seedSampleKos(app.store()))
  const pin = db.selectOne<{ pin_hash: string }>('SELECT pin_hash FROM users')!
  const agus = addStaff(store, 'PETUGAS', { name: 'Agus', username: 'agus', ...pin })
  setStaffRights(app.store(), agus, { job: 'SATPAM' })
  addStaff(store, 'PETUGAS', { name: 'Budi', username: 'budi', ...pin })
  db.close()
  return files.get('/dravio.db')!
}

/** In base64. */
export const database = Buffer.from(await sampleHouse()).toString('base64')
