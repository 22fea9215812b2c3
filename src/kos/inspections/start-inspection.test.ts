/*
 * Checks how an inspection is started for a lease, against a fresh store for each test. The tests
 * start checks through the core calls and read back the stored rows, the lease page or the
 * activity log. Together they cover which rows a check gets, when a second start gives back the
 * same check, and what is reset when a deleted one begins again.
 */
import { beforeEach, expect, test } from 'vitest'
import { addBilledLease } from '../../../test/leases'
import { addLease, addRoom, addRoomType } from '../../../test/rooms'
import { activityLog, type TestApp, testStore } from '../../../test/store'
import { addScheduleTerms } from '../../billing/terms/schedules'
import { nowIso } from '../../db/clock'
import { updateRow } from '../../db/rows'
import { loadInspection } from './inspection-records'

let app: TestApp

beforeEach(async () => {
  app = await testStore()
})

/**
 * Move-in is the default kind, so the tests name a kind only for move-out and routine checks.
 */
const start = (leaseId: string, kind: 'MASUK' | 'KELUAR' | 'RUTIN' = 'MASUK') =>
  app.core.inspections.start(kind, leaseId)

const codes = (id: string) => loadInspection(app.db, id).items.map(({ code }) => code)

test('a check lists the check-list, what the room has, and the meters of the lease', () => {
  const type_id = addRoomType(app, {
    inspection_template_json: '[]',
    ac: 'AC',
    bed: 'DOUBLE',
    bed_count: 2,
    window: 'ADA',
    bathroom: 'DALAM',
    facilities_json: '["lemari","wifi","rak sepatu"]',
  })
  const unitId = addRoom(app, { type_id })
  const { leaseId, scheduleId } = addBilledLease(
    app,
    unitId,
    { start_on: '2026-01-15' },
    { electricity: { mode: 'SUBMETER' }, water: { mode: 'TETAP' } },
  )
  // The lease begins with SUBMETER and TETAP; these modes hold from 1 March on. A move-in check
  // goes by 15 January and so must still list the electricity meter and no water meter.
  const changed = { electricity: { mode: 'TOKEN' }, water: { mode: 'METERAN' } }
  addScheduleTerms(
    app.app.store(),
    scheduleId,
    '2026-03-01',
    (terms) => ({ ...terms, ...changed }),
    null,
  )
  const id = start(leaseId)
  const { items } = loadInspection(app.db, id)
  expect(items.map(({ label }) => label)).toEqual([
    'Dinding',
    'Lantai',
    'Pintu & kunci',
    'Kasur', // the check-list comes first: nothing is looked at twice
    'Lampu',
    'Jendela',
    'Kamar mandi',
    'Keran',
    'Kunci kamar',
    'AC',
    'Remote AC',
    'Lemari',
    'Wifi',
    'Rak sepatu',
    'Angka meteran listrik (kWh)',
  ])
  expect(items.map(({ code }) => code)).toEqual(
    expect.arrayContaining(['pintu_kunci', 'kamar_mandi', 'lain_1', 'meter_listrik']),
  )
  // At move-out the room is paid for in another way.
  updateRow(app.db, 'kos_leases', { move_out_on: '2026-03-31' }, 'id = ?', [leaseId])
  // The day of a move-out check is `move_out_on`, 31 March, so the later terms apply: TOKEN gives
  // `token_kwh` and METERAN gives `meter_air`.
  expect(codes(start(leaseId, 'KELUAR')).slice(-2)).toEqual(['token_kwh', 'meter_air'])

  // Two labels without a letter or digit end up under the one code `baris`, which must appear
  // once. Kasur is named by the list as well as by the room type with its two beds, and keeps
  // quantity 1.
  updateRow(app.db, 'kos_unit_types', { inspection_template_json: '["&&","??","Kasur"]' }, '1', [])
  const routine = start(leaseId, 'RUTIN')
  expect(codes(routine).slice(0, 3)).toEqual(['baris', 'kasur', 'kunci'])
  expect(loadInspection(app.db, routine).items.find(({ code }) => code === 'kasur')?.qty).toBe(1)
})

