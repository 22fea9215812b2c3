/*
 * Runs the room functions against a test store, mostly through core.rooms as a screen would, with
 * listRoomBoard and listUnitTypes called directly where a building is asked for. Each test opens
 * its own store and fills it with rooms, leases and bills; tiles and texts then cut the board down
 * to the parts that are compared. The clock stands still at 10 January 2027, and the late days
 * expected below are counted from there, so moving it changes those numbers.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fillWithRooms } from '../../../test/many-rooms'
import { addLease, addRoom, addRoomType } from '../../../test/rooms'
import {
  activityLog,
  addLocation,
  addStaff,
  signInAs,
  type TestApp,
  testStore,
} from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import { insertRow, updateRow } from '../../db/rows'
import { onDamagedJson } from '../../values/json'
import type { RoomTile } from './room-board'
import { listRoomBoard } from './room-listing'
import { listUnitTypes } from './room-records'

// In Indonesia this is between noon and 14:00 on the same date, far from a change of day.
beforeEach(() => setAppClock(() => new Date('2027-01-10T05:00:00Z')))
afterEach(() => setAppClock(undefined))

/**
 * Keeps the order of the board, by floor and then by code, so that tests can compare whole lists.
 */
const tiles = ({ core }: TestApp, filter = 'ALL') =>
  core.rooms
    .board()
    .filters.find(({ key }) => key === filter)!
    .floors.flatMap((floor): RoomTile[] => floor.tiles)

const texts = (store: TestApp, filter?: string) =>
  tiles(store, filter).map(({ code, statusText }) => `${code} ${statusText}`)

/**
 * The bill reaches its room by way of the schedule, whose ref_id is the lease. The late count
 * takes the customer from that lease, so '-' will do here. 'PART' still counts as unpaid.
 */
function addBill({ db }: TestApp, leaseId: string, due_on: string, grace_days = 3) {
  const schedule = newRow()
  insertRow(db, 'bill_schedules', {
    ...schedule,
    ref_id: leaseId,
    customer_id: '-',
    app: 'KOS',
    ref_type: 'kos_lease',
    start_on: due_on,
  })
  insertRow(db, 'bill_invoices', {
    ...newRow(),
    schedule_id: schedule.id,
    customer_id: '-',
    app: 'KOS',
    number: '1',
    period: '2027-01',
    period_from: due_on,
    period_to: due_on,
    due_on,
    grace_days,
    status: 'PART',
  })
}

test('rooms stand by floor and code, and each filter says how many it leaves', async () => {
  const store = await testStore()
  const type_id = addRoomType(store, { ac: 'AC', bathroom: 'DALAM', window: 'TANPA' })
  // The highest floor goes in first, and 10 before 9, so the expected order can come neither from
  // the order of entry nor from comparing codes as plain text.
  addRoom(store, { code: '201', floor: 2, status: 'NONAKTIF' })
  addRoom(store, { code: '10', status: 'DIPESAN' })
  // The type says 'TANPA' and the room itself says 'ADA'. That "Ada jendela" counts 1 shows that
  // the room's own feature wins.
  addRoom(store, { code: '9', type_id, features_json: '{"window":"ADA"}' })
  const { filters, isEmpty } = store.core.rooms.board()
  expect(isEmpty).toBe(false)
  expect(filters.map(({ label }) => label)).toEqual([
    'Semua',
    'Kosong 1',
    'Telat 0',
    'Akan kosong 0',
    'Dipesan 1',
    'Perbaikan 1',
    'AC 1',
    'KM dalam 1',
    'Ada jendela 1',
  ])
  // Room 10 is booked, so it counts as a room of its floor but not as an empty one. Room 201 is
  // out of use, yet it still has a tile and counts under "Perbaikan".
  expect(filters[0]?.floors).toMatchObject([
    { title: 'Lantai 1', subtitle: '2 kamar · 1 kosong', tiles: [{ code: '9' }, { code: '10' }] },
    {
      title: 'Lantai 2',
      subtitle: '1 kamar · 0 kosong',
      tiles: [{ label: 'Kamar 201, Tidak dipakai' }],
    },
  ])
})

