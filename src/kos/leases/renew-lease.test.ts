/*
 * Runs lease renewals against a test store and checks the new lease, the old one, the deposit, the
 * bills and the refusals. Before each test the clock is set to 10 June 2026 and a fresh store gets
 * one room, A1; the tests share nothing else. Most of them create a lease with moveIn, renew it
 * with renew, and read the result back through loaders or the app's own pages. Some move the clock
 * with atDay or edit rows by SQL first, to reach states that other phones or the passing of time
 * would bring about.
 */
import { beforeEach, expect, test } from 'vitest'
import { billsOf } from '../../../test/billing'
import { newLease } from '../../../test/leases'
import { addRoom, addRoomType } from '../../../test/rooms'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { whoLivesHere } from '../../../test/who-lives-here'
import { customerCreditBalance } from '../../backoffice/customers/customer-credit'
import { loadScheduleTerms } from '../../billing/terms/schedule-terms'
import { addScheduleTerms } from '../../billing/terms/schedules'
import { setAppClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import { findRow, insertRow, updateRow } from '../../db/rows'
import { changeSetting } from '../../store/settings'
import type { Day } from '../../values/days'
import { refreshAllKosInvoices } from '../billing/refresh-invoices'
import { closeRenewedLeases } from '../billing/renewed-leases'
import { saveFeeCatalogEntry, seedFeeCatalogIfEmpty } from '../fees/fee-catalog'
import { usedParkingSlots } from '../fees/fee-list'
import { readMoveOutChoices } from '../move-out/move-out-choices'
import { depositHeld, tenantCredit } from '../tenancies/held-money'
import { loadKosLease, loadRenewalOf } from '../tenancies/lease-records'
import { createLease } from './create-lease'
import { loadLeaseBundle } from './lease-bundle'
import { addLeaseDeposit } from './lease-money'
import { addVehicle } from './lease-vehicles'
import type { NewLeaseInput } from './new-lease'
import { type RenewalRequest, validateRenewal } from './renew-lease'
import { renewalDates, renewalQuote } from './renewal-quote'
import { renewedWaText } from './renewed-text'

let app: TestApp & { ownerId: string }
let unitId: string

beforeEach(async () => {
  // At 03:00 UTC the calendar day is the same all over Indonesia, so the day does not hinge on the
  // zone.
  setAppClock(() => new Date('2026-06-10T03:00:00.000Z'))
  app = await testStore()
  // There are list prices for 1 and 12 months alone, so that other lengths have to find their
  // price elsewhere. The room adds 50,000 a month to them.
  const prices_json = JSON.stringify({ 1: 1_000_000, 12: 10_000_000 })
  const features_json = JSON.stringify({ priceDeltaIdr: 50_000 })
  const type_id = addRoomType(app, { prices_json })
  unitId = addRoom(app, { code: 'A1', type_id, features_json })
})

/**
 * A function, not a constant: beforeEach replaces app, and a store kept from an earlier test would
 * belong to the wrong database.
 */
const store = () => app.app.store()

function addCustomer(name: string) {
  const row = newRow()
  insertRow(app.db, 'customers', { ...row, name })
  return row.id
}

/** From 15 January to 14 July 2026. */
const halfYear = {
  name: 'Sari',
  periodMonths: 6,
  startOn: '2026-01-15',
  monthlyIdr: 900_000,
  periodPriceIdr: 5_000_000,
  depositIdr: 500_000,
}

const moveIn = (changes: Partial<NewLeaseInput> = {}) =>
  createLease(store(), newLease(unitId, { ...halfYear, ...changes })).leaseId

/**
 * Six months without a top-up is the default, the same length as the default lease, so its agreed
 * price carries on.
 */
const renew = (leaseId: string, request: Partial<RenewalRequest> = {}) =>
  validateRenewal(store(), leaseId, { months: 6, depositTopUpIdr: 0, ...request }).leaseId

const firstTerms = (leaseId: string) =>
  loadScheduleTerms(app.db, loadKosLease(app.db, leaseId).schedule_id!)[0]!.document

const atDay = (day: Day) => setAppClock(() => new Date(`${day}T03:00:00.000Z`))

// In the second row the lease starts on 31 January. A month later would be 29 February, the last
// day of that month in 2024, and the lease ends the day before. With 0 months there is no end at
// all.
test.each([
  ['2024-06-30', 1, '2024-07-01', '2024-07-31'],
  ['2024-01-30', 1, '2024-01-31', '2024-02-28'], // a day before the end of a short month
  ['2024-06-30', 0, '2024-07-01', null],
])('after %s, %i months run from %s to %s', (endOn, months, startOn, newEndOn) => {
  const dates = { startOn, endOn: newEndOn }
  const deposit = { depositMovedIdr: 60, depositSurplusIdr: 0, depositShortfallIdr: 40 }
  // The second argument is what is held, the last one what was agreed. Of 60 held against 100, all
  // 60 move and 40 are missing.
  expect(renewalDates(endOn, 60, months, 100)).toEqual({ ...dates, ...deposit })
  // Of 150 held against 100, just 100 move along and 50 are left over.
  expect(renewalDates(endOn, 150, months, 100)).toMatchObject({
    depositMovedIdr: 100,
    depositSurplusIdr: 50,
    depositShortfallIdr: 0,
  })
})

test('the same period goes on at its price, another one costs what the room asks for it', () => {
  const lease = moveIn()
  // Six months keep the agreed 5,000,000. Twelve cost the list price plus the room's extra:
  // 10,000,000 + 12 × 50,000 = 10,600,000. Three have no list price and cost 3 × 900,000. One
  // month, and an open end, stay at the agreed 900,000 although the list would ask 1,050,000.
  const prices = [6, 12, 3, 1, 0].map((months) => {
    const { periodPriceIdr, monthlyIdr } = renewalQuote(store(), lease, months)
    expect(monthlyIdr).toBe(900_000)
    return periodPriceIdr
  })
  expect(prices).toEqual([5_000_000, 10_600_000, 2_700_000, 900_000, 900_000])
  expect(() => renewalQuote(store(), lease, 2)).toThrow('Lama sewa tidak valid')

  const { schedule_id } = loadKosLease(app.db, lease)
  const dearer = { monthly_idr: 950_000, period_months: 6, period_price_idr: 5_500_000 }
  const raise = (from: Day) =>
    addScheduleTerms(store(), schedule_id!, from, (terms) => ({ ...terms, rent: dearer }), null)
  // The quote looks at the terms in force on the last day, 14 July. A raise from 15 July comes too
  // late to count; the one from 14 July below does count.
  raise('2026-07-15')
  expect(renewalQuote(store(), lease, 6).periodPriceIdr).toBe(5_000_000)
  raise('2026-07-14')
  expect(renewalQuote(store(), lease, 6).periodPriceIdr).toBe(5_500_000)
})

test('all that was agreed goes on, but for who and what leaves with the old lease', () => {
  const locationId = findRow(app.db, 'kos_units', unitId)!.location_id!
  const fee = { per: 'UNIT', unitLabel: '', quota: null, prorate: 'NEXT_PERIOD', active: true }
  const addFee = (label: string, amount: number, changes = {}) =>
    saveFeeCatalogEntry(store(), locationId, null, {
      ...fee,
      label,
      amount,
      needsPlate: false,
      ...changes,
    })
  addFee('Wifi', 50_000)
  addFee('Kulkas', 75_000)
  addFee('Motor', 30_000, { per: 'ITEM', needsPlate: true })
  const codes = app.db.select<{ id: string; code: string }>(
    "SELECT id, code FROM kos_fee_catalog WHERE label IN ('Wifi', 'Kulkas', 'Motor') ORDER BY label",
  )
  // The query sorts by label, so the codes arrive in the order Kulkas, Motor, Wifi.
  const [fridge, motor, wifi] = codes.map(({ code }) => code) as [string, string, string]
  const vehicle = { kind: 'MOTOR', note: null }
  const [stays, leaves] = ['Budi', 'Tono'].map(addCustomer) as [string, string]
  const electricity = { mode: 'SUBMETER', price_per_kwh_idr: 1700, fixed_idr: 0 }
  const lease = moveIn({
    occupantIds: [stays, leaves],
    periodMonths: 1,
    startOn: '2026-06-01',
    dueRule: 'FIXED_DAY',
    electricity,
    fees: [wifi, fridge, motor].map((code) => ({ code, qty: 1 })),
    vehicles: [
      { ...vehicle, feeCode: motor, plate: 'B 1 A' },
      { ...vehicle, feeCode: null, plate: 'B 2 B', note: 'Punya adik' },
      { ...vehicle, feeCode: motor, plate: 'B 3 C' },
    ],
  })
  // Tono left ten days before the lease ends on 30 June, so the renewal must not take him along.
  app.db.execute("UPDATE kos_lease_occupants SET to_on = '2026-06-20' WHERE customer_id = ?", [
    leaves,
  ])
  // The end falls exactly on the last day of the lease. A vehicle goes along only if its end is
  // later or open, so this one stays behind.
  app.db.execute("UPDATE kos_lease_vehicles SET to_on = '2026-06-30' WHERE plate = 'B 3 C'")
  // One fee has left the list of the building since, the other one costs more.
  app.db.execute("UPDATE kos_fee_catalog SET deleted_at = 'x' WHERE label = 'Kulkas'")
  app.db.execute("UPDATE kos_fee_catalog SET amount_idr = 60000 WHERE label = 'Wifi'")

  const next = renew(lease, { months: 1 })
  expect(loadKosLease(app.db, next)).toMatchObject({
    status: 'AKTIF',
    start_on: '2026-07-01',
    end_on: '2026-07-31',
    prev_lease_id: lease,
    unit_id: unitId,
  })
  const { occupants, vehicles } = loadLeaseBundle(store(), next)
  expect(occupants.map(({ name, role, from_on }) => [name, role, from_on])).toEqual([
    ['Sari', 'PENANGGUNG', '2026-07-01'],
    ['Budi', 'TAMBAHAN', '2026-07-01'],
  ])
  expect(vehicles).toMatchObject([
    { plate: 'B 1 A', fee_code: motor, from_on: '2026-07-01', to_on: null },
    { plate: 'B 2 B', fee_code: null, note: 'Punya adik' },
  ])
  // Wifi follows the list to 60,000, while Kulkas, gone from the list, keeps the 75,000 and the
  // label of the old terms. One motor fee remains, as B 3 C did not come along.
  expect(firstTerms(next)).toMatchObject({
    due: { rule: 'FIXED_DAY', day: 1 },
    electricity,
    occupants: 2,
    fees: [
      { code: wifi, amount_idr: 60_000 },
      { code: fridge, amount_idr: 75_000, label: 'Kulkas' },
      { code: motor, qty: 1, label: 'Motor (B 1 A)' },
    ],
  })

  const old = loadLeaseBundle(store(), lease)
  // Renewing does not close the old lease: on 10 June it still has twenty days to run, and
  // closeRenewedLeases ends it later.
  expect(old.lease.status).toBe('AKTIF')
  // Sari and Budi had no end and get the last day of the lease. Tono keeps his earlier one, since
  // only empty ends of occupants are filled in.
  expect(old.occupants.map(({ to_on }) => to_on)).toEqual([
    '2026-06-30',
    '2026-06-30',
    '2026-06-20',
  ])
  expect(old.vehicles.map(({ to_on }) => to_on)).toEqual(Array(3).fill('2026-06-30'))
})

test('nobody pays for a second person who has left', () => {
  const fees = [{ code: 'tambah_orang', qty: 1 }]
  seedFeeCatalogIfEmpty(app.db, findRow(app.db, 'kos_units', unitId)!.location_id!)
  // The condition '1' is true for all rows, so the seeded fees all cost 200,000 and the fee for a
  // further person is not free.
  updateRow(app.db, 'kos_fee_catalog', { amount_idr: 200_000 }, '1', [])
  const lease = moveIn({ fees, occupantIds: [addCustomer('Budi')] })
  expect(firstTerms(lease).fees).toMatchObject([{ per: 'ITEM', qty: 1 }])
  // The only further person left before the lease ends. The renewal then drops the fee for one,
  // though the old terms still contain it.
  updateRow(app.db, 'kos_lease_occupants', { to_on: '2026-05-31' }, "role = 'TAMBAHAN'", [])
  expect(firstTerms(renew(lease)).fees).toEqual([])
})

test('the deposit moves along, and what was paid for it is in the activity log', () => {
  const lease = moveIn({ depositPaidIdr: 300_000 })
  // 500,000 was agreed and 300,000 paid, so at most 200,000 can be added; one rupiah more is
  // refused.
  expect(() => renew(lease, { depositTopUpIdr: 200_001 })).toThrow(
    'Nominal tambahan deposit tidak valid',
  )
  const next = renew(lease)
  const moved = { moved: 300_000, release: 0, topUp: 0 }
  const log = (id: string) => activityLog(app, { action: 'KOS_LEASE_RENEW', entityId: id })
  expect(log(lease)).toMatchObject([{ after: { ...moved, new: next, start: '2026-07-15' } }])
  // The move is a pair of entries, minus 300,000 on the old lease and plus 300,000 on the new one,
  // so the tenant's total is unchanged.
  expect([lease, next].map((id) => depositHeld(app.db, id))).toEqual([0, 300_000])

  // The 200,000 still missing passed from the first renewal to the second, where it is paid in
  // full.
  const last = renew(next, { depositTopUpIdr: 200_000 })
  expect(log(next)).toMatchObject([{ after: { moved: 300_000, topUp: 200_000 } }])
  expect([next, last].map((id) => depositHeld(app.db, id))).toEqual([0, 500_000])
  // Just the two real payments reach the drawer. A deposit that moves between leases is no cash
  // and must not show up here.
  expect(
    app.db.select('SELECT amount, reason FROM cash_movements ORDER BY amount DESC'),
  ).toMatchObject([
    { amount: 300_000 },
    { amount: 200_000, reason: `Tambahan uang jaminan ${loadKosLease(app.db, last).number}` },
  ])
})

test('what is held beyond the deposit becomes the tenant’s own, whatever else they owe', () => {
  const lease = moveIn({ depositPaidIdr: 500_000 })
  // This makes 580,000 held against 500,000 agreed, so the renewal has 80,000 to release.
  addLeaseDeposit(store(), lease, 80_000)
  const { customer_id: customerId } = loadKosLease(app.db, lease)
  // Another phone has spent more of the tenant's money than there was.
  const { id, created_at } = newRow()
  const spent = { customer_id: customerId, at: created_at, amount: -100_000, kind: 'PAYMENT' }
  // The entry has no reference to a lease, so it burdens the tenant's free balance and not the
  // deposit.
  insertRow(app.db, 'customer_credits', { id, created_at, ...spent })
  const next = renew(lease)
  expect([lease, next].map((id) => depositHeld(app.db, id))).toEqual([0, 500_000])
  // 580,000 less the 100,000 spent. The renewal's own entries cancel out, so they leave this total
  // alone.
  expect(customerCreditBalance(app.db, customerId)).toBe(480_000)
  // The deposit is whole in spite of the debt: the 80,000 released went to the free balance, which
  // stands at minus 20,000.
  expect(tenantCredit(app.db, customerId).heldIdr).toBe(500_000)
})

test('only a running lease with an end is renewed, once, by somebody who may', () => {
  const lease = moveIn({ depositPaidIdr: 100_000 })
  // Besides the message it compares the number of leases and the held deposit, so a refusal that
  // left half a renewal behind would fail too.
  const refuse = (message: string, request?: Partial<RenewalRequest>) => {
    const count = () => app.db.selectOne('SELECT count(*) AS n FROM kos_leases')
    const before = count()
    expect(() => renew(lease, request)).toThrow(message)
    expect([count(), depositHeld(app.db, lease)]).toEqual([before, 100_000])
  }
  const set = (columns: string) =>
    app.db.execute(`UPDATE kos_leases SET ${columns} WHERE id = ?`, [lease])
  set("status = 'AKAN_KELUAR'")
  refuse('Penghuni ini akan keluar. Batalkan keluar dulu.')
  set("status = 'SELESAI'")
  refuse('Hanya kontrak berjalan yang bisa diperpanjang')
  set("status = 'AKTIF', end_on = NULL")
  refuse('Kontrak bulanan terus tidak perlu diperpanjang')
  set("end_on = '2026-07-14'")
  // The renewal would run from 15 July to 14 January, so a booking from 1 August is in its way.
  const booked = { number: 'KS9', status: 'DIPESAN', start_on: '2026-08-01' }
  const booking = newRow()
  insertRow(app.db, 'kos_leases', { ...booking, ...booked, unit_id: unitId, customer_id: 'c' })
  refuse('Kamar A1 sudah dipesan orang lain')
  // The same row now poses as a cancelled renewal of this lease. It must neither block the room
  // nor count as the renewal, which the check with loadRenewalOf below confirms.
  app.db.execute("UPDATE kos_leases SET status = 'BATAL', prev_lease_id = ? WHERE id = ?", [
    lease,
    booking.id,
  ])
  // Cash needs a drawer: the new lease goes with it.
  app.db.execute(
    `CREATE TRIGGER full BEFORE INSERT ON cash_movements BEGIN SELECT raise(ABORT, 'full'); END`,
  )
  // With 100,000 paid, 400,000 is exactly what is missing, so the amount is accepted. The failure
  // comes after the new lease has been written, which shows that the transaction takes it back.
  refuse('full', { depositTopUpIdr: 400_000 })
  signInAs(app, addStaff(app, 'PETUGAS'))
  refuse('Anda tidak memiliki akses')
  signInAs(app, app.ownerId)
  expect(loadRenewalOf(app.db, lease)).toBeUndefined()
  // The trigger is still there, but without a top-up no cash is written, so this renewal goes
  // through.
  const next = renew(lease)
  expect(loadRenewalOf(app.db, lease)?.id).toBe(next)
  expect(() => renew(lease)).toThrow('Kontrak ini sudah diperpanjang')
})

test('a lease is renewed for time before the next tenant alone, also afterwards', () => {
  const lease = moveIn({ periodMonths: 1, startOn: '2026-06-01', periodPriceIdr: null })
  // From 1 July to 4 August the room is free: enough for the month of July, but not for three
  // months.
  moveIn({ name: 'Budi', phone: '0812', periodMonths: 1, startOn: '2026-08-05' })
  atDay('2026-08-10')
  expect(app.core.leases.page(lease).leaving).toMatchObject({ canRenew: true, canLeave: true })
  expect(app.core.leases.renewalOffers(lease).map(({ months }) => months)).toEqual([1])
  expect(() => renew(lease, { months: 3 })).toThrow('sudah ditempati Budi mulai 5 Agu 2026')
  const july = renew(lease, { months: 1 })
  // An error reported for a single lease fails the test here, where it would otherwise pass
  // unnoticed.
  refreshAllKosInvoices(store(), (error) => expect(error).toBe(''))
  const { schedule_id } = findRow(app.db, 'kos_leases', july)!
  // Although it is 10 August, the bills stop at the end of the renewal; nothing is charged for
  // days on which Budi lives there.
  expect(
    app.db.select(
      'SELECT period_from, period_to FROM bill_invoices WHERE schedule_id = ? AND deleted_at IS NULL',
      [schedule_id],
    ),
  ).toEqual([{ period_from: '2026-07-01', period_to: '2026-07-31' }])
  expect(whoLivesHere(app)).toEqual(['A1 Budi'])
  // Another month would start on 1 August and run into Budi's stay from 5 August.
  expect(app.core.leases.page(july).leaving).toMatchObject({ canRenew: false, canLeave: true })
})

test('once somebody else has moved in, the lease can be settled but not renewed', () => {
  const lease = moveIn({ periodMonths: 1, startOn: '2026-06-01', periodPriceIdr: null })
  // Only 1 July lies between the two leases, too short for even one month.
  const budi = moveIn({ name: 'Budi', phone: '0812', periodMonths: 1, startOn: '2026-07-02' })
  const offered = () => app.core.leases.page(lease).leaving
  expect(() => renew(lease)).toThrow('Kamar A1 sudah dipesan Budi mulai 2 Jul 2026')
  // On 1 July Budi is still expected, and the message says booked; from 2 July on it says
  // occupied.
  atDay('2026-07-01')
  const coming = 'Kamar A1 sudah dipesan Budi mulai 2 Jul 2026'
  expect(offered()).toMatchObject({ canRenew: false, taken: coming })
  atDay('2026-07-20')
  const taken = 'Kamar A1 sudah ditempati Budi mulai 2 Jul 2026'
  expect(offered()).toMatchObject({ canRenew: false, canLeave: true, taken })
  expect(() => renew(lease, { months: 1 })).toThrow(taken)
  // Also once he has left: his days were billed.
  const left = "status = 'SELESAI', move_out_on = '2026-07-20'"
  app.db.execute(`UPDATE kos_leases SET ${left} WHERE id = ?`, [budi])
  atDay('2026-08-10')
  // A month from 1 July would cover 2 to 20 July, the days Budi was there, even though the room is
  // empty by now.
  expect(() => renew(lease, { months: 1 })).toThrow(taken)
})

test('a room type that was deleted on another phone counts as none', () => {
  const lease = moveIn()
  app.db.execute("UPDATE kos_unit_types SET deleted_at = '2026-06-01T00:00:00.000Z'")
  const offers = app.core.leases.renewalOffers(lease)
  // Without a type there is no list, so twelve months cost 12 × 900,000 = 10,800,000 instead of
  // 10,600,000. Six months keep their agreed price.
  expect(offers.map(({ periodPriceIdr }) => periodPriceIdr)).toEqual([
    ...[10_800_000, 5_000_000, 2_700_000, 900_000, 900_000],
  ])
  renew(lease, { months: 12 })
  const check = app.core.inspections.start('KELUAR', lease)
  expect(app.core.inspections.page(check).rows.length).toBeGreaterThan(5)
  expect(app.core.moveOuts.page(lease, readMoveOutChoices({})).warnings).not.toEqual([])
})

test('what is missing of a deposit is asked for in the new lease alone', () => {
  const lease = moveIn()
  const unpaid = (id: string) => app.core.leases.page(id).deposit
  expect(unpaid(lease)).toMatchObject({ unpaidIdr: 500_000, canTake: true })
  const next = renew(lease)
  // The old lease is still running, yet it must stop asking: otherwise the same 500,000 could be
  // taken twice.
  expect(unpaid(lease)).toMatchObject({ unpaidIdr: 0, canTake: false })
  expect(unpaid(next)).toMatchObject({ unpaidIdr: 500_000, canTake: true })
})

test('after renewals that came to nothing the lease is renewed again, with cash for its deposit', () => {
  const lease = moveIn()
  // The key of a renewal contains the number of earlier ones, cancelled ones included: 0, 1, then
  // 2. Without it the later rounds would repeat the deed of the first.
  const renewals = [1, 2, 3].map(() => {
    const next = renew(lease, { depositTopUpIdr: 100_000 })
    app.db.execute("UPDATE kos_leases SET status = 'BATAL' WHERE id = ?", [next])
    return next
  })
  // The old lease held no deposit, so what each renewal holds is its own top-up.
  expect(renewals.map((id) => depositHeld(app.db, id))).toEqual([100_000, 100_000, 100_000])
})

test('month after month on a fixed day costs a month, whenever the contract ends', () => {
  app.db.execute('UPDATE kos_units SET type_id = NULL')
  const month = { periodMonths: 1, periodPriceIdr: null, dueRule: 'FIXED_DAY' }
  atDay('2026-01-15')
  const leases = [moveIn(month)]
  // These days lie shortly before the leases end, on the 14th of February, March and April.
  for (const day of ['2026-02-10', '2026-03-10', '2026-04-10']) {
    atDay(day)
    refreshAllKosInvoices(store(), (error) => expect(error).toBe(''))
    leases.push(renew(leases.at(-1)!, { months: 1 }))
  }
  const bills = leases.flatMap((id) => billsOf(app, loadKosLease(app.db, id).schedule_id!))
  // Five bills for four leases. The first lease ends on 14 February but charges all of February,
  // so the second starts on 15 February and bills from 1 March. The later ones shift in the same
  // way, and no month is missing or charged twice.
  expect(bills.map(({ period_from, subtotal_idr }) => [period_from, subtotal_idr])).toEqual([
    ['2026-01-15', 493_548], // 17 of 31 days
    ['2026-02-01', 900_000],
    ['2026-03-01', 900_000],
    ['2026-04-01', 900_000],
    ['2026-05-01', 900_000],
  ])
})

test('where the last days were charged by themselves, a renewal charges the rest of that month', () => {
  changeSetting(app.db, 'kos', { prorateIn: false, prorateOut: true })
  atDay('2026-02-15')
  // This lease ends on 14 February and charges just 1 to 14 February for that month. The renewal
  // therefore bills from its own first day: 900,000 × 14 / 28 = 450,000.
  const lease = moveIn({ periodMonths: 1, periodPriceIdr: null, dueRule: 'FIXED_DAY' })
  const next = renew(lease, { months: 1 })
  const { schedule_id } = loadKosLease(app.db, next)
  expect(billsOf(app, schedule_id!)[0]).toMatchObject({
    period_from: '2026-02-15',
    subtotal_idr: 450_000, // 14 of 28 days
  })
})

test('a vehicle that comes after the renewal is parked in the new lease as well', () => {
  const locationId = findRow(app.db, 'kos_units', unitId)!.location_id!
  saveFeeCatalogEntry(store(), locationId, null, {
    label: 'Garasi',
    amount: 30_000,
    per: 'ITEM',
    unitLabel: 'motor',
    quota: null,
    needsPlate: true,
    prorate: 'NEXT_PERIOD',
    active: true,
  })
  const lease = moveIn()
  const next = renew(lease)
  // The vehicle is added to the old lease even if its first day lies beyond the end; the renewal
  // has to be found from there.
  const park = (plate: string, from: Day) =>
    addVehicle(store(), lease, { feeCode: 'garasi', plate, kind: 'MOTOR', note: null }, from)
  // This one is split at the change: until 14 July in the old lease, from 15 July in the new one.
  park('B 1 A', '2026-06-20')
  // 15 July is the first day of the renewal, so the old lease gets no row at all.
  park('B 2 B', '2026-07-15')
  const parked = (id: string) =>
    loadLeaseBundle(store(), id).vehicles.map(({ plate, from_on, to_on }) => [
      plate,
      from_on,
      to_on,
    ])
  expect(parked(lease)).toEqual([['B 1 A', '2026-06-20', '2026-07-14']])
  expect(parked(next)).toEqual([
    ['B 1 A', '2026-07-15', null],
    ['B 2 B', '2026-07-15', null],
  ])
  const [bill] = billsOf(app, loadKosLease(app.db, next).schedule_id!)
  // The half-year rent of 5,000,000 and the garage fee of 30,000 for two vehicles.
  expect(bill?.subtotal_idr).toBe(5_060_000)
  // Three rows stand for two vehicles: B 1 A has one in either lease and must not take two slots.
  expect(usedParkingSlots(app.db, locationId, '2026-06-20').get('garasi')).toBe(2)
})

test('the old lease ends after its last day, and the tenant is told of the new one', () => {
  const lease = moveIn()
  const next = renew(lease)
  expect(findRow(app.db, 'kos_units', unitId)?.status).toBe('TERISI')
  const close = (today: Day) => closeRenewedLeases(app.db, today, (error) => expect(error).toBe(''))
  // On 14 July the lease still has its last day and none is closed; a day later one is.
  expect([close('2026-07-14'), close('2026-07-15')]).toEqual([0, 1])
  const { status, schedule_id } = loadKosLease(app.db, lease)
  expect([status, findRow(app.db, 'bill_schedules', schedule_id)?.status]).toEqual([
    'SELESAI',
    'ENDED',
  ])
  expect(renewedWaText(store(), next)).toContain(
    'Halo Sari, perpanjangan kontrak kamar A1 sudah kami catat.',
  )
})

test('two phones that renew one lease without a network meet on one renewal', () => {
  const vehicle = { feeCode: null, plate: 'B 1 A', kind: 'MOTOR', note: null }
  const occupantIds = [addCustomer('Budi')]
  const lease = moveIn({ depositPaidIdr: 500_000, vehicles: [vehicle], occupantIds })
  addLeaseDeposit(store(), lease, 80_000)
  // The other phone chose twelve months, this one six. The two renewals differ in price and end,
  // so it shows which one survives.
  const onOtherPhone = rowsOf(() => renew(lease, { months: 12 }))
  const next = renew(lease)
  // What the other one wrote earlier arrives: rows that are here already are the newer ones.
  for (const { table, row } of onOtherPhone) {
    const columns = Object.keys(row).map((name) => `"${name}"`)
    // Rows are ignored when their id exists already. The two renewals can therefore only merge if
    // both phones arrive at the same ids for the same deed.
    app.db.execute(
      `INSERT OR IGNORE INTO ${table} (${columns}) VALUES (${columns.map(() => '?')})`,
      Object.values(row),
    )
  }
  refreshAllKosInvoices(store(), (error) => expect(error).toBe(''))

  const count = (table: string) =>
    app.db.selectOne<{ n: number }>(`SELECT count(*) AS n FROM ${table}`)!.n
  // Two leases, two schedules, and Sari and Budi once in each lease. Separate ids would have left
  // a third lease behind.
  expect(['kos_leases', 'bill_schedules', 'kos_lease_occupants'].map(count)).toEqual([2, 2, 4])
  expect(loadLeaseBundle(store(), next).vehicles).toHaveLength(1)
  expect([lease, next].map((id) => depositHeld(app.db, id))).toEqual([0, 500_000])
  const { customer_id, schedule_id } = loadKosLease(app.db, next)
  // The surplus of 580,000 over 500,000 is released once, not once for each phone.
  expect(tenantCredit(app.db, customer_id).freeIdr).toBe(80_000)
  // A single bill at the six-month price: the renewal made here has won over the twelve months.
  expect(billsOf(app, schedule_id!)).toMatchObject([
    { period_from: '2026-07-15', subtotal_idr: 5_000_000, lines: [{ kind: 'RENT' }] },
  ])
})

/**
 * Tables missing from this list would not be carried over, and a double row in them would go
 * undetected.
 */
const syncedTables = [
  'kos_leases',
  'kos_lease_occupants',
  'kos_lease_vehicles',
  'bill_schedules',
  'bill_schedule_terms',
  'bill_invoices',
  'bill_invoice_lines',
  'customer_credits',
]

/** What another phone with the same data would have after that; here nothing remains of it. */
function rowsOf(work: () => void) {
  // Declared outside the transaction, so that the rows read there outlive the rollback.
  let rows: { table: string; row: Record<string, string | number | null> }[] = []
  const undone = new Error('undone')
  const run = () =>
    app.db.transaction(() => {
      work()
      // Read after the work and before the rollback. Whole tables are taken, so rows older than
      // the renewal come along; the insert skips them later.
      rows = syncedTables.flatMap((table) =>
        app.db
          .select<Record<string, string | number | null>>(`SELECT * FROM ${table}`)
          .map((row) => ({ table, row })),
      )
      // Throwing is what makes the transaction undo the work.
      throw undone
    })
  // A failure inside the work would surface as a different error and fail here, instead of passing
  // for the intended rollback.
  expect(run).toThrow(undone)
  return rows
}
