/*
 * Drives the meter round, the saving of readings and the bills that follow from them through a
 * real test store, with the clock held at one moment unless a test moves it. Each test starts with
 * room A1, billed by its electricity count, and types values in whole units that are stored as
 * thousandths. What was saved is then read back as the round, as the list of readings or as bill
 * lines. A second phone is played by changing the device code in the same store, so the order of
 * saves and phone changes matters.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { billsOf } from '../../../test/billing'
import { addBilledLease } from '../../../test/leases'
import { addLease, addRoom } from '../../../test/rooms'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import { insertRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { writeSetting } from '../../store/settings'
import { updateSyncSettings } from '../../store/sync-settings'
import { billedMeterUsages, checkMeterValue, listMeterRound } from '../meters/meter-round'
import {
  pickMeterReading,
  saveMeterReading,
  type TypedMeterReading,
  writeMeterReading,
} from '../meters/save-meter-reading'
import { listMeterReadings } from './meter-readings'

/**
 * A use of 800 costs 800 × 1,500 + 10,000 = 1,210,000; the fixed part is added once per bill line.
 */
const submeter = { mode: 'SUBMETER', price_per_kwh_idr: 1500, fixed_idr: 10_000 }
const electricity_json = JSON.stringify(submeter)
const waterMeter = { mode: 'METERAN', price_per_m3_idr: 3500 }

let app: TestApp
let unitId: string

beforeEach(async () => {
  // The clock has to stand before the store is made, so that the rows made along with it carry
  // this time too.
  setAppClock(() => new Date('2026-03-05T03:00:00.000Z'))
  app = await testStore()
  unitId = addRoom(app, { code: 'A1', electricity_json })
})

afterEach(() => setAppClock(undefined))

const round = () => listMeterRound(app.app.store())

/**
 * The given fields are spread last, so a test can override the room, the meter or the context.
 * Without a context the value counts as the monthly one.
 */
const save = (kwh: number, reading: Partial<TypedMeterReading> = {}) =>
  writeMeterReading(app.app.store(), {
    unitId,
    meter: 'LISTRIK',
    valueMilli: kwh * 1000,
    ...reading,
  })

/**
 * All readings that still stand, in the order taken and not just the latest, so that a test sees
 * replaced values disappear.
 */
const kwh = () =>
  listMeterReadings(app.db, [unitId], 'LISTRIK').map(({ valueMilli }) => valueMilli / 1000)

/** From here on this is another phone of the business. */
const usePhone = (deviceCode: string) => updateSyncSettings(app.db, { enabled: true, deviceCode })

test('the round has every meter that is billed by its count', () => {
  // Of the terms of its lease, whatever the room's own rule says.
  const leased = addRoom(app, { code: 'A2' })
  const terms = { electricity: submeter, water: waterMeter }
  const { leaseId } = addBilledLease(app, leased, { start_on: '2026-01-15' }, terms)
  const booked = addRoom(app, { code: 'A3', electricity_json })
  addLease(app, booked, { status: 'DIPESAN', start_on: '2026-04-01' }, { name: 'Budi' })
  addRoom(app, { code: 'A4', electricity_json: '{"price_per_kwh_idr":1500}' }) // no mode: in the rent
  addRoom(app, { code: 'A5', electricity_json, status: 'NONAKTIF' })
  addRoom(app, { code: 'A6' })
  save(100)
  // The value at moving in becomes `last` and the monthly one `current`; both are needed to see
  // that the round keeps them apart.
  save(5, { unitId: leased, context: 'MASUK', takenOn: '2026-01-15' })
  save(60, { unitId: leased })

  const electricity = { meter: 'LISTRIK', unitPriceIdr: 1500, fixedIdr: 10_000 }
  // Four entries for six rooms: A2 counts twice, for electricity and water, while A4, A5 and A6
  // drop out. A3 is only booked, so it shows the coming tenant's name but no lease.
  expect(round()).toMatchObject([
    { ...electricity, unit: { code: 'A1' }, leaseId: null, tenantName: null, isDone: true },
    {
      ...electricity,
      unit: { code: 'A2' },
      leaseId,
      tenantName: 'Sari Wijaya',
      last: { valueMilli: 5_000, context: 'MASUK' },
      current: { valueMilli: 60_000 },
      isDone: true,
    },
    { meter: 'AIR', unitPriceIdr: 3500, fixedIdr: 0, last: null, current: null, isDone: false },
    { unit: { code: 'A3' }, leaseId: null, tenantName: 'Budi', isDone: false },
  ])
  // This role is refused the whole round, not merely the saving.
  signInAs(app, addStaff(app, 'GUDANG'))
  expect(round).toThrow('Anda tidak memiliki akses')
})

