/*
 * Runs the closing, archiving and restoring of a location against a test store, calling the core
 * and then reading the row and the activity log back. Each test starts from a new store with one
 * extra location, 'Cimahi', kept in two shared variables that the helpers close over. The first
 * test walks through the whole cycle in order; the others cover PIN counting, changes during a PIN
 * check, permissions, and what blocks or delays a closing.
 */
import { beforeEach, expect, test } from 'vitest'
import {
  activityLog,
  addLocation,
  addStaff,
  ownerPin,
  signInAs,
  type TestApp,
  testStore,
} from '../../../test/store'
import { newRow } from '../../db/ids'
import { insertRow } from '../../db/rows'
import { writeSetting } from '../../store/settings'

let store: TestApp & { ownerId: string }
let location: string

beforeEach(async () => {
  store = await testStore()
  location = addLocation(store, { name: 'Cimahi', code: 'CMH' })
})

/**
 * Both columns come back from SQLite as 0 or 1, so the expectations compare numbers, not booleans.
 */
const state = () =>
  store.db.selectOne(
    'SELECT active, archived_at IS NOT NULL AS archived FROM locations WHERE id = ?',
    [location],
  )

/**
 * Reduced to action and note, so that comparing the whole list also proves that no extra entry was
 * written.
 */
const audited = () =>
  activityLog(store, { entityId: location }).map(({ action, note }) => ({ action, note }))

/**
 * Synchronous: a refusal is thrown at once and has to be wrapped in a function for toThrow, while
 * archive and restore reject a promise.
 */
const setActive = (active: boolean, force?: boolean) =>
  store.core.locations.setActive(location, active, force)

test('a location is closed, archived with the PIN of the owner, and comes back inactive', async () => {
  const { core } = store
  const archive = (name: string, pin = ownerPin) => core.locations.archive(location, name, pin)
  await expect(archive('Cimahi')).rejects.toThrow('Nonaktifkan outlet dulu sebelum diarsipkan')
  setActive(false)
  // The second call finds the location already inactive and returns early, so the log below holds
  // a single DEACTIVATE.
  setActive(false)
  await expect(archive('')).rejects.toThrow('Ketik nama outlet')
  await expect(archive('Cimahi 2')).rejects.toThrow('Nama outlet yang diketik tidak sama')
  await expect(archive('Cimahi', '')).rejects.toThrow('Isi PIN Pemilik')
  await expect(archive('Cimahi', '9999')).rejects.toThrow('PIN Pemilik salah')
  expect(state()).toEqual({ active: 0, archived: 0 })
  // Case and outer spaces don't matter: ' cimahi ' and 'Cimahi' are both compared as 'cimahi'.
  await archive(' cimahi ')
  // Archiving again still needs a name and the PIN, but adds no second ARCHIVE entry.
  await archive('Cimahi')
  expect(state()).toEqual({ active: 0, archived: 1 })
  expect(core.locations.list()).toMatchObject({
    locations: [{ title: 'Toko Utama' }],
    archived: [{ title: 'Cimahi (CMH)' }],
  })
  expect(() => setActive(true)).toThrow('Outlet "Cimahi" diarsipkan. Pulihkan dari arsip dulu.')
  await core.locations.restore(location, ownerPin)
  await core.locations.restore(location, ownerPin)
  expect(state()).toEqual({ active: 0, archived: 0 })
  setActive(true)
  expect(audited()).toEqual(
    ['DEACTIVATE', 'ARCHIVE', 'RESTORE', 'ACTIVATE'].map((action) => ({ action, note: null })),
  )
})

test('wrong PINs of the owner count together with those of the sign-in', async () => {
  const { core, ownerId } = store
  // Three failures here and two at the sign-in make five, after which even the right PIN is
  // refused.
  for (let i = 0; i < 3; i++) {
    await expect(core.locations.restore(location, '9999')).rejects.toThrow('PIN Pemilik salah')
  }
  for (let i = 0; i < 2; i++) {
    await expect(core.signIn.signIn(ownerId, '9999')).rejects.toThrow('Username atau PIN salah')
  }
  await expect(core.locations.restore(location, ownerPin)).rejects.toThrow(
    'Terlalu banyak percobaan',
  )
})

