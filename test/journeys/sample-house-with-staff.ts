import { seedSampleKos } from '../../src/kos/home/sample-kos'
import { setStaffRights } from '../../src/kos/staff-jobs/staff-jobs'
import { addStaff, type TestApp } from '../store'

/** The sample house as a real one, with a guard and a caretaker who have the owner's PIN. */
export function sampleHouseWithStaff(store: TestApp) {
  const { app, db } = store
  db.transaction(() => seedSampleKos(app.store()))
  const pin = db.selectOne<{ pin_hash: string }>('SELECT pin_hash FROM users')!
  const agus = addStaff(store, 'PETUGAS', { name: 'Agus', username: 'agus', ...pin })
  setStaffRights(app.store(), agus, { job: 'SATPAM' })
  addStaff(store, 'PETUGAS', { name: 'Budi', username: 'budi', ...pin })
}
