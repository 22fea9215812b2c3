/*
 * Runs the setup against a test store and reads the tables back, so the stored rows are checked
 * and not just the returned ids. One plan with two floors of seven rooms is shared by the tests.
 * The refusal cases spread one wrong field over it and compare five tables before and after. The
 * last test covers which building the form names and that a cashier is turned away from both
 * calls.
 */
import { expect, test } from 'vitest'
import { addLocation, addStaff, signInAs, testStore } from '../../../test/store'
import type { Row } from '../../db/schema/tables'
import { writeSetting } from '../../store/settings'
import { storedKosSetting } from '../settings/kos-settings'
import type { KosSetupPlan } from './apply-kos-setup'

/**
 * The name and address have spaces around them and the kinds are out of order: the first test
 * expects both texts trimmed and the kinds stored as KOS, ASRAMA.
 */
const plan: KosSetupPlan = {
  rentKinds: ['ASRAMA', 'KOS'],
  buildingName: ' Kos Melati ',
  address: ' Jl. Melati 5 ',
  pattern: 'PER_LANTAI',
  floors: [
    { floor: 1, rooms: 7 },
    { floor: 2, rooms: 7 },
  ],
  typeName: 'Standar',
  monthlyPrice: 2_000_000,
  // The price per m³ was typed for a meter, and then the tenants pay all the same.
  electricity: { mode: 'SUBMETER', price_per_kwh_idr: 1700 },
  water: { mode: 'TETAP', amount_idr: 50_000, price_per_m3_idr: 9 },
  dueRule: 'FIXED_DAY',
  fixedDay: 28,
}

test('sets up the building, its rooms with their type, and its rules', async () => {
  const { core, db } = await testStore()
  expect(core.kosSetup.form()).toMatchObject({ buildingName: 'Kos Melati', rentKinds: ['KOS'] })
  const ids = core.kosSetup.apply(plan)

  const building = db.selectOne<Row<'locations'>>('SELECT * FROM locations')
  // The building that was there is changed in place, which raises its version; no second one is
  // added.
  expect(building).toMatchObject({ name: 'Kos Melati', address: 'Jl. Melati 5', version: 2 })
  expect(storedKosSetting(db)).toMatchObject({
    rentKinds: ['KOS', 'ASRAMA'],
    electricity: { mode: 'SUBMETER', price_per_kwh_idr: 1700, fixed_idr: 0 },
    water: { mode: 'TETAP', amount_idr: 50_000, per: 'UNIT' },
    dueRule: 'FIXED_DAY',
    fixedDay: 28,
  })
  const rooms = db.select<Row<'kos_units'>>('SELECT * FROM kos_units ORDER BY sort')
  expect(rooms.map(({ id }) => id)).toEqual(ids)
  // Index 13 is the last of 2 × 7 rooms, the seventh on floor 2: codes begin with 0 on floor 1 and
  // with 1 on floor 2, so it is 107.
  expect([rooms[0], rooms[13]]).toMatchObject([
    { code: '001', floor: 1, location_id: building?.id, status: 'KOSONG' },
    { code: '107', floor: 2 },
  ])
  const type = db.selectOne('SELECT * FROM kos_unit_types WHERE id = ?', [rooms[0]!.type_id])
  expect(type).toMatchObject({ name: 'Standar', prices_json: '{"1":2000000}', bed_count: 1 })

  // A second wing: an empty address leaves the stored one.
  core.kosSetup.apply({ ...plan, address: ' ', pattern: 'HURUF' })
  // The letter pattern gives this wing codes from A-01, so none of them repeats the 001 to 107 of
  // the first run.
  expect(db.selectOne('SELECT address FROM locations')).toEqual({ address: 'Jl. Melati 5' })
})

test.each<[Partial<KosSetupPlan>, string]>([
  [{ buildingName: '  ' }, 'Isi nama gedung'],
  [{ dueRule: 'NANTI' }, 'Aturan jatuh tempo tidak valid'],
  [{ fixedDay: 29 }, 'Tanggal jatuh tempo 1 sampai 28'],
  [{ electricity: { mode: 'SUBMETER', fixed_idr: 5000 } }, 'Isi harga per kWh'],
  [{ water: { mode: 'METERAN', price_per_m3_idr: 0 } }, 'Isi harga per m³'],
  [{ rentKinds: [] }, 'Pilih minimal satu jenis sewa'],
  [{ typeName: '' }, 'Nama jenis kamar wajib diisi'],
  [{ monthlyPrice: 0 }, 'Isi harga sewa per bulan'],
  [{ floors: [] }, 'Belum ada kamar yang ditambahkan'],
  [{ floors: [{ floor: 1, rooms: 1e12 }] }, 'Paling banyak 1.000 kamar sekaligus'],
])('writes nothing with %o', async (wrong, message) => {
  const { core, db } = await testStore()
  const state = () =>
    ['settings', 'locations', 'kos_unit_types', 'kos_units', 'audit_logs'].map((table) =>
      db.select(`SELECT * FROM ${table}`),
    )
  const before = state()
  expect(() => core.kosSetup.apply({ ...plan, ...wrong })).toThrow(message)
  // Cases that applyKosSetup does not check itself, such as an empty list of floors, throw inside
  // its transaction, so equal tables show that the rollback works.
  expect(state()).toEqual(before)
})

test('names the building that this phone works in, and only for who may set up', async () => {
  const store = await testStore()
  const { core, db } = store
  const second = addLocation(store, { name: 'Melati 2' })
  // The stored device.location decides which building is named, here the second one added.
  writeSetting(db, 'device.location', { locationId: second })
  expect(core.kosSetup.form().buildingName).toBe('Melati 2')
  signInAs(store, addStaff(store, 'CASHIER'))
  expect(() => core.kosSetup.form()).toThrow('tidak memiliki akses')
  expect(() => core.kosSetup.apply(plan)).toThrow('tidak memiliki akses')
})
