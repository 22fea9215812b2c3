/*
 * Runs the whole path from a typed meter value to the electricity line of a bill or of a move-out
 * settlement, for one room that passes from tenant to tenant. A test signs leases, types values on
 * chosen days, refreshes the invoices and compares the resulting lines as text, so both the kWh
 * and the rupiah are pinned down. The tests share one app, one room and the app clock, which are
 * set up again before each of them. Helpers that take a day mostly move the clock there and leave
 * it there, so a lease, check or round that follows happens on the day of the last such call.
 * Settling somebody needs the notice first, then the closing check, then the settlement.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { addReading } from '../../../test/billed-leases'
import { billsOf } from '../../../test/billing'
import { newLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { addLocation, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { findRow } from '../../db/rows'
import { sharedIds } from '../../db/shared-ids'
import { updateSyncSettings } from '../../store/sync-settings'
import { addDays, type Day } from '../../values/days'
import { refreshAllKosInvoices } from '../billing/refresh-invoices'
import { listMeterReadings } from '../charges/meter-readings'
import { createLease } from '../leases/create-lease'
import type { NewLeaseInput } from '../leases/new-lease'
import { validateRenewal } from '../leases/renew-lease'
import { computeMoveOut } from '../move-out/compute-move-out'
import { validateMoveOutFinish } from '../move-out/finish-move-out'
import { loadKosUnit } from '../rooms/room-records'
import { meterRound, roomMeterEntry } from './meter-entry'
import { pickMeterReading, type TypedMeterReading, writeMeterReading } from './save-meter-reading'

/**
 * A use costs its kWh times 1500 plus 10,000 for the month: 80 kWh make 80 × 1500 + 10,000 =
 * 130,000, and a bill with 0 kWh still has 10,000.
 */
const electricity = { mode: 'SUBMETER', price_per_kwh_idr: 1500, fixed_idr: 10_000 }

let app: TestApp
let unitId: string

beforeEach(async () => {
  // The clock is set before the store and the room are made, so that nothing here depends on the
  // real date.
  atDay('2026-01-05')
  app = await testStore()
  unitId = addRoom(app, { code: 'A1', electricity_json: JSON.stringify(electricity) })
})
// The clock belongs to the module and not to the app of a test, so a day left in it would reach
// whatever runs next.
afterEach(() => setAppClock(undefined))

const store = () => app.app.store()

function atDay(day: Day) {
  // 03:00 UTC is between 10:00 and noon in the time zones of Indonesia, so the date is the same in
  // UTC and there.
  setAppClock(() => new Date(`${day}T03:00:00.000Z`))
}

/**
 * Does not move the clock: the lease is written on whatever day was set last, which may be weeks
 * before or after `startOn`. What is in `changes` wins over the defaults.
 */
const moveIn = (startOn: Day, changes: Partial<NewLeaseInput> = {}) =>
  createLease(store(), newLease(unitId, { startOn, electricity, ...changes })).leaseId

/**
 * Takes kWh and stores thousandths. The clock stays on `day` afterwards. The result identifies the
 * value, and `pickMeterReading` takes it to choose between conflicting ones.
 */
const read = (day: Day, kwh: number, more: Partial<TypedMeterReading> = {}) => {
  atDay(day)
  return writeMeterReading(store(), { unitId, meter: 'LISTRIK', valueMilli: kwh * 1000, ...more })
}

/** What the bills of a lease have for electricity by now. */
function usesOn(day: Day, leaseId: string) {
  atDay(day)
  // Rethrowing makes a lease whose bills cannot be refreshed fail the test, where the expected
  // lines might otherwise just be absent.
  refreshAllKosInvoices(store(), (error) => {
    throw error
  })
  // Bills hang on the schedule of a lease. A renewal has a lease of its own, so its bills have to
  // be asked for with the new id.
  const { schedule_id } = findRow(app.db, 'kos_leases', leaseId)!
  return billsOf(app, schedule_id!).flatMap(({ period, lines }) =>
    lines
      .filter(({ kind }) => kind === 'ELECTRICITY')
      .map(({ label, amount_idr }) => `${period} ${label} = ${amount_idr}`),
  )
}

/**
 * Writes the status straight into the table, past the checks of a real issue. From then on the
 * tests expect the use on these bills to stay as it is, and later values to go to later bills.
 */
const issueAll = () =>
  app.db.execute("UPDATE bill_invoices SET status = 'ISSUED' WHERE status IN ('DRAFT', 'READY')")

/**
 * The round as it stands on the day of the clock. With a single room in the house, the first line
 * is that room.
 */
const line = () => meterRound(store()).lines[0]!

/** With a check, and all that follows from it. */
function closeWith(leaseId: string, kwh: number) {
  // Needs the notice to be given before, as the check concerns the end of the lease. The value is
  // noted on the day of the clock but counts for the last day of the tenant.
  const checkId = app.core.inspections.start('KELUAR', leaseId)
  const itemId = sharedIds.inspectionItem(checkId, 'meter_listrik')
  app.core.inspections.changeItem(itemId, { meter: { valueMilli: kwh * 1000 } })
  app.core.inspections.finish(checkId)
}

