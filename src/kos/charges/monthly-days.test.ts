/*
 * Checks how charges with a monthly price are counted by the day when they start or stop after the
 * bill for those days has gone out. Each test moves the clock, changes a car or the water rule,
 * and lets `sendOn` plan and issue the bills. An issued bill stays as it is, so the difference has
 * to appear on the next one, and the bill after that must not repeat it. The steps therefore have
 * to run in date order.
 */
import { beforeEach, expect, test } from 'vitest'
import { addRunningLease } from '../../../test/billed-leases'
import { newLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { resolveCurrentLocationId } from '../../store/locations'
import { changeSetting } from '../../store/settings'
import type { Day } from '../../values/days'
import { refreshAllKosInvoices } from '../billing/refresh-invoices'
import { saveFeeCatalogEntry } from '../fees/fee-catalog'
import { changeUtilityMode } from '../meters/change-utility-mode'
import { loadRenewalOf } from '../tenancies/lease-records'
import { chargesToSettle } from './charges-to-settle'

let store: TestApp
let unitId: string

beforeEach(async () => {
  at('2025-01-05')
  store = await testStore()
  unitId = addRoom(store, { code: 'A-1' })
})

const at = (day: Day) => setAppClock(() => new Date(`${day}T03:00:00.000Z`))

/** Plans on a day, and sends all bills that are there to the tenants. */
function sendOn(day: Day) {
  at(day)
  // An error in planning is thrown on, so that it fails the test here instead of showing up as a
  // missing line later.
  refreshAllKosInvoices(store.app.store(), (error) => {
    throw error
  })
  // Issuing every draft closes it to later changes; without this step a change would simply alter
  // the bill itself.
  store.db.execute(
    "UPDATE bill_invoices SET status = 'ISSUED', issued_at = ? WHERE status = 'DRAFT'",
    [`${day}T03:00:00.000Z`],
  )
}

/** What a bill has beside the rent, by its month. */
const linesOf = (period: string) =>
  store.db
    .select<{ label: string; amount_idr: number }>(
      `SELECT b.label, b.amount_idr FROM bill_invoices i
         JOIN bill_invoice_lines b ON b.invoice_id = i.id AND b.deleted_at IS NULL
       WHERE i.period = ? AND i.deleted_at IS NULL AND b.kind <> 'RENT' ORDER BY b.sort`,
      [period],
    )
    .map(({ label, amount_idr }) => [label, amount_idr])

/**
 * The price is for a full month and is split by days. The tests refer to the entry as
 * `parkir_mobil`, although just its label is given here.
 */
const priceParking = (amount: number) =>
  saveFeeCatalogEntry(store.app.store(), resolveCurrentLocationId(store.db), null, {
    label: 'Parkir mobil',
    amount,
    per: 'ITEM',
    unitLabel: 'mobil',
    quota: null,
    needsPlate: true,
    prorate: 'PRORATA',
    active: true,
  })

const park = (leaseId: string, from: Day) =>
  store.core.leases.addVehicle(
    leaseId,
    { feeCode: 'parkir_mobil', plate: 'B 1', kind: 'MOBIL', note: null },
    from,
  )

test('a car is paid for the days that it was there, whatever bills had gone out before', () => {
  priceParking(210_000)
  const { id } = addRunningLease(store.app, unitId, { start_on: '2025-01-05' })
  sendOn('2025-01-31')
  at('2025-02-03')
  const car = park(id, '2025-02-03')
  at('2025-02-18')
  store.core.leases.stopVehicle(car, '2025-02-18')
  sendOn('2025-02-28')
  // This bill went out on 31 January, before the car came.
  expect(linesOf('2025-02')).toEqual([])
  // Each period is split by its own length. 3 and 4 February belong to the one from 5 January with
  // 31 days: 210,000 × 2 / 31 = 13,548. 5 to 18 February are 14 of the next 28 days: 105,000.
  expect(linesOf('2025-03')).toEqual([
    ['Parkir mobil prorata 2 hari (B 1)', 13_548],
    ['Parkir mobil prorata 14 hari (B 1)', 105_000],
  ])
  sendOn('2025-03-31')
  expect(linesOf('2025-04')).toEqual([])
})

test('of a month whose bill was cancelled nothing is given back', () => {
  priceParking(210_000)
  const { id } = addRunningLease(store.app, unitId, { start_on: '2025-01-05' })
  const car = park(id, '2025-01-05')
  sendOn('2025-01-31')
  expect(linesOf('2025-02')).toEqual([['Parkir mobil (B 1)', 210_000]])
  // With the bill cancelled, the 210,000 was not charged, so the days after the 18th have nothing
  // to be returned from.
  store.db.execute("UPDATE bill_invoices SET status = 'VOID' WHERE period = '2025-02'")
  at('2025-02-18')
  store.core.leases.stopVehicle(car, '2025-02-18')
  sendOn('2025-02-28')
  expect(linesOf('2025-03')).toEqual([])
})

test('of a first period that is longer than a month no more comes back than was paid', () => {
  priceParking(220_000)
  changeSetting(store.db, 'kos', { dueRule: 'FIXED_DAY', fixedDay: 28 })
  at('2025-09-16')
  const { leaseId } = store.core.leases.create(newLease(unitId, { startOn: '2025-09-16' }))
  const car = park(leaseId, '2025-09-16')
  sendOn('2025-09-16')
  // The first period runs from 16 September to 27 October, 42 days, but costs one monthly price.
  expect(linesOf('2025-09')).toEqual([['Parkir mobil (B 1)', 220_000]])
  at('2025-10-20')
  store.core.leases.stopVehicle(car, '2025-10-20')
  sendOn('2025-10-25')
  const back = (days: number) => `Parkir mobil berhenti, kembali ${days} hari (B 1)`
  // 21 to 27 October are 7 days, counted at a thirtieth of the price: 220,000 × 7 / 30 = 51,333.
  expect(linesOf('2025-10')).toEqual([[back(7), -51_333]])
  // Another phone had noted that it left long before.
  const noted = "to_on = '2025-09-24', updated_at = '2025-11-01T03:00:00.000Z'"
  store.db.execute(`UPDATE kos_lease_vehicles SET ${noted}`)
  sendOn('2025-11-25')
  // From 25 September 33 days are unused, worth 242,000 and so capped at the 220,000 paid. 7 days
  // and 51,333 were returned before, which leaves 26 days and 168,667.
  expect(linesOf('2025-11')).toEqual([[back(26), 51_333 - 220_000]])
  // Nobody has paid the first bill after all.
  store.db.execute("UPDATE bill_invoices SET status = 'VOID' WHERE period = '2025-09'")
  sendOn('2025-12-25')
  // With the first bill cancelled both returns lose their ground, so all 33 days and the full
  // 220,000 are charged back.
  expect(linesOf('2025-12')).toEqual([['Parkir mobil prorata 33 hari (B 1)', 220_000]])
})

test('a fixed price for water counts from the day on which it holds, and to the last one', async () => {
  const water = { mode: 'TETAP', amount_idr: 31_000, per: 'UNIT' }
  const { id } = addRunningLease(store.app, unitId, { start_on: '2025-01-01' })
  sendOn('2025-01-01')
  const change = async (on: Day, rule: object) => {
    at(on)
    const way = { leaseId: id, utility: 'water', on, rule, reading: null } as const
    await changeUtilityMode(store.app.store(), { ...way, tokenLeftMilli: null, reason: null })
  }
  await change('2025-01-22', water)
  sendOn('2025-01-30')
  // February is charged in full, and 22 to 31 January follow as 10 of 31 days. The day of the
  // change counts.
  expect(linesOf('2025-02')).toEqual([
    ['Air (biaya tetap)', 31_000],
    ['Air (biaya tetap) prorata 10 hari', 10_000],
  ])
  sendOn('2025-02-28')
  await change('2025-03-11', { mode: 'TERMASUK' })
  // March was billed in full and 11 March is the first day without the fixed price: 21 of 31 days.
  // Settling the lease now would give the same amount as the next bill.
  expect(chargesToSettle(store.db, id).map(({ amountIdr }) => amountIdr)).toEqual([-21_000])
  sendOn('2025-03-30')
  expect(linesOf('2025-04')).toEqual([['Air (biaya tetap) berhenti, kembali 21 hari', -21_000]])
  sendOn('2025-04-30')
  expect(linesOf('2025-05')).toEqual([])
})

test('where all is due on one day, a month is counted over both leases of a tenant who renews in it', async () => {
  priceParking(210_000)
  changeSetting(store.db, 'kos', { dueRule: 'FIXED_DAY', fixedDay: 1 })
  at('2025-01-10')
  const vehicles = ['B 2', 'B 3'].map((plate) => ({
    feeCode: 'parkir_mobil',
    plate,
    kind: 'MOBIL',
    note: null,
  }))
  // One car comes from the fee and two from the vehicles, yet the bill shows two: the fee is not
  // charged on top.
  const fees = [{ code: 'parkir_mobil', qty: 1 }]
  const month = { startOn: '2025-01-10', periodMonths: 1, vehicles, fees }
  const { leaseId } = store.core.leases.create(newLease(unitId, month))
  sendOn('2025-02-01')
  expect(linesOf('2025-02')).toEqual([['Parkir mobil × 2 (B 2, B 3)', 420_000]])
  at('2025-02-05')
  store.core.leases.renew(leaseId, { months: 1, depositTopUpIdr: 0 })
  // The changes below are made on the renewal, while February was billed on the old lease.
  const { id } = loadRenewalOf(store.db, leaseId)!

  at('2025-02-12')
  park(id, '2025-02-12')
  // The renewal has its own rows for the cars, so the one to stop is looked up by plate under the
  // new lease.
  const [leaving] = store.db.select<{ id: string }>(
    "SELECT id FROM kos_lease_vehicles WHERE lease_id = ? AND plate = 'B 2'",
    [id],
  )
  store.core.leases.stopVehicle(leaving!.id, '2025-02-12')
  const rule = { mode: 'TETAP', amount_idr: 56_000, per: 'UNIT' } as const
  const way = { leaseId: id, utility: 'water', on: '2025-02-12', rule, reading: null } as const
  await changeUtilityMode(store.app.store(), { ...way, tokenLeftMilli: null, reason: null })
  sendOn('2025-03-01')
  // Every share is of February's 28 days, not of the days of one lease. The leaving car still pays
  // for the 12th, so 16 days return: 120,000. The new car and the water both count from the 12th,
  // 17 days: 127,500 and 34,000.
  expect(linesOf('2025-03')).toEqual([
    ['Parkir mobil × 2 (B 3, B 1)', 420_000],
    ['Air (biaya tetap)', 56_000],
    ['Parkir mobil berhenti, kembali 16 hari (B 2)', -120_000],
    ['Parkir mobil prorata 17 hari (B 1)', 127_500],
    ['Air (biaya tetap) prorata 17 hari', 34_000],
  ])
  // The issued March bill has evened out February, so nothing is left to settle or to show up in
  // April.
  expect(chargesToSettle(store.db, id)).toEqual([])
  sendOn('2025-04-01')
  expect(linesOf('2025-04')).toEqual([])
})
