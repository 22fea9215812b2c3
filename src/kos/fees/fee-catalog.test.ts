/*
 * Checks the fee list of a building through its life: filled once with the usual fees, then
 * extended, changed and switched off, with bad input and missing rights refused. Each test starts
 * from a new store whose building has no fees yet, so those that need the usual ones seed them
 * first. Codes and the activity log are compared, because both must survive later edits.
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
import { resolveCurrentLocationId } from '../../store/locations'
import {
  type FeeInput,
  listFeeCatalog,
  saveFeeCatalogEntry,
  seedFeeCatalogIfEmpty,
} from './fee-catalog'

let app: TestApp
let building: string

beforeEach(async () => {
  app = await testStore()
  building = resolveCurrentLocationId(app.db)
})

const parking: FeeInput = {
  label: 'Parkir Motor',
  amount: 50_000,
  per: 'ITEM',
  unitLabel: 'motor',
  quota: 10,
  needsPlate: true,
  prorate: 'PRORATA',
  active: true,
}

/**
 * Starts from a valid fee and replaces only what a test names, so a refusal can come from that one
 * field.
 */
const save = (fee: Partial<FeeInput> = {}, id: string | null = null) =>
  saveFeeCatalogEntry(app.app.store(), building, id, { ...parking, ...fee })

const codes = (options = {}) => listFeeCatalog(app.db, building, options).map(({ code }) => code)

test('a building that never had a fee gets the usual ones, once', () => {
  const { db } = app
  seedFeeCatalogIfEmpty(db, building)
  const seeded = listFeeCatalog(db, building)
  expect(seeded).toHaveLength(8)
  expect(seeded[0]).toMatchObject({ code: 'parkir_motor', amount_idr: 0, needs_plate: 1, sort: 1 })
  // Another phone, which seeds before it hears of the price, must lose against it.
  save({ amount: 75_000 }, seeded[0]!.id)
  // Both are ISO texts, which compare in order of time. The seeded row carries the building's
  // creation date, so a price saved later is newer.
  expect(listFeeCatalog(db, building)[0]!.updated_at > seeded[0]!.updated_at).toBe(true)
  const { created_at } = db.selectOne<{ created_at: string }>('SELECT created_at FROM locations')!
  expect(seeded.map(({ updated_at }) => updated_at)).toEqual(Array(8).fill(created_at))

  // Only marks the rows as deleted. They still count as fees the building once had, so seeding
  // does not bring them back.
  db.execute("UPDATE kos_fee_catalog SET deleted_at = '2026-01-01T00:00:00.000Z'")
  seedFeeCatalogIfEmpty(db, building)
  expect(codes()).toEqual([])
  // Seeding another building must not fill this one either.
  seedFeeCatalogIfEmpty(db, addLocation(app))
  expect(codes()).toEqual([])
})

test('the code of a fee comes from its first name and stays', () => {
  seedFeeCatalogIfEmpty(app.db, building)
  const id = save()
  // The usual fees already hold parkir_motor and the save above took parkir_motor_2, so the next
  // is _3. Names without a letter or digit fall back to biaya, then biaya_2.
  const more = ['Parkir motor', 'Air & Listrik!!', '***', '?'].map((label) => save({ label }))
  expect(codes().slice(8)).toEqual([
    'parkir_motor_2',
    'parkir_motor_3',
    'air_listrik',
    'biaya',
    'biaya_2',
  ])
  // The code stays although the name is new. A fee per person loses its need for a plate, and the
  // 84 typed characters are cut to at most 60.
  expect(save({ label: `  ${'Garasi '.repeat(12)}`, per: 'PERSON', active: false }, id)).toBe(id)
  const changed = listFeeCatalog(app.db, building).find((fee) => fee.id === id)!
  expect(changed).toMatchObject({ code: 'parkir_motor_2', needs_plate: 0, quota: 10, sort: 9 })
  expect(changed.label.length).toBeLessThanOrEqual(60)
  // Eight usual fees and five added ones make 13, less the one just switched off.
  expect(codes({ activeOnly: true })).toHaveLength(12)
  expect(activityLog(app, { entityId: id }).map(({ action }) => action)).toEqual([
    'CREATE',
    'UPDATE',
  ])
  // The same again is no change.
  save({}, more[0])
  // The two saves change the capital of "Motor" and then change it back, so the log holds one
  // creation and two updates.
  save({ label: 'Parkir motor' }, more[0])
  expect(activityLog(app, { entityId: more[0]! })).toHaveLength(3)
})

test.each<[Partial<FeeInput>, string]>([
  [{ label: ' ' }, 'Nama biaya wajib diisi'],
  [{ amount: -1 }, 'Nominal biaya tidak valid'],
  [{ amount: 0.5 }, 'Nominal biaya tidak valid'],
  [{ per: 'DAY' }, 'Cara hitung biaya tidak valid'],
  [{ prorate: '' }, 'Aturan tambah di tengah bulan tidak valid'],
  [{ quota: -1 }, 'Kuota tidak valid'],
])('%o is refused', (fee, message) => {
  expect(() => save(fee)).toThrow(message)
  // Nothing was seeded in this test, so an empty list proves that the refused fee left no row.
  expect(codes()).toEqual([])
})

test('only who may change settings changes the list', () => {
  signInAs(app, addStaff(app, 'PETUGAS'))
  expect(() => save()).toThrow('Anda tidak memiliki akses')
})