test('a bill makes its room late after the days of grace, also when the tenant has left', async () => {
  const store = await testStore()
  const late = addRoom(store, { code: '1' })
  // Four days late with three of grace, so the room is late, and the text gives all four days, not
  // just the one beyond the grace.
  addBill(store, addLease(store, late, { status: 'SELESAI' }), '2027-01-06')
  // SQLite makes NULL of a date it can't read, and MAX passes over it, so this bill neither breaks
  // the count nor changes it.
  addBill(store, addLease(store, late, { status: 'SELESAI' }), 'soon')
  // Exactly three days late: the days must exceed the grace, so this room doesn't count as late.
  addBill(store, addLease(store, addRoom(store, { code: '2' })), '2027-01-07')
  expect(texts(store)).toEqual(['1 Telat 4 hari', '2 Kosong'])
  // Being late leaves the status alone: room 1 is found under "Telat" and is also the first of two
  // under "Kosong".
  expect(texts(store, 'TELAT')).toEqual(texts(store, 'KOSONG').slice(0, 1))
})

test('what somebody before still owes makes a room red only while it is empty', async () => {
  const store = await testStore()
  const unitId = addRoom(store, { code: '1', status: 'TERISI' })
  const before = { status: 'SELESAI', start_on: '2026-01-01', end_on: '2026-12-31' }
  // From 20 December to 10 January is 21 days.
  addBill(store, addLease(store, unitId, before), '2026-12-20')
  const red = ['1 Telat 21 hari']
  expect(texts(store)).toEqual(red)
  // This lease starts ten days from now, so nobody lives in the room yet and the old debt still
  // shows.
  const leaseId = addLease(store, unitId, { start_on: '2027-01-20' })
  expect(texts(store)).toEqual(red)
  // Now the new tenant has moved in. The debt belongs to another customer and drops out of the
  // count.
  updateRow(store.db, 'kos_leases', { start_on: '2027-01-02' }, 'id = ?', [leaseId])
  expect(texts(store)).toEqual(['1 Terisi'])
  // A bill of the one who lives there does count: from 2 to 10 January is 8 days.
  addBill(store, leaseId, '2027-01-02')
  expect(texts(store)).toEqual(['1 Telat 8 hari'])
  expect(store.core.rooms.detail(unitId)).toMatchObject({ statusText: 'Telat 8 hari' })
})

test('a room shows who lives there, and before that who booked it', async () => {
  const store = await testStore()
  const [home, booked, later] = [
    addRoom(store, { code: '1' }),
    addRoom(store, { code: '2', status: 'DIPESAN' }),
    addRoom(store, { code: '3', status: 'DIPESAN' }),
  ]
  // The booking is entered before the running lease, to show that the running one is chosen
  // whatever the order of entry.
  addLease(store, home, { status: 'DIPESAN' }, { name: 'Next Tenant' })
  // An empty nickname counts as none, so the tile falls back to the name.
  addLease(store, home, { start_on: '2026-01-01' }, { name: 'Budi Santoso', nickname: '' })
  addLease(
    store,
    booked,
    { status: 'DIPESAN', booked_until: '2027-03-05' },
    { name: 'Ayu Lestari', nickname: 'Ay' },
  )
  // Its last day would read as the end of a booking.
  addLease(store, later, { start_on: '2027-02-01', end_on: '2028-01-31' }, { nickname: 'Dim' })
  const shown = () => tiles(store).map(({ tenantName, bookedText }) => [tenantName, bookedText])
  expect(shown()).toEqual([
    ['Budi Santoso', undefined],
    ['Ay', 's/d 5 Mar'],
    ['Dim', undefined],
  ])
  const ofBooking = () => store.core.rooms.detail(booked).subtitle
  expect(ofBooking()).toBe('Ayu Lestari · dipesan sampai 5 Mar 2027')
  // Without the right to see customers, a tenant with no nickname is cut to the first word of the
  // name; nicknames stay as they are.
  signInAs(store, addStaff(store, 'PETUGAS'))
  expect(shown().map(([name]) => name)).toEqual(['Budi', 'Ay', 'Dim'])
  expect(ofBooking()).toBe('Ay · dipesan sampai 5 Mar 2027')
})

