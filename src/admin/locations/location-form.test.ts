/*
 * Tests the location form from typed text to stored row and back, through the same calls the app
 * uses. The helpers start from what the form itself returns and change single fields, so a test
 * names only what matters to it. Besides the round trip, the tests cover refused input, unique
 * codes, who may be in charge, and who may allow separate prices. Row versions and the activity
 * log show whether a save really changed something.
 */
import { expect, test } from 'vitest'
import {
  activityLog,
  addLocation,
  addStaff,
  signInAs,
  type TestApp,
  testStore,
} from '../../../test/store'
import type { Row } from '../../db/schema/tables'
import { readPushState } from '../../directory/push/push-state'
import { currentLocationId } from '../../store/locations'
import { usualWeek } from '../../values/opening-hours'
import { parseLatLngText, type TypedLocation } from './location-form'

/**
 * A new location gets a name and a code, since the blank form has neither and would be refused.
 * `changes` comes last and wins over both the form's values and these two.
 */
const typed = ({ core }: TestApp, changes: Partial<TypedLocation>, id?: string) => ({
  ...core.locations.form(id).location,
  ...(id === undefined && { name: 'Cimahi', code: 'CMH' }),
  ...changes,
})

const save = (store: TestApp, changes: Partial<TypedLocation> = {}, id?: string) =>
  store.core.locations.save(typed(store, changes, id), id)

/**
 * Reads the row directly, so that stored units and nulls can be checked without the form's
 * conversion.
 */
const row = ({ db }: TestApp, id: string) =>
  db.selectOne<Row<'locations'>>('SELECT * FROM locations WHERE id = ?', [id]) as Row<'locations'>

test('the hours of a house are set without its branch form', async () => {
  const store = await testStore()
  const id = currentLocationId(store.db)!
  const week = { ...usualWeek, sun: { open: '10:00', close: '15:00', closed: false } }
  store.core.locations.saveHours(id, week)
  // The same week again must change nothing: the version stays at 2 and the log keeps a single
  // entry.
  store.core.locations.saveHours(id, week)
  expect(row(store, id)).toMatchObject({ version: 2, opening_hours_json: JSON.stringify(week) })
  expect(readPushState(store.db).due).toBe(true)
  expect(activityLog(store, { entityId: id })).toHaveLength(1)
  // A week without its days is refused, not taken as a week without hours.
  expect(() => store.core.locations.saveHours(id, {})).toThrow('Jam buka tidak valid')
  signInAs(store, addStaff(store, 'MANAGER'))
  expect(() => store.core.locations.saveHours(id, usualWeek)).toThrow('tidak memiliki akses')
})

test('a location is stored clean and comes back into the form as it was typed', async () => {
  const store = await testStore()
  // Typed untidily on purpose: outer spaces, a lower-case code, decimal commas and an email of
  // spaces only.
  const entered = {
    name: ' Cimahi ',
    code: 'cmh',
    address: ' Jl. Melati 5 ',
    point: '-6,914744 107,60981',
    pickupRadius: '2,5',
    managerUserId: store.ownerId,
    email: '   ',
    receiptFooter: 'Terima kasih',
    openingHours: usualWeek,
    priceOverride: true,
  }
  const id = save(store, entered)
  // Coordinates are stored in millionths of a degree and the radius in metres, so "-6,914744"
  // becomes -6914744 and "2,5" km becomes 2500. The blank email becomes null.
  expect(row(store, id)).toMatchObject({
    name: 'Cimahi',
    code: 'CMH',
    type: 'STORE',
    is_default: 0,
    active: 1,
    address: 'Jl. Melati 5',
    phone: null,
    latitude_e6: -6914744,
    longitude_e6: 107609810,
    pickup_enabled: 1,
    pickup_radius_m: 2500,
    manager_user_id: store.ownerId,
    email: null,
    price_override: 1,
  })
  const { location, title } = store.core.locations.form(id)
  expect(title).toBe('Ubah Cimahi')
  // The form gives back the cleaned values: the point with six decimals and decimal points, so
  // 107,60981 returns as 107.609810, and the radius as "2.5".
  expect(location).toEqual({
    ...typed(store, entered),
    name: 'Cimahi',
    code: 'CMH',
    address: 'Jl. Melati 5',
    point: '-6.914744, 107.609810',
    pickupRadius: '2.5',
    email: '',
  })

  // Another device writes the same hours in another way.
  const hours = JSON.stringify(usualWeek, null, 1)
  // The indent makes the text differ while the hours stay equal. Saving the untouched form must
  // then keep this text and version 1, or two devices would keep rewriting each other's hours.
  store.db.execute('UPDATE locations SET opening_hours_json = ? WHERE id = ?', [hours, id])
  save(store, {}, id)
  expect(row(store, id)).toMatchObject({ version: 1, opening_hours_json: hours })
  // Emptied fields must clear their columns to null instead of leaving the old values.
  save(store, { point: '', pickupRadius: '', openingHours: null, type: 'WAREHOUSE' }, id)
  expect(row(store, id)).toMatchObject({
    version: 2,
    type: 'WAREHOUSE',
    latitude_e6: null,
    longitude_e6: null,
    pickup_radius_m: null,
    opening_hours_json: null,
  })
  // The save that changed nothing left no entry, so one UPDATE stands for the two later saves.
  const audited = activityLog(store, { entityId: id }).map(({ action }) => action)
  expect(audited).toEqual(['CREATE', 'UPDATE'])
})