function settle(leaseId: string) {
  const forfeit = { mode: 'NONE', amount: 0, reason: '' } as const
  // The choices are saved before finishing, with nothing added by hand and nothing forfeited, so
  // that the amounts come from the rent and the meter alone.
  app.core.moveOuts.save(leaseId, { manual: [], forfeit }, 'CASH')
  validateMoveOutFinish(store(), leaseId, { refundMethod: 'CASH', roomAfter: 'KOSONG' })
}

/** Somebody was there before, and left the room with this value. */
function leftWith(kwh: number, day: Day, readOn = day) {
  // This earlier tenant begins at 100 on 5 January. `day` is their last day and `readOn` the day
  // somebody types the closing value. The clock is left on `readOn`, which is when a following
  // `moveIn` is written down.
  const leaseId = moveIn('2026-01-05')
  read('2026-01-05', 100, { context: 'MASUK' })
  atDay(readOn)
  app.core.leases.giveNotice(leaseId, day)
  closeWith(leaseId, kwh)
  settle(leaseId)
}

const checkedIn = (leaseId: string, kwh: number) => {
  const checkId = app.core.inspections.start('MASUK', leaseId)
  const itemId = sharedIds.inspectionItem(checkId, 'meter_listrik')
  app.core.inspections.changeItem(itemId, { meter: { valueMilli: kwh * 1000 } })
  app.core.inspections.finish(checkId)
}

test('rooms of one number in two buildings are told apart', () => {
  const location_id = addLocation(app, { name: 'Kos Anggrek' })
  addRoom(app, { code: 'A1', location_id, electricity_json: JSON.stringify(electricity) })
  const details = meterRound(store()).lines.map((meter) => meter.details)
  // Both rooms are called A1, so without the name of the building the two lines of the round could
  // not be told from one another.
  expect(details.filter((text) => text.includes('Kos Anggrek'))).toHaveLength(1)
})

test('the value read at signing opens the use, also weeks before the tenant comes', () => {
  atDay('2026-02-10')
  const leaseId = moveIn('2026-03-01')
  // Three weeks before the lease begins, the room already asks for the value of moving in, since
  // the lease is signed.
  expect(roomMeterEntry(store(), unitId, 'LISTRIK').context).toBe('MASUK')
  read('2026-02-10', 100, { context: 'MASUK' })
  // Somebody goes through the empty rooms: that is no value of the tenant's first month.
  read('2026-02-25', 101)
  atDay('2026-03-02')
  expect(roomMeterEntry(store(), unitId, 'LISTRIK').context).toBe('BULANAN')
  // The next value has to follow 101, but the use still begins at 100: the 1 kWh between them is
  // carried as not yet billed. At 180 the bill therefore has 80 kWh and not 79.
  expect(line()).toMatchObject({ lastMilli: 101_000, unbilledMilli: 1_000, isDone: false })
  read('2026-03-28', 180)
  expect(usesOn('2026-03-28', leaseId)).toEqual(['2026-04 Listrik 100 → 180, 80 kWh = 130000'])
})

test('without an opening value the use begins with what the room showed last', () => {
  // Read in an empty room, with no lease to belong to. It becomes the beginning for Budi because
  // nothing is read when he comes: 220 − 160 = 60 kWh.
  read('2026-01-20', 160)
  const leaseId = moveIn('2026-02-01', { name: 'Budi' })
  atDay('2026-02-27')
  expect(line()).toMatchObject({ lastMilli: 160_000, isDone: false })
  read('2026-02-27', 220)
  expect(usesOn('2026-02-27', leaseId)).toEqual(['2026-03 Listrik 160 → 220, 60 kWh = 100000'])
})

test('who came before the closing value of the last tenant was read pays from that value on', () => {
  // The last day is 31 January, but 205 is typed on 3 February, when Budi's lease has already
  // begun. It still counts as the end of the earlier use, so he pays 280 − 205 = 75 kWh.
  leftWith(205, '2026-01-31', '2026-02-03')
  const budi = moveIn('2026-02-01', { name: 'Budi', phone: '0812' })
  read('2026-02-27', 280)
  expect(usesOn('2026-02-27', budi)).toEqual(['2026-03 Listrik 205 → 280, 75 kWh = 122500'])
})

test('in an empty room a value has to follow that of the month before', () => {
  read('2026-02-01', 1_600)
  read('2026-03-01', 1_605)
  atDay('2026-03-02')
  // During March the value to follow is still the 1,600 of February, so that the 1,605 can be
  // typed again. In April it is 1,605, and 161, with a digit missing, is refused.
  expect(line()).toMatchObject({ lastMilli: 1_600_000, currentText: '1.605 kWh' })
  expect(() => read('2026-04-01', 161)).toThrow('Angka lebih kecil dari bulan lalu (1.605)')
})

