import { expect, test } from 'vitest'
import { addLocation, addStaff, signInAs, testStore } from '../../../test/store'
import { updateSyncSettings } from '../../store/sync-settings'

test('the list tells what each location is, which lacks a code, and where the phone may move', async () => {
  const store = await testStore()
  const list = () => store.core.locations.list()
  expect(list()).toMatchObject({ here: 'Toko Utama', withoutCode: [], moveChoices: [] })

  const manager_user_id = addStaff(store, 'MANAGER', { name: 'Budi' })
  const cimahi = addLocation(store, {
    name: 'Cimahi',
    code: 'CMH',
    manager_user_id,
    address: 'Jl. Melati 5',
    pickup_enabled: false,
  })
  addLocation(store, { name: 'Lembang', active: false, manager_user_id: 'gone' })
  addLocation(store, { name: 'Gudang Timur', code: 'GDT', type: 'WAREHOUSE' })
  updateSyncSettings(store.db, { enabled: true, locationId: cimahi, branchChosen: true })
  expect(list().locations.map(({ title, details }) => [title, details])).toEqual([
    ['Toko Utama', 'Cabang utama · Terima jemput dari web'],
    ['Cimahi (CMH)', 'HP ini · Tidak menerima jemput · PJ: Budi · Jl. Melati 5'],
    ['Gudang Timur (GDT)', 'Gudang'],
    ['Lembang', 'Nonaktif · Terima jemput dari web · PJ: -'],
  ])
  expect(list()).toMatchObject({
    here: 'Cimahi (CMH)',
    withoutCode: ['Toko Utama'],
    moveChoices: [
      { title: 'Toko Utama', isHere: false },
      { title: 'Cimahi (CMH)', isHere: true },
    ],
  })

  signInAs(store, addStaff(store, 'CASHIER'))
  expect(list()).toMatchObject({ canManage: false, moveChoices: [] })
})
