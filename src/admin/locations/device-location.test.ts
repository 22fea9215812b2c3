/*
 * Tests how a phone gets its location: the first choice, later moves, and the open shifts that
 * block them. Every test starts from a new store with a main location, a second one called Cimahi,
 * and sync on under the device code H2. The helpers add an open shift at the main location and
 * read the logged moves, so a refusal can be checked by its message and by the missing log entry.
 */
import { beforeEach, expect, test } from 'vitest'
import {
  activityLog,
  addLocation,
  addStaff,
  signInAs,
  type TestApp,
  testStore,
} from '../../../test/store'
import { newRow } from '../../db/ids'
import { insertRow } from '../../db/rows'
import { currentLocationId } from '../../store/locations'
import { updateSyncSettings } from '../../store/sync-settings'

let store: TestApp & { ownerId: string }
let main: string
let other: string

beforeEach(async () => {
  store = await testStore()
  main = currentLocationId(store.db) as string
  other = addLocation(store, { name: 'Cimahi', code: 'CMH' })
  updateSyncSettings(store.db, { enabled: true, deviceCode: 'H2', branchChosen: true })
})

/**
 * Only the number varies, because it is what tells whether a shift belongs to this phone.
 */
const openShift = (number: string) =>
  insertRow(store.db, 'shifts', {
    ...newRow(),
    user_id: store.ownerId,
    location_id: main,
    number,
    opened_at: '2026-10-19',
  })

const moves = () =>
  activityLog(store, { entityId: 'sync.locationId' }).map(({ user_id, before, after }) => ({
    by: user_id,
    from: before.locationId,
    to: after.locationId,
  }))

const shiftBar = 'Tutup semua shift yang masih terbuka sebelum memindahkan lokasi perangkat.'

// Columns are the shift number, this phone's code, and whether the move is refused. Without a
// device code no shift can be told apart, so even one from H7 blocks.
test.each([
  ['CMH-H2-20261019-0001', 'H2', true],
  ['CMH-H7-20261019-0001', 'H2', false],
  ['H2-H7-20261019-0001', 'H2', false], // a branch whose code looks like this phone's
  ['SFT-20261019-0002', 'H2', true], // opened here, before sync was on
  ['SFT-20261019-0003', 'H2', false], // on a phone that had more shifts that day
  ['CMH-20261019-0001', 'H2', true],
  ['GRT-20261019-0001', 'H2', false],
  ['CMH-H7-20261019-0001', null, true],
])('the open shift %s holds the phone %s back: %s', (number, deviceCode, holds) => {
  updateSyncSettings(store.db, { deviceCode })
  // Shift 0002 is within the count of 2 under "SFT:2026-10-19", so it is this phone's; 0003 is
  // beyond it. The GRT counter belongs to "EXP", which the shift lookup doesn't ask for, so it
  // must not match.
  store.db.execute(
    "INSERT INTO counters VALUES ('SFT:2026-10-19', 2), ('SFT|CMH:2026-10-19', 1), ('EXP|GRT:2026-10-19', 1)",
  )
  openShift(number)
  if (holds) expect(() => store.core.locations.moveDevice(other)).toThrow(shiftBar)
  else store.core.locations.moveDevice(other)
  expect(currentLocationId(store.db)).toBe(holds ? main : other)
  expect(moves()).toEqual(holds ? [] : [{ by: store.ownerId, from: main, to: other }])
  // The session ends after a refused move too.
  expect(store.app.session).toBeUndefined()
})

test('the first choice is made once and without a sign-in, also while a shift is open', () => {
  const { app, core } = store
  updateSyncSettings(store.db, { branchChosen: false })
  openShift('SFT-H2-20261019-0001')
  app.setUser(undefined)
  // A warehouse is added to show that the picker leaves it out.
  addLocation(store, { name: 'Gudang', type: 'WAREHOUSE' })
  expect(core.app.firstScreen()).toBe('branch')
  expect(core.locations.picker()).toMatchObject({
    businessName: 'Kos Melati',
    stores: [{ title: 'Toko Utama' }, { title: 'Cimahi (CMH)' }],
  })
  expect(() => core.locations.choose(other)).toThrow(shiftBar)
  core.locations.choose(main)
  // Choosing the location the phone already has passes despite the open shift, since nothing
  // moves. The entry has no user because nobody is signed in.
  expect(moves()).toEqual([{ by: null, from: main, to: main }])
  expect(core.app.firstScreen()).toBe('sign-in')
  expect(() => core.locations.choose(other)).toThrow('Cabang HP ini sudah dipilih')
})

test('only who manages locations moves the phone, and only to one in use', () => {
  const { core, db, ownerId } = store
  const closed = addLocation(store, { name: 'Lembang', active: false })
  expect(() => core.locations.moveDevice(closed)).toThrow('Lokasi "Lembang" tidak aktif')
  db.execute("UPDATE locations SET deleted_at = '2026' WHERE id = ?", [closed])
  // The refused move above signed the user out, so the next attempt needs a new sign-in.
  signInAs(store, ownerId)
  expect(() => core.locations.moveDevice(closed)).toThrow('Lokasi tidak ditemukan')
  signInAs(store, addStaff(store, 'CASHIER'))
  expect(() => core.locations.moveDevice(other)).toThrow('Anda tidak memiliki akses')
  expect(moves()).toEqual([])
})