test('one value ends all bills that wait for it, and is put right for all of them', () => {
  const leaseId = moveIn('2026-01-05')
  read('2026-01-05', 100, { context: 'MASUK' })
  // A bill without a value has the line at 0, even without the monthly charge. That comes with the
  // value.
  const waiting = 'Listrik (menunggu angka meteran) = 0'
  expect(usesOn('2026-03-03', leaseId)).toEqual([`2026-02 ${waiting}`, `2026-03 ${waiting}`])
  read('2026-03-03', 200)
  // The first waiting bill takes the whole use and the next one begins where it ended. With 200
  // that is 100 kWh = 160,000 and then 0 kWh = 10,000.
  const uses = (kwh: number) => [
    `2026-02 Listrik 100 → ${kwh}, ${kwh - 100} kWh = ${(kwh - 100) * 1500 + 10_000}`,
    `2026-03 Listrik ${kwh} → ${kwh}, 0 kWh = 10000`,
  ]
  expect(usesOn('2026-03-03', leaseId)).toEqual(uses(200))
  // The day after, 190 is below the 200 typed before and is still accepted, because it replaces
  // that value while the bills are not sent. What it returns is kept for picking it below.
  const own = read('2026-03-04', 190)
  expect(usesOn('2026-03-04', leaseId)).toEqual(uses(190))
  expect(line().isDone).toBe(true)
  // From here the app writes as another device. Its 195 does not replace the 190 but stands beside
  // it, and the room is not done until somebody picks one of the two.
  updateSyncSettings(app.db, { enabled: true, deviceCode: 'B2' })
  read('2026-03-04', 195)
  expect(line()).toMatchObject({ isDone: false, conflicts: [{}, {}] })
  pickMeterReading(store(), own)
  expect(usesOn('2026-03-04', leaseId)).toEqual(uses(190))
})

test('a mistyped value is put right although the next bill waits by now', () => {
  const leaseId = moveIn('2026-01-05')
  read('2026-01-05', 100, { context: 'MASUK' })
  read('2026-02-26', 1_500)
  expect(usesOn('2026-03-03', leaseId)).toHaveLength(2)
  // The round offers two ways on: a next value that follows 1,500, or a correction that only has
  // to follow the 100 before it. So 90 fails either way, while 150 is taken as the correction.
  expect(line()).toMatchObject({ lastMilli: 1_500_000, correction: { lastMilli: 100_000 } })
  expect(() => read('2026-03-03', 90)).toThrow('Angka lebih kecil')
  read('2026-03-03', 150)
  expect(usesOn('2026-03-03', leaseId)).toEqual([
    '2026-02 Listrik 100 → 150, 50 kWh = 85000',
    '2026-03 Listrik 150 → 150, 0 kWh = 10000',
  ])
})

test('a value that was mistyped on the last day of a lease is put right after its renewal', () => {
  // Three months from 5 January end on 4 April, the day on which 1,600 is typed. The correction
  // comes a day later, when the renewal already runs.
  const leaseId = moveIn('2026-01-05', { periodMonths: 3 })
  read('2026-01-05', 100, { context: 'MASUK' })
  read('2026-02-04', 150)
  usesOn('2026-02-04', leaseId)
  issueAll()
  read('2026-04-04', 1_600)
  const renewal = validateRenewal(store(), leaseId, { months: 1, depositTopUpIdr: 0 })
  atDay('2026-04-05')
  // The correction may go down to 150, the value of the last bill that was sent. It has to reach
  // across the renewal to find it.
  expect(line()).toMatchObject({ lastMilli: 1_600_000, correction: { lastMilli: 150_000 } })
  read('2026-04-05', 160)
  const uses = [...usesOn('2026-04-05', leaseId), ...usesOn('2026-04-05', renewal.leaseId)]
  // Left out is the February bill, sent with 100 → 150. The corrected 160 ends March on the old
  // schedule and opens April on the new one.
  expect(uses.slice(1)).toEqual([
    '2026-03 Listrik 150 → 160, 10 kWh = 25000',
    '2026-04 Listrik 160 → 160, 0 kWh = 10000',
  ])
})

test('a meter that was taken for a new one by mistake is the old one again', () => {
  const leaseId = moveIn('2026-01-05')
  read('2026-01-05', 2_400, { context: 'MASUK' })
  // Says that the old meter stopped at 2,400 and a new one began at 0. The use becomes (2,400 −
  // 2,400) + (246 − 0) = 246 kWh, although only the last digit of 2,460 was missing.
  const replacement = { closingMilli: 2_400_000, openingMilli: 0 }
  read('2026-02-03', 246, { replacement })
  expect(usesOn('2026-02-03', leaseId)).toEqual([
    '2026-02 Listrik 2.400 → 246, 246 kWh (meteran diganti) = 379000',
  ])
  const [bill] = app.core.bills.list('2026-02').cards
  expect(bill).toMatchObject({ status: 'CHECK' })
  expect(line()).toMatchObject({ lastMilli: 2_400_000, newMeter: replacement })
  // Also when somebody sees it on the next day.
  read('2026-02-04', 2_460)
  expect(usesOn('2026-02-04', leaseId)).toEqual(['2026-02 Listrik 2.400 → 2.460, 60 kWh = 100000'])
  // The opening value and the corrected one. The wrong value and the replacement told with it are
  // gone, and do not stay behind as a third reading.
  expect(listMeterReadings(app.db, [unitId])).toHaveLength(2)
})

