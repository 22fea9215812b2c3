/*
 * Runs the room-type core against a fresh test store per case: save, form and list are called as
 * the screens call them, and the raw row is then read with SQL. The round trip runs from typed
 * values through the stored columns and back into the form. Several cases write columns directly,
 * past the core, to get rows that the form could not have made. The main rule is that a save
 * changes only what the user changed: hidden columns, unreadable values and the version stay as
 * they were.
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
import { newRow } from '../../db/ids'
import { insertRow, updateRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import type { UnitTypeInput } from './room-type-form'

/**
 * The least that a save accepts: a name and a price for one month. The refusal cases below spread
 * one wrong field over it.
 */
const plain: UnitTypeInput = { name: 'Standar', prices: { 1: 900_000 } }

const stored = ({ db }: TestApp, id: string) =>
  db.selectOne<Row<'kos_unit_types'>>('SELECT * FROM kos_unit_types WHERE id = ?', [id])!

// Saving tidies what was typed. Zero prices are left out, the unknown facility 'kolam' is dropped,
// the extra lines join the facilities, and a bed count of 0 becomes 1. The area is kept in tenths
// of a square metre: 3 × 3,5 = 10,5, so 105.
test('a type comes back as it was typed', async () => {
  const store = await testStore()
  const { roomTypes } = store.core
  const typed = {
    ...roomTypes.form().values,
    name: ' Deluxe ',
    prices: { 1: 1_500_000, 3: 0, 6: 0, 12: 15_000_000 },
    length: '3',
    width: '3,5',
    bedCount: 0,
    facilities: ['wifi', 'tv', 'kolam'],
    other: ' Kipas ekstra \n\nRak sepatu',
    electricity: { mode: 'SUBMETER', price_per_kwh_idr: 1500, fixed_idr: 0 },
  }
  const id = roomTypes.save(typed)

  expect(stored(store, id)).toMatchObject({
    name: 'Deluxe',
    location_id: null,
    prices_json: '{"1":1500000,"12":15000000}',
    size_label: '3 × 3,5 m',
    size_m2_x10: 105,
    bed_count: 1,
    facilities_json: '["tv","wifi","Kipas ekstra","Rak sepatu"]',
    water_json: null,
    inspection_template_json: expect.stringContaining('Pintu & kunci'),
    sort: 1,
    active: 1,
  })
  // The form reads the stored row back: the omitted periods return as 0, the size label splits
  // into length and width again, and facilities without a known code return to the free text, one
  // per line.
  expect(roomTypes.form(id).values).toEqual({
    ...typed,
    name: 'Deluxe',
    bedCount: 1,
    facilities: ['tv', 'wifi'],
    other: 'Kipas ekstra\nRak sepatu',
  })
})

test('a change keeps what the form does not show', async () => {
  const store = await testStore()
  const { db, core } = store
  const id = core.roomTypes.save(plain)
  const hidden = {
    location_id: addLocation(store),
    rules_json: '{"pets":"YES"}',
    inspection_template_json: '["AC"]',
    photo_ids_json: '["x"]',
  }
  // Written past the core, so the version stays 1 and no activity is logged. The order of the keys
  // in hidden must match the order of the placeholders. Without a WHERE it reaches the single type
  // of this store.
  db.execute(
    `UPDATE kos_unit_types SET location_id = ?, rules_json = ?, inspection_template_json = ?,
      photo_ids_json = ?`,
    Object.values(hidden),
  )
  // A length without a width makes no size, so the label stays null. Only the new name counts as a
  // change.
  core.roomTypes.save({ ...plain, name: 'Baru', length: '3' }, id)
  expect(stored(store, id)).toMatchObject({ ...hidden, name: 'Baru', size_label: null, version: 2 })
  // Leaving the length out gives the same row as before, so the version stays 2 and the log below
  // gets no third entry.
  core.roomTypes.save({ ...plain, name: 'Baru' }, id)
  expect(stored(store, id).version).toBe(2)
  expect(activityLog({ db }, { entity: 'kos_unit_types' })).toMatchObject([
    { action: 'CREATE', after: { name: 'Standar', monthly: 900_000 } },
    { action: 'UPDATE', after: { name: 'Baru', monthly: 900_000 } },
  ])
})

