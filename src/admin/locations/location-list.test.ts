/*
 * Follows one list as locations are added, the clock is set and the phone is moved to Cimahi, then
 * reads it as a cashier. The added locations differ in kind, state, code and manager, so that each
 * part of the details line appears or is missing somewhere.
 */
import { expect, test } from 'vitest'
import { addLocation, addStaff, signInAs, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { updateSyncSettings } from '../../store/sync-settings'

test('the list tells what each location is, which lacks a code, and where the phone may move', async () => {
  const store = await testStore()
  const list = () => store.core.locations.list()
  // With a single location nothing lacks a code and there is nowhere to move.
  expect(list()).toMatchObject({ here: 'Toko Utama', withoutCode: [], moveChoices: [] })

  const manager_user_id = addStaff(store, 'MANAGER', { name: 'Budi' })
  const cimahi = addLocation(store, {
    name: 'Cimahi',
    code: 'CMH',
    manager_user_id,
    address: 'Jl. Melati 5',
    pickup_enabled: false,
    public_listed: true,
    temp_closed_until: '2026-03-05',
  })
  // The manager id matches no user, which shows as "PJ: -".
  addLocation(store, {
    name: 'Lembang',
    active: false,
    manager_user_id: 'gone',
    public_listed: true,
    temp_closed_until: '2026-03-06',
  })
  addLocation(store, { name: 'Gudang Timur', code: 'GDT', type: 'WAREHOUSE' })
  // The day has already changed in the business's zone, so Cimahi's closure until the 5th is over
  // while Lembang's until the 6th still counts.
  setAppClock(() => new Date('2026-03-05T18:00:00.000Z')) // the 6th here
  updateSyncSettings(store.db, { enabled: true, locationId: cimahi, branchChosen: true })
  // The main location comes first, then active ones by name, and inactive ones last.
  expect(list().locations.map(({ title, details }) => [title, details])).toEqual([
    [
      'Toko Utama',
      'Cabang utama · Terima jemput dari web · Belum tampil · belum ada kategori, wilayah & titik lokasi',
    ],
    [
      'Cimahi (CMH)',
      'HP ini · Tidak menerima jemput · Tampil di peta Dravio · PJ: Budi · Jl. Melati 5',
    ],
    ['Gudang Timur (GDT)', 'Gudang'],
    ['Lembang', 'Nonaktif · Terima jemput dari web · Tampil di peta · tutup sementara · PJ: -'],
  ])
  // Lembang has no code either but is inactive, so it isn't reported. The warehouse is no place to
  // move to.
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