// The columns are the opening value, the wrong one typed as that of a new meter, what the old
// meter is said to have shown at its end, the right value, and the use. In the last row the right
// value equals that closing value: it has to count as 2,460 − 2,400 = 60 and not add the 246.
test.each([
  ['with an air conditioner', 2_400, 274, 2_400, 2_750, '2.400 → 2.750, 350 kWh = 535000'],
  ['of a young meter', 100, 16, 100, 160, '100 → 160, 60 kWh = 100000'],
  [
    'up to what the old one is said to show',
    2_400,
    246,
    2_460,
    2_460,
    '2.400 → 2.460, 60 kWh = 100000',
  ],
])('so it is for the use %s', (_, first, wrong, closing, right, use) => {
  const leaseId = moveIn('2026-01-05')
  read('2026-01-05', first, { context: 'MASUK' })
  read('2026-02-03', wrong, { replacement: { closingMilli: closing * 1000, openingMilli: 0 } })
  // Typed without a replacement on the same day. That alone takes back the new meter, since the
  // right value follows the first one.
  read('2026-02-03', right)
  expect(usesOn('2026-02-04', leaseId)).toEqual([`2026-02 Listrik ${use}`])
})

test('a young meter that was replaced weeks before the round counts with the new one', () => {
  const leaseId = moveIn('2026-01-05')
  read('2026-01-05', 10, { context: 'MASUK' })
  read('2026-02-01', 80)
  usesOn('2026-02-01', leaseId)
  issueAll()
  // 130 is more than 80, so the numbers alone would pass for 50 kWh. With the replacement in
  // between it is (95 − 80) + (130 − 0) = 145 kWh.
  read('2026-02-10', 1, { replacement: { closingMilli: 95_000, openingMilli: 0 } })
  read('2026-03-02', 130)
  expect(usesOn('2026-03-02', leaseId).at(-1)).toBe(
    '2026-03 Listrik 80 → 130, 145 kWh (meteran diganti) = 227500',
  )
})

test('what was mistyped on a new meter is put right although the next bill waits by now', () => {
  const leaseId = moveIn('2026-01-05')
  read('2026-01-05', 2_300, { context: 'MASUK' })
  read('2026-02-01', 2_400)
  usesOn('2026-02-01', leaseId)
  issueAll()
  read('2026-02-26', 450, { replacement: { closingMilli: 2_480_000, openingMilli: 0 } })
  usesOn('2026-04-03', leaseId)
  // Put right is the value on the new meter, so the least it may be is the 0 at which that meter
  // began, not the 2,400 of the old one.
  expect(line().mistyped!.lastMilli).toBe(0)
  // `mistypedMilli` names the value that is wrong. The replacement told with it stays: (2,480 −
  // 2,400) + (90 − 0) = 170 kWh.
  read('2026-04-03', 90, { mistypedMilli: 450_000 })
  expect(usesOn('2026-04-03', leaseId).slice(1)).toEqual([
    '2026-03 Listrik 2.400 → 90, 170 kWh (meteran diganti) = 265000',
    '2026-04 Listrik 90 → 90, 0 kWh = 10000',
  ])
})

test('a new meter that one phone noted before another one checked the tenant in is not their use', () => {
  const phone = (deviceCode: string) => updateSyncSettings(app.db, { enabled: true, deviceCode })
  phone('A1')
  read('2026-01-20', 2_300)
  const budi = moveIn('2026-02-10')
  read('2026-02-11', 3, { replacement: { closingMilli: 2_300_000, openingMilli: 0 } })
  phone('B2')
  atDay('2026-02-12')
  // The check of the other phone says 5, a day after the new meter was noted. The use begins
  // there, so the change of meter lies before it: 40 − 5 = 35 kWh, without the mark of a replaced
  // meter.
  checkedIn(budi, 5)
  phone('A1')
  read('2026-03-04', 40)
  expect(usesOn('2026-03-08', budi)).toEqual(['2026-03 Listrik 5 → 40, 35 kWh = 62500'])
})

test('a value that was mistyped and billed is put right as a new meter', () => {
  const leaseId = moveIn('2026-01-05')
  read('2026-01-05', 1_300, { context: 'MASUK' })
  read('2026-02-01', 1_910)
  usesOn('2026-02-01', leaseId)
  issueAll()
  atDay('2026-02-04')
  // The bill with 1,910 is sent, so the value can no longer be corrected. What remains is to go on
  // from it as if the meter had been replaced.
  expect(line()).toMatchObject({ mistyped: null, isLastBilled: true })
  // The closing value equals the billed 1,910, so nothing is added for the old meter, and counting
  // begins again at 1,610: 1,920 − 1,610 = 310 kWh.
  read('2026-02-04', 1_630, { replacement: { closingMilli: 1_910_000, openingMilli: 1_610_000 } })
  read('2026-03-02', 1_920)
  expect(usesOn('2026-03-02', leaseId).at(-1)).toBe(
    '2026-03 Listrik 1.910 → 1.920, 310 kWh (meteran diganti) = 475000',
  )
})