// Each case spoils one field of a form that is otherwise valid. Lengths are one past the limit,
// such as 101 for a name of at most 100, and " C " shows that outer spaces don't count. The point
// "91, 107" has the right shape but lies beyond latitude 90, and a radius of "0" is a number
// outside the range, not an empty field.
test.each<[string, Partial<TypedLocation>]>([
  ['Nama lokasi minimal 2 karakter', { name: ' C ' }],
  ['Nama maksimal 100 karakter', { name: 'C'.repeat(101) }],
  ['Jenis lokasi tidak dikenal', { type: 'KIOSK' }],
  ['Kode cabang 2–4 huruf/angka', { code: 'C' }],
  ['Kode cabang 2–4 huruf/angka', { code: 'CIMAH' }],
  ['Maksimal 300 karakter', { address: 'a'.repeat(301) }],
  ['Maksimal 40 karakter', { phone: '1'.repeat(41) }],
  ['Titik lokasi: garis lintang, garis bujur (mis. -6.914744, 107.609810)', { point: '91, 107' }],
  ['Jarak jemput dalam km, mis. 10', { pickupRadius: 'jauh' }],
  ['Jarak jemput 0,1–500 km', { pickupRadius: '0' }],
  ['Email tidak valid', { email: 'kos@melati' }],
  ['Maksimal 300 karakter', { receiptHeader: 'a'.repeat(301) }],
  ['Jam buka tidak valid', { openingHours: { mon: { open: '8', close: '21:00', closed: false } } }],
])('a location is refused with "%s"', async (message, changes) => {
  const store = await testStore()
  expect(() => save(store, changes)).toThrow(message)
  // The one location left is the main one that the test store starts with, so nothing was inserted
  // before the refusal.
  expect(store.core.locations.list().locations).toHaveLength(1)
})

// A comma may be a decimal sign or the separator. "-6,107" holds only one, which must separate,
// giving -6 and 107. A single number, a longitude above 180 and plain words give undefined.
test.each([
  ['-6.914744, 107.609810', { latitude: -6.914744, longitude: 107.60981 }],
  ['-6,914744;107,609810', { latitude: -6.914744, longitude: 107.60981 }],
  ['-6,107', { latitude: -6, longitude: 107 }],
  ['-6.9147', undefined],
  ['-6.9, 181', undefined],
  ['Jl. Melati', undefined],
])('the point %s reads as %o', (text, point) => expect(parseLatLngText(text)).toEqual(point))

test('a code belongs to one location, and the main location stays a store', async () => {
  const store = await testStore()
  const main = currentLocationId(store.db) as string
  const id = save(store)
  // Typed as "cmh" but compared as "CMH", so the case can't get round the rule.
  expect(() => save(store, { code: 'cmh' }, main)).toThrow(
    expect.objectContaining({
      code: 'CODE_TAKEN',
      message: 'Kode CMH sudah dipakai lokasi "Cimahi"',
    }),
  )
  expect(() => save(store, { code: 'UTM', type: 'WAREHOUSE' }, main)).toThrow(
    'Jenis cabang utama tidak bisa diubah',
  )
  // A deleted location frees its code for others, and its own form can't be opened any more.
  store.db.execute("UPDATE locations SET deleted_at = '2026' WHERE id = ?", [id])
  save(store, { code: 'cmh' }, main)
  expect(() => store.core.locations.form(id)).toThrow('Lokasi tidak ditemukan')
})

test('in charge is an active person who works there', async () => {
  const store = await testStore()
  const elsewhere = addLocation(store)
  const id = save(store)
  // Limits a person to these locations; staff without such a list count as working everywhere.
  const at = (...ids: string[]) => ({ location_ids_json: JSON.stringify(ids) })
  const here = addStaff(store, 'MANAGER', { name: 'Budi', ...at(id, elsewhere) })
  const other = addStaff(store, 'CASHIER', at(elsewhere))
  const gone = addStaff(store, 'CASHIER', { active: false })
  const choices = (location?: string) =>
    store.core.locations.form(location).managers.map(({ label }) => label)
  // Nobody can be assigned yet to a location that doesn't exist, so a new one offers only people
  // without a location list.
  expect(choices()).toEqual(['Sari Dewi · Pemilik'])
  expect(choices(id)).toEqual(['Budi · Manajer outlet', 'Sari Dewi · Pemilik'])
  expect(() => save(store, { managerUserId: other }, id)).toThrow(
    'Penanggung jawab harus punya akses ke outlet ini',
  )
  expect(() => save(store, { managerUserId: gone }, id)).toThrow(
    'Penanggung jawab harus pengguna yang aktif',
  )
  // Refused for the same reason: Budi's list can't contain the id of a location still to be
  // created.
  expect(() => save(store, { code: 'NEW', managerUserId: here })).toThrow('harus punya akses')

  save(store, { managerUserId: here }, id)
  store.db.execute('UPDATE users SET active = 0 WHERE id = ?', [here])
  // Budi is no longer active but still stored as in charge, so he is added at the end, by name
  // without a role.
  expect(choices(id)).toEqual(['Sari Dewi · Pemilik', 'Budi'])
})

test('only the owner lets a location set its own prices', async () => {
  const store = await testStore()
  const id = save(store, { priceOverride: true })
  signInAs(store, addStaff(store, 'ADMIN'))
  // Leaving the field out means "don't touch it", so an admin can rename the location while
  // `price_override` stays 1. Sending false is a change and is refused.
  const { priceOverride: _, ...withoutPrices } = typed(store, { name: 'Cimahi Utara' }, id)
  store.core.locations.save(withoutPrices, id)
  expect(row(store, id)).toMatchObject({ name: 'Cimahi Utara', price_override: 1 })
  expect(() => save(store, { priceOverride: false }, id)).toThrow(
    'Hanya Pemilik yang bisa mengizinkan harga khusus outlet',
  )
  signInAs(store, addStaff(store, 'CASHIER'))
  expect(() => store.core.locations.save(withoutPrices, id)).toThrow('Anda tidak memiliki akses')
})