test('a larger house takes no more queries', () => {
  // The spies still run the real queries and just count them; the counts are cleared before each
  // round so that the inserts between two rounds don't matter.
  const reads = [vi.spyOn(app.db, 'select'), vi.spyOn(app.db, 'selectOne')]
  const queries = () => {
    for (const read of reads) read.mockClear()
    round()
    return reads.reduce((sum, { mock }) => sum + mock.calls.length, 0)
  }
  const letRoom = (code: string) =>
    addBilledLease(app, addRoom(app, { code }), { start_on: '2026-01-15' }, { water: waterMeter })
  letRoom('B1')
  addRoom(app, { code: 'C1' })
  const before = queries()
  for (const floor of [2, 3, 4]) {
    letRoom(`B${floor}`)
    addRoom(app, { code: `C${floor}` })
  }
  // Three more let rooms and three more empty ones must not add a query, which a lookup per room
  // would.
  expect(queries()).toBe(before)
  // A1 with electricity and B1 to B4 with water; the C rooms have no meter that is billed.
  expect(round()).toHaveLength(5)
})

test('a value below the last one needs to be explained', () => {
  save(1_000, { context: 'MASUK' })
  expect(() => save(980)).toThrow(
    'Angka lebih kecil dari bulan lalu (1.000). Ketik ulang, atau pilih meteran diganti / berputar dari nol.',
  )
  // Moving out is held to the same rule as a monthly value, whereas moving in may start lower, as
  // the next save shows.
  expect(() => save(980, { context: 'KELUAR' })).toThrow('Angka lebih kecil')
  save(980, { context: 'MASUK' })
  save(120, { rollover: true })
  const last = () => listMeterReadings(app.db, [unitId]).at(-1)
  expect(last()).toMatchObject({ valueMilli: 120_000, rollover: true })
  // By now there is no need for it, and it would bill a whole round of the meter.
  save(990, { rollover: true })
  // 990 is above the 980 at moving in, so the flag is dropped although it was asked for.
  expect(last()).toMatchObject({ valueMilli: 990_000, rollover: false })
  // What is left on a prepaid meter goes down and up.
  save(50, { meter: 'TOKEN_KWH', context: 'KELUAR' })
  // The same fall from one value to a lower one with the same context is refused for the
  // electricity meter above.
  save(20, { meter: 'TOKEN_KWH', context: 'KELUAR' })
})

test('a replaced meter ends, begins and is read, in this order', () => {
  save(4_900, { context: 'MASUK' })
  const replace = (closing: number, opening: number, value: number) =>
    save(value, { replacement: { closingMilli: closing * 1000, openingMilli: opening * 1000 } })
  // Each refusal breaks one rule: the old meter can't end below its last value of 4,900, the new
  // one can't show less than it began with, and no value is negative.
  expect(() => replace(4_899, 0, 12)).toThrow('Angka tutup meteran lama lebih kecil')
  expect(() => replace(5_000, 13, 12)).toThrow('Angka sekarang lebih kecil dari angka buka')
  expect(() => replace(5_000, -1, 12)).toThrow('Angka meteran tidak valid')
  replace(5_000, 0, 12)
  // All three are written while the clock stands still, so this order holds because each reading
  // is stamped later than the one before it on that day.
  expect(kwh()).toEqual([4_900, 5_000, 0, 12])
  // Mistyped: it counts from where the new meter began.
  save(10)
  // Just the monthly value is replaced; the end of the old meter and the start of the new one
  // stay. 10 is compared with 0, not with 5,000 or the mistyped 12.
  expect(kwh()).toEqual([4_900, 5_000, 0, 10])
})