test('a room stays done for two weeks after its bill went out, unless the next one waits', () => {
  const leaseId = moveIn('2026-01-05')
  read('2026-01-05', 100, { context: 'MASUK' })
  read('2026-02-01', 150)
  usesOn('2026-02-05', leaseId)
  issueAll()
  expect(line().isDone).toBe(true)
  // Fifteen days after the value of 1 February the room has to be read again, though no new bill
  // was refreshed since.
  atDay('2026-02-16')
  expect(line().isDone).toBe(false)
  read('2026-02-25', 190)
  usesOn('2026-03-04', leaseId)
  // Done through the 190 of 25 February, which the March bill uses. `lastMilli` stays at 150, the
  // value with which that bill begins.
  expect(line()).toMatchObject({ isDone: true, lastMilli: 150_000 })
})

test('who left and is settled late pays up to the last day, while the next tenant uses the meter', () => {
  const sari = moveIn('2026-01-05', { periodMonths: 1 })
  read('2026-01-05', 100, { context: 'MASUK' })
  const budi = moveIn('2026-02-06', { name: 'Budi', phone: '0812' })
  read('2026-02-06', 150, { context: 'MASUK' })
  read('2026-03-04', 270)
  expect(usesOn('2026-03-04', budi)).toEqual(['2026-03 Listrik 150 → 270, 120 kWh = 190000'])

  // The clock stands on 4 March, a month after the last day of Sari and with Budi long in the
  // room. What follows has to land on 4 February all the same.
  app.core.leases.giveNotice(sari, '2026-02-04')
  const checkId = app.core.inspections.start('KELUAR', sari)
  const itemId = sharedIds.inspectionItem(checkId, 'meter_listrik')
  const note = (kwh: number) =>
    app.core.inspections.changeItem(itemId, { meter: { valueMilli: kwh * 1000 } })
  // A closing value lies between the 100 she began with and the 150 with which the next tenant
  // came. Today's 270 already contains his use.
  expect(() => note(270)).toThrow('Angka lebih besar dari 150 pada 6 Feb 2026')
  note(130)
  app.core.inspections.finish(checkId)
  expect(usesOn('2026-03-04', budi)).toEqual(['2026-03 Listrik 150 → 270, 120 kWh = 190000'])
  const { totals, warnings } = computeMoveOut(store(), sari)
  expect(warnings).toEqual([])
  // Sari pays 30 kWh plus the monthly charge, 55,000. The 20 kWh from 130 to 150 fall between the
  // two leases and are on neither account.
  expect(totals.lines.filter(({ kind }) => kind === 'USAGE')).toMatchObject([
    { label: 'Listrik 100 → 130, 30 kWh (sampai keluar)', amount: 55_000 },
  ])
  expect(loadKosUnit(app.db, unitId).status).not.toBe('KOSONG')
})

// She leaves on 28 February with 190, while 200 was read on 4 March. Who comes on 1 March begins
// at her closing value, 190. Who comes on 7 March begins at the later 200.
test.each([
  ['who comes at once', '2026-03-01', 'Listrik 190 → 270, 80 kWh = 130000'],
  ['who comes later', '2026-03-07', 'Listrik 200 → 270, 70 kWh = 115000'],
])('what was billed after the last day is given back, and paid by %s', (_, startOn, use) => {
  const sari = moveIn('2026-01-05')
  read('2026-01-05', 100, { context: 'MASUK' })
  for (const [day, kwh] of [
    ['2026-02-04', 150],
    ['2026-03-04', 200],
  ] as const) {
    read(day, kwh)
    usesOn(day, sari)
    issueAll()
  }
  // Only now somebody says that she has been gone since February.
  atDay('2026-03-08')
  app.core.leases.giveNotice(sari, '2026-02-28')
  const budi = moveIn(startOn, { name: 'Budi', phone: '0812' })
  closeWith(sari, 190)
  const { totals, notOwed, warnings } = computeMoveOut(store(), sari)
  expect(warnings).toEqual([])
  // Her sent bills reach 200, past the closing value, so the settlement has no use to add. It
  // gives back 200 − 190 = 10 kWh at 1500 each.
  expect(totals.lines.filter(({ kind }) => kind === 'USAGE')).toEqual([])
  expect(notOwed.filter(({ what }) => what === 'listrik')).toMatchObject([
    { usage: '10 kWh', amountIdr: 15_000 },
  ])
  expect(totals.lines.map(({ label }) => label)).toContain(
    'Tagihan A1-2603 tanpa sewa dan listrik sesudah 28 Feb',
  )
  settle(sari)
  const march = findRow(
    app.db,
    'bill_invoices',
    sharedIds.invoice(findRow(app.db, 'kos_leases', sari)!.schedule_id!, '2026-03'),
  )
  // March keeps 150 → 190, which is 40 kWh, with the monthly charge. The rent and the 10 kWh after
  // her last day are taken off the sent bill itself.
  expect(march?.subtotal_idr).toBe(40 * 1500 + 10_000)
  read('2026-04-01', 270)
  expect(usesOn('2026-04-05', budi)).toEqual([`2026-04 ${use}`])
})

