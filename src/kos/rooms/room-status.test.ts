/*
 * Checks how a room's status follows from its leases and from what a person set by hand. The first
 * table feeds made-up spans straight to unitStatusOf; the later tests put rooms and leases in a
 * test store, so that the lease queries take part too. The version of the room's row shows how
 * often it was written, which is how needless writes are caught.
 */
import { expect, test } from 'vitest'
import { addLease, addRoom } from '../../../test/rooms'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import type { NewRow } from '../../db/schema/tables'
import { addDays } from '../../values/days'
import { type LeaseSpan, refreshUnitStatus, refreshUnitStatuses, unitStatusOf } from './room-status'

type LeaseColumns = Partial<NewRow<'kos_leases'>>

const today = '2027-01-10'
const inDays = (days: number) => addDays(today, days)

/**
 * By default a lease that has run for 100 days without an end, which alone gives TERISI. A case
 * overrides only the columns it is about.
 */
const lease = (span: Partial<LeaseSpan> = {}): LeaseSpan => ({
  status: 'AKTIF',
  startOn: inDays(-100),
  endOn: null,
  moveOutOn: null,
  ...span,
})
const booking = lease({ status: 'DIPESAN', startOn: inDays(5) })
const leaving = lease({ status: 'AKAN_KELUAR', moveOutOn: inDays(60) })

// Each row holds the expected status, the open leases and the stored status. An end 30 days ahead
// is soon and one 31 days ahead isn't. AKAN_KELUAR counts as ending whatever its date, but a
// single started lease that isn't ending keeps the room TERISI, in either order.
test.each<[string, LeaseSpan[], string | null]>([
  ['KOSONG', [], 'TERISI'],
  ['DIPESAN', [booking], null],
  ['DIPESAN', [lease({ startOn: inDays(1) })], null],
  ['TERISI', [lease()], null],
  ['TERISI', [lease({ endOn: inDays(31) })], null],
  ['AKAN_KOSONG', [lease({ endOn: inDays(30) })], null],
  ['AKAN_KOSONG', [lease({ endOn: inDays(-3) })], null], // over, but not closed yet
  ['AKAN_KOSONG', [leaving, booking], null],
  ['TERISI', [leaving, lease()], null],
  ['TERISI', [lease(), leaving], null],
  ['TERISI', [lease({ endOn: inDays(5), moveOutOn: inDays(60) })], null], // the notice counts
  ['AKAN_KOSONG', [lease({ endOn: inDays(60), moveOutOn: inDays(5) })], null],
  ['TERISI', [lease({ startOn: null })], null],
  ['DIPESAN', [lease({ status: 'DIPESAN', startOn: inDays(-2) })], null], // has not come yet
  ['PERBAIKAN', [lease()], 'PERBAIKAN'],
  ['NONAKTIF', [], 'NONAKTIF'],
  ['TERISI', [lease()], 'NONAKTIF'],
])('%s from leases %j', (status, leases, stored) => {
  expect(unitStatusOf(stored, leases, today)).toBe(status)
})

const ending = { start_on: inDays(-300), end_on: inDays(5) }
const next = { start_on: inDays(6), end_on: inDays(400) }

// The first lease ends in 5 days, so alone it gives AKAN_KOSONG. A running successor turns its
// endOn into null and the room stays TERISI. A move-out date isn't cleared that way, so the last
// case is ending in spite of its successor.
test.each<[string, LeaseColumns, LeaseColumns]>([
  ['KOSONG', { status: 'SELESAI' }, { status: 'BATAL' }],
  ['KOSONG', { deleted_at: today }, { status: 'BATAL' }],
  ['TERISI', ending, next],
  ['TERISI', ending, { ...next, status: 'AKAN_KELUAR' }],
  ['AKAN_KOSONG', ending, { ...next, status: 'DIPESAN' }], // may still fall through
  ['AKAN_KOSONG', ending, { ...next, deleted_at: today }],
  ['AKAN_KOSONG', { ...ending, move_out_on: inDays(5) }, next],
])('%s after %j renewed by %j', async (status, first, second) => {
  const store = await testStore()
  const id = addRoom(store)
  // The inner addLease runs first, and its id links the second lease to the first.
  addLease(store, id, { ...second, prev_lease_id: addLease(store, id, first) })
  refreshUnitStatus(store.db, id, today)
  expect(statusOf(store, id)).toMatchObject({ status })
})

/**
 * The tests above may use this constant because their bodies run only after the whole module has
 * loaded.
 */