test('a wrong value of the month can be corrected, whichever phone read it', () => {
  save(1_000, { context: 'MASUK' })
  save(1_900)
  save(1_200)
  // 1,200 is accepted although it is below 1,900, because it takes the place of this phone's own
  // value for the month.
  expect(kwh()).toEqual([1_000, 1_200])
  usePhone('B2')
  // Its clock is more than a day behind.
  setAppClock(() => new Date('2026-03-03T03:00:00.000Z'))
  // The limit is 1,000 and not the 1,200 of the other phone, which is a value for the same month
  // and may itself be the wrong one.
  expect(() => save(999)).toThrow('Angka lebih kecil dari bulan lalu (1.000)')
  const kept = save(1_150)
  // Another phone's value is not replaced but kept beside it, and the new one sorts last in spite
  // of the late clock.
  expect(kwh()).toEqual([1_000, 1_200, 1_150])
  expect(round()).toMatchObject([
    {
      last: { valueMilli: 1_000_000 },
      current: { id: kept },
      conflicts: [{ valueMilli: 1_200_000 }, { valueMilli: 1_150_000 }],
      isDone: false,
    },
  ])

  pickMeterReading(app.app.store(), kept)
  expect(round()).toMatchObject([{ current: { id: kept }, conflicts: [], isDone: true }])
  // The 1,900 is not in the log entry, since it had already been replaced before anybody had to
  // choose.
  expect(activityLog(app, { action: 'KOS_METER_PICK' })).toMatchObject([
    { entity_id: kept, after: { kept: 1_150_000, removed: [1_200_000] } },
  ])
  const removed = app.db.select<Row<'kos_meter_readings'>>(
    'SELECT * FROM kos_meter_readings WHERE deleted_at IS NOT NULL',
  )
  // Removing a reading marks the row instead of deleting it, and its change must be stamped later
  // than its creation even though this phone's clock is two days behind.
  expect(removed.every((row) => row.version === 2 && row.updated_at > row.created_at)).toBe(true)
  signInAs(app, addStaff(app, 'PETUGAS'))
  expect(() => pickMeterReading(app.app.store(), kept)).toThrow('Anda tidak memiliki akses')
})

test('phones that read the same value agree', () => {
  save(1_200)
  usePhone('B2')
  const later = save(1_200)
  // Equal values are no conflict: nobody has to choose, and the later reading is the current one.
  expect(round()).toMatchObject([{ current: { id: later }, conflicts: [], isDone: true }])
})

test('the bill that waits for a reading follows it, and its correction', () => {
  const start = { start_on: '2026-01-15' }
  const { scheduleId } = addBilledLease(app, unitId, start, { electricity: submeter })
  save(100, { context: 'MASUK', takenOn: '2026-01-15' })
  const use = () => {
    // January is the tenant's first bill and takes no use, so February is the first one with an
    // electricity line that counts.
    const { status, lines } = billsOf(app, scheduleId).find(({ period }) => period === '2026-02')!
    const { qty_milli, amount_idr } = lines.find(({ kind }) => kind === 'ELECTRICITY')!
    return [status, qty_milli / 1000, amount_idr]
  }
  save(900)
  // 900 − 100 = 800 units, at 1,500 each plus 10,000. The correction to 190 leaves 90 units, or
  // 145,000.
  expect(use()).toEqual(['DRAFT', 800, 1_210_000])
  const own = save(190)
  expect(use()).toEqual(['DRAFT', 90, 145_000])
  usePhone('B2')
  save(180)
  // While two values differ the line holds the bill up with no use and no fixed part, so the
  // amount is 0 and not 10,000.
  expect(use()).toEqual(['WAITING_METER', 0, 0])
  pickMeterReading(app.app.store(), own)
  expect(use()).toEqual(['DRAFT', 90, 145_000])
})