test('a lease is checked once at each end, and as often as wanted in between', () => {
  const leaseId = addLease(app, addRoom(app), { start_on: '2026-01-15' })
  // Reads the check as the lease page offers it, so each step below is tested on the stored state
  // and on what the user sees.
  const onLeasePage = (lease = leaseId) => app.core.leases.page(lease).leaving?.moveInCheck
  expect(onLeasePage()).toMatchObject({ id: null, text: 'Cek masuk', canOpen: true })
  const id = start(leaseId)
  expect(onLeasePage()).toMatchObject({ id, text: 'Lanjutkan cek masuk', isDone: false })
  expect(start(leaseId)).toBe(id)
  // `toMatchObject` wants arrays of equal length, so this also shows that the second start logged
  // nothing.
  expect(activityLog(app, { action: 'KOS_INSPECTION_START' })).toMatchObject([
    { entity_id: id, after: { kind: 'MASUK', unit: '101' } },
  ])
  // A routine check gets a new id each time, where the other kinds derive theirs from the lease.
  expect(start(leaseId, 'RUTIN')).not.toBe(start(leaseId, 'RUTIN'))

  updateRow(app.db, 'kos_leases', { status: 'SELESAI' }, 'id = ?', [leaseId])
  // An existing move-in check is returned before the status of the lease is looked at, so it still
  // opens after the lease has ended.
  expect(start(leaseId)).toBe(id)
  expect(onLeasePage()).toMatchObject({ id, canOpen: true })
  const unchecked = addLease(app, addRoom(app, { code: '102' }), { status: 'SELESAI' })
  expect(onLeasePage(unchecked)).toMatchObject({ id: null, canOpen: false })
  expect(() => start(leaseId, 'KELUAR')).toThrow('Kontrak ini sudah selesai')
  expect(start(leaseId, 'RUTIN')).toBeTruthy()
  // The cast gets an unknown kind past the type checker, to reach the test made at run time.
  expect(() => start(leaseId, 'LAIN' as 'RUTIN')).toThrow('Jenis cek tidak dikenal')
})

test('a deleted check starts afresh, as a later version than the one that was deleted', () => {
  const unitId = addRoom(app, { water_json: '{"mode":"METERAN"}' })
  const leaseId = addLease(app, unitId, { start_on: '2026-01-15' })
  const id = start(leaseId)
  const item = () => loadInspection(app.db, id).items[0]!
  // Fills in the first item, so that the restart has something to wipe. Its version is read after
  // this change and must go up by exactly one.
  app.core.inspections.changeItem(item().id, { condition: 'RUSAK', note: 'Retak' })
  const version = item().version
  updateRow(app.db, 'kos_inspections', { status: 'DISETUJUI', deleted_at: nowIso() }, 'id = ?', [
    id,
  ])
  updateRow(app.db, 'kos_inspection_items', { deleted_at: nowIso() }, "code = 'lantai'", [])
  expect(() => loadInspection(app.db, id)).toThrow('Cek kondisi tidak ditemukan')

  // Takes the water meter away from the room between the two starts, so `meter_air` is no longer
  // wanted the second time.
  updateRow(app.db, 'kos_units', { water_json: null }, 'id = ?', [unitId])
  // The id is the same because the deleted row is found again and revived, not replaced by a new
  // one.
  expect(start(leaseId)).toBe(id)
  expect(loadInspection(app.db, id).inspection).toMatchObject({ status: 'DRAFT', version: 2 })
  expect(item()).toMatchObject({ condition: null, note: null, version: version + 1 })
  // The item deleted on its own above is wanted again, so it must come back with its check.
  expect(codes(id)).toContain('lantai')
  expect(codes(id)).not.toContain('meter_air')
})