test('what changes while the PIN is being checked counts', async () => {
  setActive(false)
  // Not awaited, so the location is reopened while the PIN is still being checked. The row is read
  // after that check and is found active again.
  const archiving = store.core.locations.archive(location, 'Cimahi', ownerPin)
  setActive(true)
  await expect(archiving).rejects.toThrow('Nonaktifkan outlet dulu sebelum diarsipkan')
  setActive(false)
  const withOldPin = store.core.locations.archive(location, 'Cimahi', ownerPin)
  // The hash changes after the check has begun, so a PIN that was right at the start is rejected.
  store.db.execute("UPDATE users SET pin_hash = '-'")
  await expect(withOldPin).rejects.toThrow('PIN Pemilik salah')
  expect(state()).toEqual({ active: 0, archived: 0 })
})

test('only the owner archives, only who manages locations closes', async () => {
  const { core } = store
  // An ADMIN may close the location, but can't archive it even with the owner's correct PIN.
  signInAs(store, addStaff(store, 'ADMIN'))
  setActive(false)
  await expect(core.locations.archive(location, 'Cimahi', ownerPin)).rejects.toThrow(
    'Hanya Pemilik yang bisa mengarsipkan outlet',
  )
  signInAs(store, addStaff(store, 'CASHIER'))
  expect(() => setActive(true)).toThrow('Anda tidak memiliki akses')
})

test('a location in use stays open', () => {
  const { db, core, ownerId } = store
  const main = core.locations.list().locations[0]?.id as string
  const close = (id: string) => () => core.locations.setActive(id, false)
  expect(close(main)).toThrow('Lokasi kerja perangkat ini tidak bisa dinonaktifkan')
  // Moving the device lets the main location get past the device check and reach the one for the
  // default; the new location is now refused in its place.
  writeSetting(db, 'device.location', { locationId: location })
  expect(close(main)).toThrow('Lokasi default tidak bisa dinonaktifkan')
  expect(close(location)).toThrow('Lokasi kerja perangkat ini tidak bisa dinonaktifkan')
  writeSetting(db, 'device.location', {})

  insertRow(db, 'shifts', {
    ...newRow(),
    user_id: ownerId,
    location_id: location,
    number: 'CMH-1',
    opened_at: '2026-10-19',
  })
  expect(close(location)).toThrow('Masih ada shift terbuka di lokasi ini')
  // With this note the shift no longer blocks, so the next refusal comes from the transfers, which
  // are checked after the shifts.
  db.execute("UPDATE shifts SET note = 'Laci harian otomatis'") // closed by nobody here

  db.execute('CREATE TABLE stock_transfers (status, from_location_id, to_location_id)')
  // The draft going out and the sent one coming in count, the DONE one doesn't: hence 2 in the
  // message.
  db.execute(
    "INSERT INTO stock_transfers VALUES ('DRAFT', ?, '-'), ('SENT', '-', ?), ('DONE', ?, '-')",
    [location, location, location],
  )
  expect(close(location)).toThrow('Masih ada 2 transfer stok (draf/dikirim) untuk lokasi ini.')
  expect(audited()).toEqual([])
})

test('goods left at a location ask once more before it closes', () => {
  // Levels of 1000 and -500 count as goods and 0 does not, which gives the 2 in the message.
  for (const [variant_id, on_hand_milli] of Object.entries({ a: 1000, b: -500, c: 0 })) {
    insertRow(store.db, 'stock_levels', {
      variant_id,
      location_id: location,
      on_hand_milli,
      updated_at: '2026-10-19',
    })
  }
  expect(() => setActive(false)).toThrow(
    expect.objectContaining({
      code: 'CONFIRM_REQUIRED',
      message:
        'Lokasi "Cimahi" masih memiliki stok 2 barang. Transfer stok dulu, atau konfirmasi untuk tetap menonaktifkan.',
    }),
  )
  expect(state()).toMatchObject({ active: 1 })
  setActive(false, true)
  expect(state()).toMatchObject({ active: 0 })
  expect(audited()).toEqual([{ action: 'DEACTIVATE', note: 'Dinonaktifkan dengan stok tersisa' }])
})