test('the first bill after a renewal is the one that waits for the next reading', () => {
  const terms = { electricity: submeter }
  const old = { start_on: '2026-01-15', end_on: '2026-03-14' }
  const { leaseId } = addBilledLease(app, unitId, old, terms)
  const renewal = { start_on: '2026-03-15', prev_lease_id: leaseId }
  const { scheduleId } = addBilledLease(app, unitId, renewal, terms)
  save(100, { context: 'MASUK', takenOn: '2026-01-15' })
  save(150)
  // From here the bills drawn up so far can't change. Otherwise 180 would correct the 150 instead
  // of counting for the next bill.
  app.db.execute("UPDATE bill_invoices SET status = 'ISSUED'")
  setAppClock(() => new Date('2026-03-12T03:00:00.000Z'))
  save(180)
  // The old lease was last billed for February, so the renewal's first bill in March already takes
  // use: 180 − 150 = 30. The reading is taken three days before the renewal begins.
  expect(billsOf(app, scheduleId)).toMatchObject([
    { period: '2026-03', lines: [{ kind: 'RENT' }, { kind: 'ELECTRICITY', qty_milli: 30_000 }] },
  ])
})

test('a picture is kept with its reading, or nothing is kept', async () => {
  writeSetting(app.db, 'kos', { meterPhotoRequired: true })
  const picture = Uint8Array.from([0xff, 0xd8, 0xff, 0xda, 1, 2, 3])
  const take = (valueMilli: number, photo?: Uint8Array) =>
    saveMeterReading(app.app.store(), { unitId, meter: 'LISTRIK', valueMilli }, photo)
  const files = () => app.app.phone.files.list('kos_photos')
  // An empty picture counts as none.
  await expect(take(5_000, new Uint8Array())).rejects.toThrow('Foto meteran wajib (setelan kos)')
  await expect(take(-1, picture)).rejects.toThrow('Angka meteran tidak valid')
  // The refused value came with a good picture, whose file must not stay behind without a reading.
  expect(await files()).toEqual([])
  const owner_id = await take(5_000, picture)
  const photos = app.db.select<Row<'kos_photos'>>('SELECT * FROM kos_photos')
  expect(photos).toMatchObject([{ owner_type: 'METER', owner_id, kind: 'LISTRIK' }])
  expect(await files()).toHaveLength(1)
  expect(app.db.selectOne('SELECT photo_id FROM kos_meter_readings')).toEqual({
    photo_id: photos[0]!.id,
  })
  // The value of a prepaid meter is accepted without a picture while the setting is on.
  save(7, { meter: 'TOKEN_KWH' })
})

test('a typed value is compared with what the bills of the lease charged', () => {
  const { db } = app
  const terms = { electricity: submeter }
  const start = { start_on: '2025-11-05' }
  const { leaseId, scheduleId: schedule_id, customerId } = addBilledLease(app, unitId, start, terms)
  // Writes a paid bill with one line straight into the tables; `line` comes last so that it can
  // turn the line into another kind or a closing one.
  const bill = (period: string, qty_milli: number, line: object = {}) => {
    const [from, to] = [`${period}-05`, `${period}-28`]
    const invoice = { ...newRow(), schedule_id, customer_id: customerId, number: period, period }
    const days = { period_from: from, period_to: to, due_on: from }
    insertRow(db, 'bill_invoices', { ...invoice, ...days, app: 'KOS', status: 'PAID' })
    const charge = { kind: 'ELECTRICITY', code: 'ELECTRICITY', label: '', source: 'AUTO' }
    const ref = { ref_type: 'kos_meter_reading', qty_milli, amount_idr: 0 }
    const { id: invoice_id } = invoice
    insertRow(db, 'bill_invoice_lines', { ...newRow(), invoice_id, ...charge, ...ref, ...line })
  }
  bill('2026-02', 120_000)
  bill('2025-12', 100_000)
  bill('2026-01', 80_000)
  bill('2026-01', 7, { detail_json: '{"closing":true}' })
  bill('2026-01', 7, { kind: 'WATER' })
  // Sorted by month although February was inserted first; the closing line and the water line,
  // both of 7, are left out.
  expect(billedMeterUsages(db, leaseId, 'LISTRIK')).toEqual([100_000, 80_000, 120_000])
  save(1_000, { context: 'MASUK', takenOn: '2025-11-05' })
  const check = checkMeterValue(app.app.store(), round()[0]!, 1_250_000)
  // 1,250 − 1,000 = 250 units cost 250 × 1,500 + 10,000 = 385,000. The three bills average 100,
  // and (300,000 + 60 × 250,000) / 600,000 = 25.5 is cut to 25, so 2.5 times the usual use.
  expect(check).toMatchObject({ usageMilli: 250_000, amountIdr: 385_000, spikeX10: 25 })
})