test('the use of a bill that is cancelled after the next one went out is made up for once', () => {
  const leaseId = moveIn('2026-01-05')
  read('2026-01-05', 100, { context: 'MASUK' })
  const sendWith = (day: Day, kwh: number) => {
    read(day, kwh)
    const uses = usesOn(day, leaseId)
    issueAll()
    return uses.at(-1)
  }
  sendWith('2026-02-04', 150)
  sendWith('2026-03-04', 220)
  app.db.execute("UPDATE bill_invoices SET status = 'VOID' WHERE period = '2026-02'")
  // With February cancelled the count goes back to 100: 250 − 100 = 150 kWh, less the 70 that
  // March has billed, leaves 80. The May bill begins at 250 again, so nothing is made up for
  // twice.
  expect(sendWith('2026-04-04', 250)).toBe(
    '2026-04 Listrik 100 → 250, 80 kWh (70 kWh sudah ditagih) = 130000',
  )
  expect(sendWith('2026-05-04', 260)).toBe('2026-05 Listrik 250 → 260, 10 kWh = 25000')
})

// The room is read before the lease is written, on the same day. The 33.6 kWh since the last
// tenant left at 150 belong to nobody, whether or not a check at move-in repeats the value.
test.each([false, true])(
  'what the room showed in the morning opens the use of who comes at noon (checked: %s)',
  (isChecked) => {
    leftWith(150, '2026-01-31')
    read('2026-02-10', 183.6)
    const budi = moveIn('2026-02-10', { name: 'Budi', phone: '0812' })
    if (isChecked) checkedIn(budi, 183.6)
    read('2026-03-04', 220)
    expect(usesOn('2026-03-08', budi)).toEqual(['2026-03 Listrik 183,6 → 220, 36,4 kWh = 64600'])
  },
)

test('who signed before is read on the first day for no bill', () => {
  leftWith(150, '2026-01-31')
  const budi = moveIn('2026-02-10', { name: 'Budi', phone: '0812' })
  // Typed without saying that it is the value of moving in. On the first day it opens the use
  // anyway, and the second one replaces it although it is lower.
  read('2026-02-10', 190)
  read('2026-02-10', 183.6)
  expect(line()).toMatchObject({ isDone: true, currentText: '183,6 kWh' })
  read('2026-03-04', 220)
  expect(usesOn('2026-03-08', budi)).toEqual(['2026-03 Listrik 183,6 → 220, 36,4 kWh = 64600'])
})

test.each([
  ['nothing', undefined],
  ['the check at move-in', 220],
])('two weeks after somebody came, %s opens their use', (_, checked) => {
  leftWith(160, '2026-01-31')
  const budi = moveIn('2026-02-01', { name: 'Budi', phone: '0812' })
  const contextOn = (day: Day) => {
    atDay(day)
    return roomMeterEntry(store(), unitId, 'LISTRIK').context
  }
  // The fourteenth day after the start still takes an opening value, the fifteenth does not. From
  // then on the use begins at the 160 of the last tenant.
  expect([contextOn('2026-02-15'), contextOn('2026-02-16')]).toEqual(['MASUK', 'BULANAN'])
  atDay('2026-02-20')
  if (checked) checkedIn(budi, checked)
  expect(contextOn('2026-02-26')).toBe('BULANAN')
  expect(usesOn('2026-02-26', budi)).toEqual(['2026-03 Listrik (menunggu angka meteran) = 0'])
  const { lastMilli, unbilledMilli } = line()
  // Holds for a last value of 160 with nothing unbilled, and as well for 220 with 60 unbilled: 240
  // − 220 + 60 = 80. The round has to foresee the same use as the bill.
  expect(240_000 - lastMilli! + unbilledMilli).toBe(80_000)
  read('2026-02-26', 240)
  expect(usesOn('2026-02-26', budi)).toEqual(['2026-03 Listrik 160 → 240, 80 kWh = 130000'])
})

// On 12 February the corrected value still comes within two weeks of moving in and opens the use
// itself. On 4 March it is too late for that, so the wrong value drops out and the use begins at
// the closing 150.
test.each<[string, Day, kwh: number, use: string]>([
  ['the tenant', '2026-02-12', 165, '165 → 220, 55'],
  ['the tenant', '2026-03-04', 220, '150 → 220, 70'],
  ['the empty room', '2026-03-04', 220, '150 → 220, 70'],
])('a value that was mistyped for %s is taken back on %s', (whose, later, kwh, use) => {
  leftWith(150, '2026-01-31')
  if (whose === 'the empty room') read('2026-02-05', 1_640)
  const budi = moveIn('2026-02-10', { name: 'Budi', phone: '0812' })
  if (whose === 'the tenant') read('2026-02-10', 1_640, { context: 'MASUK' })
  // Naming the mistyped value lifts the limit it set, but not that of the 150 before it.
  expect(() => read(later, 100, { mistypedMilli: 1_640_000 })).toThrow('Angka lebih kecil')
  read(later, kwh, { mistypedMilli: 1_640_000 })
  read('2026-03-04', 220)
  expect(usesOn('2026-03-08', budi)).toEqual([expect.stringContaining(`Listrik ${use} kWh`)])
})