// In the third case the order of the keys matters: JavaScript puts integer keys in ascending
// order, so parsing and writing the prices again would turn "12","1" into "1","12" and the row
// would no longer be equal.
test.each([
  { size_label: '3 x 4 m', size_m2_x10: 120 },
  { size_label: null, size_m2_x10: 105 },
  { bed: 'FUTON', prices_json: '{"12":9000000,"1":900000}' }, // from a newer version
])('what the form can not read stays: %o', async (written) => {
  const store = await testStore()
  const { db, core } = store
  const id = core.roomTypes.save(plain)
  updateRow(db, 'kos_unit_types', written, 'id = ?', [id])
  const before = stored(store, id)
  const { values } = core.roomTypes.form(id)
  core.roomTypes.save(values, id)
  expect(stored(store, id)).toEqual(before)
  // A new name must not carry the unread columns along, but a typed size does replace them below:
  // 3 × 3 = 9 m², stored as 90.
  core.roomTypes.save({ ...values, name: 'Baru' }, id)
  expect(stored(store, id)).toMatchObject({ ...written, name: 'Baru' })
  core.roomTypes.save({ ...values, length: '3', width: '3' }, id)
  expect(stored(store, id)).toMatchObject({ size_label: '3 × 3 m', size_m2_x10: 90 })
})

test.each<[Partial<UnitTypeInput>, string]>([
  [{ name: ' ' }, 'Nama jenis kamar wajib diisi'],
  [{ name: 'x'.repeat(61) }, 'Nama jenis kamar maksimal 60 karakter'],
  [{ prices: { 12: 9_000_000 } }, 'Isi harga sewa per bulan'],
  [{ prices: { 1: 900_000, 2: 1 } }, 'Harga per periode tidak valid'],
  [{ prices: { 1: 900_000, 3: -1 } }, 'Harga per periode tidak valid'],
  [{ window: 'ATAP' }, 'Pilihan tidak dikenal: ATAP'],
])('%o is refused', async (wrong, message) => {
  const { core } = await testStore()
  // The spread replaces prices as a whole, so the case with only twelve months really has no
  // monthly price left.
  expect(() => core.roomTypes.save({ ...plain, ...wrong })).toThrow(message)
  expect(core.roomTypes.list().types).toEqual([])
})

// Room 102 is deleted and not counted, hence "1 kamar". The deleted type keeps its place in the
// order: it has sort 7, so the next type gets 8.
test('lists types with their rooms, also damaged ones', async () => {
  const store = await testStore()
  const { db, core } = store
  const type_id = core.roomTypes.save({ ...plain, ac: 'AC', facilities: ['wifi'] })
  insertRow(db, 'kos_units', { ...newRow(), type_id, code: '101' })
  insertRow(db, 'kos_units', { ...newRow(), type_id, code: '102', deleted_at: '2026-01-01' })
  insertRow(db, 'kos_unit_types', { ...newRow(), name: 'Lama', sort: 7, deleted_at: '2026-01-01' })
  const damaged = core.roomTypes.save({ ...plain, name: 'Rusak', active: false })
  // Broken JSON in one row must not take the whole list down; it reads as no price, no facilities
  // and no photos.
  db.execute(
    `UPDATE kos_unit_types SET prices_json = '{', facilities_json = '{}', photo_ids_json = '[',
      electricity_json = 'x' WHERE id = ?`,
    [damaged],
  )

  expect(core.roomTypes.list()).toEqual({
    canManage: true,
    types: [
      {
        id: type_id,
        name: 'Standar',
        summary: 'Rp900.000/bulan · 1 kamar',
        description: 'AC · Wifi',
      },
      {
        id: damaged,
        name: 'Rusak',
        summary: 'Rp0/bulan · 0 kamar · tidak dipakai',
        description: '',
      },
    ],
  })
  expect(stored(store, damaged).sort).toBe(8)
  expect(core.roomTypes.form(damaged)).toMatchObject({ photoIds: [], values: { facilities: [] } })

  // A cashier may still read the list, but the save is refused.
  signInAs(store, addStaff(store, 'CASHIER'))
  expect(core.roomTypes.list().canManage).toBe(false)
  expect(() => core.roomTypes.save(plain, type_id)).toThrow('tidak memiliki akses')
})
