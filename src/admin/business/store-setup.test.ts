/*
 * Tests how a phone gets its store, against a real database behind the app's core. Covered are a
 * successful set-up, the map message, refused input, a failure halfway and the first screen in
 * each state of joining, choosing a location and signing in. Most cases start from an empty phone;
 * the last two start from a finished store and alter its rows directly.
 */
import { expect, test } from 'vitest'
import { completeListing } from '../../../test/listing'
import { activityLog, emptyApp, newStore, testStore } from '../../../test/store'
import type { Row } from '../../db/schema/tables'
import type { DirectoryListing } from '../../directory/listing/directory-listing'

/**
 * The expected row counts below follow this order, so the two lists have to change together: 1
 * profile, 1 location, 8 roles, 1 user, 8 units, 3 categories, 2 cash accounts and 5 module flags.
 */
const counts = [
  'business_profile',
  'locations',
  'roles',
  'users',
  'units',
  'categories',
  'cash_accounts',
  'module_flags',
]

test('an empty phone becomes a store with its owner signed in', async () => {
  const { app, core, db } = await emptyApp()
  expect(core.app.firstScreen()).toBe('welcome')
  // Input as it may be pasted: spaces and a capital in the username, and invisible direction marks
  // and unusual hyphens in the phone number. The row read below must hold 'sari' and plain
  // hyphens.
  await core.signIn.createStore(
    { ...newStore, username: ' Sari ', ownerPhone: '\u202a0812‑3456‑7890\u202c ' },
    'SEDERHANA',
  )
  expect(core.app.firstScreen()).toBe('home')
  expect(app.session).toMatchObject({ name: 'Sari Dewi', systemRole: 'OWNER' })
  expect(counts.map((table) => db.select(`SELECT * FROM ${table}`).length)).toEqual([
    1, 1, 8, 1, 8, 3, 2, 5,
  ])
  expect(db.selectOne('SELECT username, phone FROM users')).toEqual({
    username: 'sari',
    phone: '0812-3456-7890',
  })
  const profile = db.selectOne<Row<'business_profile'>>('SELECT * FROM business_profile')!
  expect(profile).toMatchObject({
    business_type: 'KOS',
    allow_negative_stock: 1,
    receipt_footer: 'Terima kasih. Simpan kuitansi ini sebagai bukti bayar.',
  })
  // The acceptance of the terms points to the profile's id, which is why the profile is read
  // first.
  expect(activityLog({ db })).toMatchObject([
    { action: 'SETUP_INITIALIZE', entity_id: null },
    { action: 'ACCEPT_TERMS', entity_id: profile.id },
  ])
  // A second set-up must fail even with valid data.
  await expect(core.signIn.createStore(newStore, 'LENGKAP')).rejects.toThrow(
    'Aplikasi sudah dikonfigurasi',
  )
})

// Each row holds changes to a complete listing, the message they lead to and the location row.
// Losing the area and the coordinates keeps the city but not the public listing; the last case
// keeps no city either.
test.each<[Partial<DirectoryListing>, string, object]>([
  [
    {},
    'Usaha Anda tampil di peta Dravio setelah akun pemilik tersambung.',
    { public_listed: 1, city_name: 'Kota Bandung', address: 'Jl. Melati 5' },
  ],
  [
    { area: null, latitudeE6: null, longitudeE6: null },
    'Belum tampil di peta: belum ada wilayah & titik lokasi. Lengkapi di Pengaturan → Profil kos & kuitansi.',
    { public_listed: 0, city_name: 'Kota Bandung' },
  ],
  [
    { types: ['inap.hotel'] },
    'Belum tampil di peta: belum ada jenis usaha. Lengkapi di Pengaturan → Profil kos & kuitansi.',
    { public_listed: 0, city_name: null },
  ],
])('a new store with %j on the map says "%s"', async (changes, text, row) => {
  const { core, db } = await emptyApp()
  const listing = { ...completeListing, ...changes }
  // The space at the end must be gone from the stored address in the first case.
  const store = { ...newStore, address: 'Jl. Melati 5 ' }
  expect(await core.signIn.createStore(store, 'LENGKAP', listing)).toBe(`Toko dibuat. ${text}`)
  expect(db.selectOne('SELECT * FROM locations')).toMatchObject(row)
})

// ' 1234' is refused although the username is trimmed: a PIN is taken exactly as typed.
test.each([
  [{ name: ' ' }, 'Nama usaha wajib diisi'],
  [{ ownerName: '' }, 'Nama pemilik wajib diisi'],
  [{ username: 'sa ri' }, 'Username 3–32 karakter (huruf kecil, angka, . _ -)'],
  [{ pin: ' 1234' }, 'PIN harus 4–8 digit angka'],
  [{ ownerPhone: '12' }, 'No. HP tidak valid (contoh: 0812-3456-7890)'],
])('%j is refused and nothing is written', async (change, message) => {
  const { core, db } = await emptyApp()
  await expect(core.signIn.createStore({ ...newStore, ...change }, 'LENGKAP')).rejects.toThrow(
    message,
  )
  // An empty roles table stands for nothing having been written, as a successful set-up fills it.
  expect(db.select('SELECT * FROM roles')).toEqual([])
})

test('when a later step of the set-up fails, the form can be sent again', async () => {
  const { core, db } = await emptyApp()
  // The unknown mode fails after the input itself has passed. If a profile stayed behind, the
  // second attempt could be refused as already configured.
  await expect(core.signIn.createStore(newStore, 'X')).rejects.toThrow('Mode tidak dikenal')
  expect(db.select('SELECT * FROM business_profile')).toEqual([])
  await core.signIn.createStore(newStore, 'LENGKAP')
  expect(core.app.firstScreen()).toBe('home')
})

test('while a phone joins a store it stays on the welcome page', async () => {
  const { core, db } = await testStore()
  // The flag outweighs the store that is already there.
  db.execute("INSERT INTO sync_flags VALUES ('joining', '1')")
  expect(core.app.firstScreen()).toBe('welcome')
})

test('a phone of a store with several locations is asked for its own, once', async () => {
  const { core, db } = await testStore()
  // Sync alone doesn't raise the question while there is one location.
  db.execute("INSERT INTO settings VALUES ('sync', '{\"enabled\": true}', '')")
  expect(core.app.firstScreen()).toBe('home')
  db.execute(
    "INSERT INTO locations (id, name, created_at, updated_at) VALUES ('b', 'Cimahi', '', '')",
  )
  expect(core.app.firstScreen()).toBe('branch')
  // The stored choice ends the question although both locations remain; signing out then leads to
  // the sign-in page, not back to it.
  db.execute(
    'UPDATE settings SET value_json = \'{"enabled": true, "branchChosen": true}\' WHERE key = \'sync\'',
  )
  expect(core.app.firstScreen()).toBe('home')
  core.signIn.signOut()
  expect(core.app.firstScreen()).toBe('sign-in')
})