test('a new house loses none of the use since its meters were first read', () => {
  atDay('2026-03-05')
  // She has lived there since June and her bills here begin on 10 April. What she used before the
  // first value was settled outside the app.
  const sari = moveIn('2025-06-10', { billingStartOn: '2026-04-10' })
  read('2026-03-06', 1_000)
  // Mistyped, it is put right at once, and nobody has to say what happened to the meter.
  expect(line()).toMatchObject({ isDone: true, lastMilli: null })
  read('2026-03-06', 100)
  atDay('2026-03-07')
  expect(line()).toMatchObject({ isDone: true, lastMilli: 100_000, currentText: '100 kWh' })
  for (const [day, kwh] of [
    ['2026-04-01', 200],
    ['2026-05-01', 300],
    ['2026-06-01', 400],
  ] as const) {
    read(day, kwh)
    usesOn(addDays(day, 6), sari)
    issueAll()
  }
  // The 200 of 1 April ends no bill with electricity. The first such bill therefore reaches back
  // to the first value, 100, and has 300 − 100 = 200 kWh.
  expect(usesOn('2026-06-08', sari)).toEqual([
    '2026-05 Listrik 100 → 300, 200 kWh = 310000',
    '2026-06 Listrik 300 → 400, 100 kWh = 160000',
  ])
})

test('who is entered late has paid what they used until then, also after somebody else', () => {
  leftWith(500, '2026-02-10')
  atDay('2026-04-01')
  const budi = moveIn('2026-02-20', { name: 'Budi', phone: '0812', billingStartOn: '2026-04-20' })
  // The closing 500 is older than the day Budi came, and he has paid for the time up to 20 April.
  // So the page asks for the value he was last billed with, and 750 opens his use instead of 500.
  expect(app.core.leases.page(budi).unreadMeters).toMatchObject([
    { details: 'Dicatat 10 Feb 2026 · isi angka yang terakhir ditagih' },
  ])
  read('2026-04-01', 750)
  expect(app.core.leases.page(budi).unreadMeters).toEqual([])
  read('2026-05-18', 900)
  expect(usesOn('2026-05-18', budi)).toContain('2026-05 Listrik 750 → 900, 150 kWh = 235000')
})

test('who is entered late begins with what was read last while the room counted as empty', () => {
  leftWith(500, '2026-02-10')
  // These two are read after his start, but before anybody has entered his lease. The later one,
  // 650, counts as his beginning, so the page asks for nothing.
  read('2026-02-28', 530)
  read('2026-03-28', 650)
  atDay('2026-04-01')
  const budi = moveIn('2026-02-20', { name: 'Budi', phone: '0812', billingStartOn: '2026-04-20' })
  expect(app.core.leases.page(budi).unreadMeters).toEqual([])
  read('2026-05-18', 780)
  expect(usesOn('2026-05-18', budi)).toContain('2026-05 Listrik 650 → 780, 130 kWh = 205000')
})

test('a first value that was mistyped is put right in the next days', () => {
  atDay('2026-03-05')
  const sari = moveIn('2025-06-10', { billingStartOn: '2026-04-10' })
  read('2026-03-06', 1_000)
  atDay('2026-03-08')
  // There is no value before the first one, so the correction has no lower limit and 104 is taken
  // in place of 1,000.
  expect(line()).toMatchObject({ isDone: true, correction: { lastMilli: null } })
  read('2026-03-08', 104)
  read('2026-05-01', 300)
  expect(usesOn('2026-05-07', sari)).toEqual(['2026-05 Listrik 104 → 300, 196 kWh = 304000'])
})

test('a bill that waited for the first value of a meter has the monthly charge', () => {
  atDay('2026-03-05')
  const sari = moveIn('2026-02-07')
  expect(usesOn('2026-03-05', sari)).toEqual(['2026-03 Listrik (menunggu angka meteran) = 0'])
  // Nothing was read before, so this value both opens and ends the waiting bill: 0 kWh, but the
  // 10,000 of the month. The next bill goes on from 100.
  read('2026-03-06', 100)
  expect(usesOn('2026-03-06', sari)).toEqual(['2026-03 Listrik 100 → 100, 0 kWh = 10000'])
  issueAll()
  read('2026-04-04', 170)
  expect(usesOn('2026-04-04', sari)).toContain('2026-04 Listrik 100 → 170, 70 kWh = 115000')
})

