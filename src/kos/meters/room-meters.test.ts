/*
 * Drives the meters of one room through the test app's core: readings are typed or written
 * directly, then checked where they show up, on the room's card, the entry page, the round, the
 * lease and the bills. Each test gets a new store with room A1 and a clock held at 5 March 2026.
 * Bills and reminders depend on that clock, so tests move it forward before they type for a later
 * month or remind on another day.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { billsOf } from '../../../test/billing'
import { addBilledLease } from '../../../test/leases'
import { addLease, addRoom } from '../../../test/rooms'
import { addLocation, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { updateRow } from '../../db/rows'
import { changeSetting } from '../../store/settings'
import type { CoreClient } from '../../ui/core-connection'
import { writeMeterReading } from './save-meter-reading'
import { remindToken } from './screens/remind-token'

/**
 * Prices are for whole units, while readings are in thousandths: 1_200_500 is 1.200,5 kWh.
 */
const submeter = { mode: 'SUBMETER', price_per_kwh_idr: 1500 }
const waterMeter = { mode: 'METERAN', price_per_m3_idr: 3500, fixed_idr: 5000 }

let app: TestApp
let unitId: string

// A1 has a token meter of its own, '111'. Tests that need a submeter or a water meter give it in
// the terms of the lease.
beforeEach(async () => {
  setAppClock(() => new Date('2026-03-05T03:00:00.000Z'))
  app = await testStore()
  const meter_json = JSON.stringify({ token_no: '111' })
  unitId = addRoom(app, { code: 'A1', meter_json, electricity_json: '{"mode":"TOKEN"}' })
})

// The clock is not part of `app`, so a new store alone would not undo a day that a test has set.
afterEach(() => setAppClock(undefined))

const card = () => app.core.rooms.detail(unitId).meters

/**
 * Unlike `save`, this takes the day, so a reading can lie in the past. It is noted as an opening
 * value whatever the entry page would ask for.
 */
const read = (takenOn: string, valueMilli: number, meter: 'LISTRIK' | 'AIR' = 'LISTRIK') =>
  writeMeterReading(app.app.store(), { unitId, meter, valueMilli, takenOn, context: 'MASUK' })

test('a round goes through one house after the other, and begins where the phone is', () => {
  const there = addLocation(app, { name: 'Melati 2' })
  const electricity_json = JSON.stringify(submeter)
  // The codes of the two houses alternate: sorted by code alone they would give 001, 006, 101,
  // 102.
  const rooms = [
    { code: '001', location_id: there },
    { code: '006' },
    { code: '101', floor: 2, location_id: there },
    { code: '102', floor: 2 },
  ]
  for (const room of rooms) addRoom(app, { ...room, electricity_json })
  const codes = () => app.core.meters.round().lines.map(({ roomCode }) => roomCode)
  expect(codes()).toEqual(['006', '102', '001', '101'])
  changeSetting(app.db, 'device.location', { locationId: there })
  expect(codes()).toEqual(['001', '101', '006', '102'])
})

// Electricity was last read on 20 January, before the lease began on 24 February, so this tenant
// still needs an opening value. Water was read on the first day, so its next value is already the
// monthly one for March.
test('each meter of a room is opened by itself', () => {
  const terms = { electricity: submeter, water: waterMeter }
  const { leaseId } = addBilledLease(app, unitId, { start_on: '2026-02-24' }, terms)
  read('2026-01-20', 1_200_500)
  read('2026-02-24', 9_000, 'AIR')
  expect(card().meters).toMatchObject([
    {
      meter: 'LISTRIK',
      title: 'Listrik: 1.200,5 kWh',
      details: 'Dicatat 20 Jan 2026 · isi angka awal penghuni baru',
    },
    { meter: 'AIR', title: 'Air: 9 m³', details: 'Dicatat 24 Feb 2026' },
  ])
  // The page of a new lease asks for it as well.
  expect(app.core.leases.page(leaseId).unreadMeters).toMatchObject([{ meter: 'LISTRIK' }])
  const { entry } = app.core.meters
  expect(entry(unitId, 'LISTRIK')).toMatchObject({
    title: 'Angka awal meteran',
    context: 'MASUK',
    lines: [{ meter: 'LISTRIK', details: 'Sari Wijaya · Lantai 1 · Rp1.500/kWh' }],
  })
  expect(entry(unitId, 'AIR')).toMatchObject({
    title: 'Meteran Maret 2026',
    context: 'BULANAN',
    lines: [
      {
        meter: 'AIR',
        details: 'Sari Wijaya · Lantai 1 · Rp3.500/m³ + beban Rp5.000',
        lastText: 'Bulan lalu 9 m³ (24 Feb 2026)',
      },
    ],
  })
  expect(app.core.meters.round().lines).toHaveLength(2)
})

// The lease began in August 2025. Moving only the start of its bills to 10 March 2026 changes what
// is asked for: the value billed last, instead of that of moving in. April then takes 1_300_000 -
// 1_200_000 = 100_000, and March has no line for electricity.
test('who has lived there since before the app is asked for a first value, from which they pay', () => {
  const start = { start_on: '2025-08-10' }
  const { leaseId, scheduleId } = addBilledLease(app, unitId, start, { electricity: submeter })
  const unread = (details: string) =>
    expect(app.core.leases.page(leaseId).unreadMeters).toMatchObject([
      { meter: 'LISTRIK', details },
    ])
  unread('Isi angka awal saat penghuni masuk')
  app.db.execute("UPDATE bill_schedules SET start_on = '2026-03-10'")
  unread('Isi angka yang terakhir ditagih')
  const { entry, save } = app.core.meters
  const type = (valueMilli: number) =>
    save({ unitId, meter: 'LISTRIK', valueMilli, context: entry(unitId, 'LISTRIK').context })
  type(1_200_000)
  expect(app.core.leases.page(leaseId).unreadMeters).toEqual([])
  setAppClock(() => new Date('2026-04-08T03:00:00.000Z'))
  type(1_300_000)
  const used = billsOf(app, scheduleId).flatMap(({ period, lines }) =>
    lines.flatMap(({ kind, qty_milli }) =>
      kind === 'ELECTRICITY' ? `${period} ${qty_milli}` : [],
    ),
  )
  expect(used).toEqual(['2026-04 100000'])
})