test('rooms with damaged texts or a type that is gone still show, and open', async () => {
  onDamagedJson(() => {})
  const store = await testStore()
  const type_id = addRoomType(store, { deleted_at: '2027-01-01', facilities_json: '{' })
  // Covers three kinds of damage: JSON that is cut off, JSON of the wrong shape, and text that is
  // no JSON.
  const broken = { type_id, features_json: '{"ac":', meter_json: '[1]', electricity_json: '?' }
  const id = addRoom(store, { ...broken, code: '1' })
  addRoom(store, { code: '2', type_id: 'never-arrived', features_json: '[]' })
  expect(texts(store)).toEqual(['1 Kosong', '2 Kosong'])
  expect(store.core.rooms.detail(id)).toMatchObject({ description: 'Standar', prices: [] })
  expect(store.core.rooms.form(id).values).toMatchObject({ tokenNo: '', specs: { facilities: [] } })
})

test('with several buildings a room says where it is, and each can be asked for alone', async () => {
  const store = await testStore()
  const id = addRoom(store)
  expect(tiles(store)[0]?.buildingName).toBeUndefined()
  expect(store.core.rooms.detail(id).subtitle).toBe('')
  const locationId = addLocation(store, { name: 'Melati 2' })
  // The tiles name their building only once rooms of two buildings are on the board.
  addRoom(store, { location_id: locationId })
  expect(tiles(store).map(({ buildingName }) => buildingName)).toEqual(['Toko Utama', 'Melati 2'])
  expect(store.core.rooms.detail(id).subtitle).toBe('Toko Utama')
  expect(listRoomBoard(store.app.store(), { locationId })).toHaveLength(1)

  // Of these four types, the list for the building keeps its own and the one tied to no building.
  // The type of another building and the inactive one drop out.
  addRoomType(store, { name: 'There', location_id: locationId })
  addRoomType(store, { name: 'Elsewhere', location_id: 'x' })
  addRoomType(store, { name: 'Everywhere' })
  addRoomType(store, { name: 'No longer', active: false })
  const types = listUnitTypes(store.db, { activeOnly: true, locationId })
  expect(types.map(({ name }) => name)).toEqual(['Everywhere', 'There'])
})

test('many rooms get another type together, or none of them', async () => {
  const store = await testStore()
  const { core, db } = store
  const type_id = addRoomType(store, { prices_json: '{"1":1500000}' })
  expect(core.rooms.typeChoices()).toEqual([
    { id: type_id, name: 'Standar', priceText: 'Rp1.500.000/bulan' },
  ])
  const ids = [addRoom(store, { code: '1' }), addRoom(store, { code: '2', type_id })]
  const gone = addRoom(store, { code: '3', deleted_at: '2027-01-01' })
  const rooms = () => db.select('SELECT type_id, version FROM kos_units ORDER BY code LIMIT 2')
  const before = rooms()
  // The deleted room comes last in the list, after two that could be changed; the comparison with
  // before shows that those were left alone.
  expect(() => core.rooms.changeType([...ids, gone], type_id)).toThrow('Kamar tidak ditemukan')
  expect(() => core.rooms.changeType(ids, 'x')).toThrow('Jenis kamar tidak ditemukan')
  expect(rooms()).toEqual(before)
  core.rooms.changeType(ids, type_id)
  // Room 2 had this type already, so its version stays at 1: a change that alters nothing doesn't
  // count as one.
  expect(rooms()).toEqual([
    { type_id, version: 2 },
    { type_id, version: 1 },
  ])
  expect(activityLog({ db }, { action: 'KOS_UNITS_BULK' })).toMatchObject([
    { after: { units: ids, typeId: type_id, electricity: null, water: null } },
  ])
  signInAs(store, addStaff(store, 'MANAGER'))
  expect(core.rooms.board().canSetUp).toBe(false)
  expect(() => core.rooms.changeType(ids, type_id)).toThrow('Anda tidak memiliki akses')
})

test('a large house takes five queries', async () => {
  const store = await testStore()
  fillWithRooms(store.db, { rooms: 120, leases: 100 })
  const select = vi.spyOn(store.db, 'select')
  expect(tiles(store)).toHaveLength(120)
  // A query for each room would give at least 120 calls, so the limit catches any that slips into
  // a loop.
  expect(select.mock.calls.length).toBeLessThanOrEqual(5)
})