const statusOf = ({ db }: TestApp, id: string) =>
  db.selectOne('SELECT status, version FROM kos_units WHERE id = ?', [id])

test('a room is written only when its status changes', async () => {
  const store = await testStore()
  const id = addRoom(store)
  addLease(store, id)
  refreshUnitStatus(store.db, id, today)
  refreshUnitStatus(store.db, id, today)
  // The row starts at version 1 and the first refresh makes it 2. The second finds TERISI already
  // stored and must leave it there.
  expect(statusOf(store, id)).toEqual({ status: 'TERISI', version: 2 })
})

test('a room goes to repair and out of use and comes back as its leases say', async () => {
  const store = await testStore()
  const { core } = store
  const id = addRoom(store, { code: 'A1' })
  core.rooms.setStatus(id, 'PERBAIKAN')
  core.rooms.setStatus(id, 'NONAKTIF')
  core.rooms.setStatus(id, null)
  // Three changes on top of version 1. With null the room has no open lease to go by, so it is
  // KOSONG.
  expect(statusOf(store, id)).toEqual({ status: 'KOSONG', version: 4 })
  // The middle one of three entries, so the order of the log doesn't matter here.
  expect(activityLog(store, { action: 'KOS_UNIT_STATUS' })[1]).toMatchObject({
    before: { status: 'PERBAIKAN' },
    after: { status: 'NONAKTIF' },
  })

  addLease(store, id, { status: 'DIPESAN' })
  // Repair is allowed with an open lease; only NONAKTIF is refused for one.
  core.rooms.setStatus(id, 'PERBAIKAN')
  core.rooms.setStatus(id, null)
  expect(statusOf(store, id)).toMatchObject({ status: 'DIPESAN' })
  expect(() => core.rooms.setStatus(id, 'NONAKTIF')).toThrow(
    'Kamar A1 masih punya kontrak berjalan',
  )
  // The cast gets a status that only leases may give past the type check, so that the check at run
  // time is reached.
  expect(() => core.rooms.setStatus(id, 'TERISI' as never)).toThrow('Status kamar tidak dikenal')
})

test('only who sets the house up takes a room out of use or brings it back', async () => {
  const store = await testStore()
  const { core } = store
  const [id, unused] = [addRoom(store), addRoom(store, { code: '102', status: 'NONAKTIF' })]
  // A cashier passes services.operate but not settings.manage, which is asked for when the old or
  // the new status is NONAKTIF.
  signInAs(store, addStaff(store, 'CASHIER'))
  core.rooms.setStatus(id, 'PERBAIKAN')
  const refused = 'Anda tidak memiliki akses'
  expect(() => core.rooms.setStatus(id, 'NONAKTIF')).toThrow(refused)
  expect(() => core.rooms.setStatus(unused, null)).toThrow(refused)
  // Otherwise repair would be a way around.
  expect(() => core.rooms.setStatus(unused, 'PERBAIKAN')).toThrow(refused)
  signInAs(store, addStaff(store, 'GUDANG'))
  // The room is in PERBAIKAN, so settings.manage plays no part: this role already fails at
  // services.operate.
  expect(() => core.rooms.setStatus(id, null)).toThrow(refused)
})

test('a new day changes the rooms whose leases begin or come to their end, and no other', async () => {
  const store = await testStore()
  const rooms: [string, LeaseColumns | null][] = [
    ['TERISI', { start_on: inDays(0) }],
    ['AKAN_KOSONG', { start_on: inDays(-300), end_on: inDays(30) }],
    ['PERBAIKAN', { start_on: inDays(-300) }],
    ['KOSONG', { status: 'SELESAI' }],
    ['KOSONG', null],
  ]
  // What each room says before the new day, in the order of the rooms above.
  const stored = ['DIPESAN', 'TERISI', 'PERBAIKAN', 'TERISI', 'KOSONG']
  const ids = rooms.map(([, columns], index) => {
    const id = addRoom(store, { code: String(index), status: stored[index]! })
    if (columns) addLease(store, id, columns)
    return id
  })
  refreshUnitStatuses(store.db, today)
  // The second run must find nothing left to change, or the versions below would be higher.
  refreshUnitStatuses(store.db, today)
  const changed = [2, 2, 1, 2, 1]
  expect(ids.map((id) => statusOf(store, id))).toMatchObject(
    rooms.map(([status], index) => ({ status, version: changed[index] })),
  )
})