// The second value is smaller, yet it takes the place of the first as both are typed on 5 March.
// April counts from it: 1_250_000 - 1_200_000 = 50_000.
test('a mistyped opening value is put right on the same day', () => {
  const terms = { electricity: submeter }
  const { scheduleId } = addBilledLease(app, unitId, { start_on: '2026-03-04' }, terms)
  const { entry, save } = app.core.meters
  const type = (valueMilli: number) =>
    save({ unitId, meter: 'LISTRIK', valueMilli, context: entry(unitId, 'LISTRIK').context })
  type(12_000_000)
  type(1_200_000)
  setAppClock(() => new Date('2026-04-03T03:00:00.000Z'))
  type(1_250_000)
  const lines = billsOf(app, scheduleId).flatMap((bill) => bill.lines)
  expect(lines.filter(({ kind }) => kind === 'ELECTRICITY')).toMatchObject([{ qty_milli: 50_000 }])
})

test('who renewed is not read in as a new tenant', () => {
  const terms = { electricity: submeter }
  const old = { start_on: '2026-01-01', end_on: '2026-02-28', status: 'SELESAI' }
  const { leaseId } = addBilledLease(app, unitId, old, terms)
  read('2026-01-01', 100_000)
  // `prev_lease_id` ties the two leases into one tenancy. The reading of January therefore still
  // counts, and the next one is monthly although this lease is only four days old.
  const renewal = { start_on: '2026-03-01', prev_lease_id: leaseId }
  addBilledLease(app, unitId, renewal, terms)
  expect(card().meters).toMatchObject([{ details: 'Dicatat 1 Jan 2026' }])
  expect(app.core.meters.entry(unitId, 'LISTRIK').context).toBe('BULANAN')
})

test('a tenant is reminded once a day to top up', async () => {
  const { tokenReminder, recordTokenReminder, save } = app.core.meters
  expect(card()).toMatchObject({ canRemind: false, leaseToChange: null, token: { meterNo: '111' } })
  expect(() => recordTokenReminder(unitId, 'Halo')).toThrow('Kamar ini kosong')
  // A booking for April leaves the room empty today, so there is still nobody to remind.
  addLease(app, unitId, { status: 'DIPESAN', start_on: '2026-04-01' })
  expect(card().canRemind).toBe(false)

  // The number in the lease, '222', goes before the room's '111'.
  const electricity = { mode: 'TOKEN', meter_no: '222' }
  const start = { start_on: '2026-02-01' }
  const { leaseId, customerId } = addBilledLease(app, unitId, start, { electricity })
  updateRow(app.db, 'customers', { phone: '0812-3456-7890' }, 'id = ?', [customerId])
  save({ unitId, meter: 'TOKEN_KWH', valueMilli: 12_500 })
  expect(card()).toMatchObject({
    canRemind: true,
    leaseToChange: leaseId,
    token: { meterNo: '222', leftText: 'Sisa 12,5 kWh (5 Mar 2026)' },
  })
  expect(tokenReminder(unitId).text).toBe(
    'Halo Sari Wijaya, token listrik kamar A1 (nomor meter 222) sepertinya hampir habis. Silakan isi token supaya listrik tidak padam.',
  )
  recordTokenReminder(unitId, 'Halo')
  // The id is made from the lease and the day, so this updates the row of the first call. On 6
  // March the id differs and a second row is added.
  recordTokenReminder(unitId, 'Halo lagi')
  const reminders = () => app.db.select('SELECT * FROM customer_reminders')
  const reminder = { kind: 'KOS_TOKEN', ref_id: leaseId, due_at: '2026-03-05', status: 'SENT' }
  expect(reminders()).toMatchObject([{ ...reminder, message: 'Halo lagi' }])
  setAppClock(() => new Date('2026-03-06T03:00:00.000Z'))
  recordTokenReminder(unitId, 'Halo')
  expect(reminders()).toHaveLength(2)

  setAppClock(() => new Date('2026-03-07T03:00:00.000Z'))
  const core = app.core as unknown as CoreClient
  const chats: unknown[] = []
  // `push` returns the new length: the first chat gives false, as if it had not opened, and the
  // second true. Only the second may be recorded, which takes the rows from two to three.
  const openChat = async (...chat: unknown[]) => chats.push(chat) > 1
  await remindToken(core, unitId, openChat)
  expect(reminders()).toHaveLength(2)
  await remindToken(core, unitId, openChat)
  expect(reminders()).toHaveLength(3)
  expect(chats).toEqual(Array(2).fill(['0812-3456-7890', tokenReminder(unitId).text]))

  // Without the permission the call fails before it looks for a lease, hence another message than
  // for the empty room.
  signInAs(app, addStaff(app, 'GUDANG'))
  expect(card()).toMatchObject({ canOperate: false, canRemind: false, leaseToChange: null })
  expect(() => recordTokenReminder(unitId, 'Halo')).toThrow('Anda tidak memiliki akses')
})