test('a closing value that comes after the first bill of the next tenant is made up for', () => {
  const sari = moveIn('2026-01-05', { periodMonths: 1 })
  read('2026-01-05', 100, { context: 'MASUK' })
  const budi = moveIn('2026-02-06', { name: 'Budi', phone: '0812' })
  read('2026-03-04', 270)
  // Nobody read the meter when Budi came and Sari has no closing value yet, so his bill reaches
  // back to her 100 and contains her use as well.
  expect(usesOn('2026-03-04', budi)).toEqual(['2026-03 Listrik 100 → 270, 170 kWh = 265000'])
  issueAll()
  app.core.leases.giveNotice(sari, '2026-02-04')
  closeWith(sari, 130)
  const { totals } = computeMoveOut(store(), sari)
  expect(totals.lines.filter(({ kind }) => kind === 'USAGE')).toMatchObject([
    { label: 'Listrik 100 → 130, 30 kWh (sampai keluar)' },
  ])
  read('2026-04-04', 350)
  // Her settlement has billed 100 → 130, which his sent bill had too. His next one has 350 − 270 =
  // 80 kWh less those 30. The one after it takes off nothing more.
  const april = '2026-04 Listrik 270 → 350, 50 kWh (30 kWh sudah ditagih) = 85000'
  expect(usesOn('2026-04-04', budi).at(-1)).toBe(april)
  issueAll()
  read('2026-05-04', 360)
  expect(usesOn('2026-05-04', budi).at(-1)).toBe('2026-05 Listrik 350 → 360, 10 kWh = 25000')
})

/**
 * The old meter ended at 5,100 and the new one began at 0. From 5,000 to 20 that is 100 + 20 = 120
 * kWh.
 */
const newMeter = { closingMilli: 5_100_000, openingMilli: 0 }

test.each([undefined, newMeter])(
  'a new meter on a bill that is cancelled counts once, also when it is told again: %j',
  (replacement) => {
    const sari = moveIn('2026-01-05')
    read('2026-01-05', 5_000, { context: 'MASUK' })
    read('2026-02-03', 20, { replacement: newMeter })
    expect(usesOn('2026-02-03', sari)).toEqual([
      '2026-02 Listrik 5.000 → 20, 120 kWh (meteran diganti) = 190000',
    ])
    issueAll()
    app.db.execute("UPDATE bill_invoices SET status = 'VOID' WHERE period = '2026-02'")
    atDay('2026-03-03')
    // The cancelled bill leaves its 120 kWh unbilled, while the next value follows the 20 on the
    // new meter.
    expect(line()).toMatchObject({ lastMilli: 20_000, unbilledMilli: 120_000 })
    // Told a second time, the same replacement must not add its 100 kWh again: 100 + 110 = 210
    // either way. Without one, the argument is undefined and `read` takes its empty default.
    read('2026-03-03', 110, replacement && { replacement })
    expect(usesOn('2026-03-03', sari).at(-1)).toBe(
      '2026-03 Listrik 5.000 → 110, 210 kWh (meteran diganti) = 325000',
    )
  },
)

test('a new meter counts once in months that were paid before the house had the app', () => {
  const sari = moveIn('2025-06-10', { billingStartOn: '2026-03-10' })
  read('2026-01-06', 5_000)
  read('2026-02-01', 20, { replacement: newMeter })
  read('2026-03-01', 110)
  read('2026-04-01', 200)
  // Her bills begin on 10 March, so the values from before end none of them. April reaches from
  // 5,000 to 200 over the change: 100 + 200 = 300 kWh.
  expect(usesOn('2026-04-08', sari)).toEqual([
    '2026-04 Listrik 5.000 → 200, 300 kWh (meteran diganti) = 460000',
  ])
})

test('no value has to follow what another phone read for a bill that was out', () => {
  const sari = moveIn('2026-01-05')
  read('2026-01-05', 100, { context: 'MASUK' })
  read('2026-02-04', 150)
  usesOn('2026-02-04', sari)
  issueAll()
  const late = { lease_id: sari, period: '2026-02', device_code: 'B2' }
  // A reading of another device for February, whose bill is already sent with 150. It changes
  // neither the value to follow nor the unbilled use, so 190 is accepted below although it is less
  // than 1,510.
  addReading(app, unitId, '2026-02-05', 1_510, late)
  atDay('2026-03-04')
  expect(line()).toMatchObject({ lastMilli: 150_000, unbilledMilli: 0 })
  app.core.leases.giveNotice(sari, '2026-03-04')
  closeWith(sari, 190)
  expect(computeMoveOut(store(), sari).totals.lines.map(({ label }) => label)).toContain(
    'Listrik 150 → 190, 40 kWh (sampai keluar)',
  )
})

test('a late check follows what was read until the last day, whatever the next tenant showed', () => {
  const sari = moveIn('2026-01-05')
  read('2026-01-05', 100, { context: 'MASUK' })
  app.core.leases.giveNotice(sari, '2026-02-24')
  moveIn('2026-02-27', { name: 'Dewi', phone: '0812' })
  read('2026-02-27', 180, { context: 'MASUK' })
  // The check begins on 1 March but counts for 24 February. Its lower limit is therefore her own
  // 100, and not the 180 with which Dewi came three days after that.
  atDay('2026-03-01')
  const checkId = app.core.inspections.start('KELUAR', sari)
  const row = app.core.inspections.page(checkId).rows.find(({ code }) => code === 'meter_listrik')
  expect(row?.meter).toMatchObject({
    lastText: 'Terakhir 100 (5 Jan 2026)',
    lowestMilli: 100_000,
  })
})
