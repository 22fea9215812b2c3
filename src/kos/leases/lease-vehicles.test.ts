/*
 * Parks and stops vehicles on a lease that starts on 2026-01-15, and checks which dated row of its
 * terms the parking lands in and what the bills then charge. Every test gets a new store with the
 * clock at 2026-02-25, one parking fee of 50,000 and one billed lease. The helpers read app and
 * lease when they are called, so they work on what beforeEach has just made. A test that needs
 * another "today" moves the clock before the call that depends on it.
 */
import { beforeEach, expect, test } from 'vitest'
import { billsOf } from '../../../test/billing'
import { addBilledLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { loadScheduleTerms } from '../../billing/terms/schedule-terms'
import { setAppClock } from '../../db/clock'
import { updateRow } from '../../db/rows'
import { resolveCurrentLocationId } from '../../store/locations'
import { refreshAllKosInvoices } from '../billing/refresh-invoices'
import { saveFeeCatalogEntry } from '../fees/fee-catalog'

let app: TestApp
let lease: ReturnType<typeof addBilledLease>

beforeEach(async () => {
  app = await testStore()
  setAppClock(() => new Date('2026-02-25T05:00:00Z'))
  addParking()
  lease = addBilledLease(app, addRoom(app), { start_on: '2026-01-15' })
})

/**
 * The label decides the code: "Parkir motor" is found as parkir_motor and "Parkir mobil" as
 * parkir_mobil, which is what park() is given.
 */
const addParking = (label = 'Parkir motor') =>
  saveFeeCatalogEntry(app.app.store(), resolveCurrentLocationId(app.db), null, {
    label,
    amount: 50_000,
    per: 'ITEM',
    unitLabel: 'motor',
    quota: null,
    needsPlate: true,
    prorate: 'NEXT_PERIOD',
    active: true,
  })

const park = (plate: string, from: string, feeCode: string | null = 'parkir_motor') =>
  app.core.leases.addVehicle(lease.leaseId, { feeCode, plate, kind: 'MOTOR', note: null }, from)

/** The parking in the terms that hold from each day on, as they were last written. */
const parking = () =>
  Object.fromEntries(
    loadScheduleTerms(app.db, lease.scheduleId).map(({ effectiveOn, terms }) => [
      effectiveOn,
      terms.fees.map(({ label, qty }) => [label, qty]),
    ]),
  )

test('a vehicle counts from the next period on', () => {
  // Periods begin on the 15th, so parking from 25 February waits for 15 March and the row of 15
  // January stays without it. The plate comes back trimmed and in capitals.
  park(' b 4821 kq ', '2026-02-25')
  expect(parking()).toEqual({
    '2026-01-15': [],
    '2026-03-15': [['Parkir motor (B 4821 KQ)', 1]],
  })
  setAppClock(() => new Date('2026-03-12T05:00:00Z'))
  park('D 7705 AB', '2026-03-12')
  // From 12 March the next period is again that of 15 March, so both vehicles share one line: 2 ×
  // 50,000 = 100,000.
  const bill = billsOf(app, lease.scheduleId).find(({ period }) => period === '2026-03')
  expect(bill?.lines.map(({ label, amount_idr }) => [label, amount_idr])).toContainEqual([
    'Parkir motor × 2 (B 4821 KQ, D 7705 AB)',
    100_000,
  ])
})

test('each dated row of the terms counts the vehicles of its own day', () => {
  const first = park('B 1', '2026-01-15')
  // 20 March lies in the period that began on 15 March, so B 1 is still counted there and drops
  // out on 15 April.
  app.core.leases.stopVehicle(first, '2026-03-20')
  // One that came earlier is entered afterwards: the first stays stopped.
  park('B 2', '2026-02-10')
  // B 2 came on 10 February and counts from 15 February. The row of 15 April existed by then and
  // is counted anew for its own day, so it gains B 2 without getting B 1 back.
  expect(parking()).toEqual({
    '2026-01-15': [['Parkir motor (B 1)', 1]],
    '2026-02-15': [['Parkir motor × 2 (B 1, B 2)', 2]],
    '2026-04-15': [['Parkir motor (B 2)', 1]],
  })
})

test('a stopped vehicle leaves the fee in its place among the others', () => {
  addParking('Parkir mobil')
  const motor = park('B 1', '2026-01-15')
  park('B 9', '2026-01-15', 'parkir_mobil')
  // A last day before the first is refused, while the first day itself will do, as the stop
  // further down shows.
  expect(() => app.core.leases.stopVehicle(motor, '2026-01-14')).toThrow(/sebelum tanggal mulai/)
  park('B 2', '2026-01-15')
  app.core.leases.stopVehicle(motor, '2026-01-15')
  // B 2 takes over the motor fee at its old place; removing the fee and adding it at the end would
  // put the car first.
  expect(parking()['2026-02-15']).toEqual([
    ['Parkir motor (B 2)', 1],
    ['Parkir mobil (B 9)', 1],
  ])
})

test('a vehicle without a fee, and one of a booking, only stand there', () => {
  park('B 1', '2026-02-25', null)
  updateRow(app.db, 'kos_leases', { status: 'DIPESAN' }, 'id = ?', [lease.leaseId])
  park('B 2', '2026-02-25')
  // Neither vehicle adds a dated row to the terms, though both are listed on the page of the
  // lease.
  expect(parking()).toEqual({ '2026-01-15': [] })
  expect(app.core.leases.page(lease.leaseId).vehicles.rows).toHaveLength(2)
})

test('a vehicle needs a plate and somebody who may manage leases', () => {
  expect(() => park('  ', '2026-02-25')).toThrow('Isi plat nomor kendaraan')
  signInAs(app, addStaff(app, 'PETUGAS'))
  expect(() => park('B 1', '2026-02-25')).toThrow(/tidak memiliki akses/)
  expect(app.db.select('SELECT id FROM kos_lease_vehicles')).toEqual([])
})

test.each(['NEXT_PERIOD', 'PRORATA'])(
  'parking that has no price yet counts from the next bill after it got one (%s)',
  (prorate) => {
    const fees = () => app.core.fees.list()
    const { id, values } = fees().rows.find(({ code }) => code === 'parkir_motor')!
    const price = (amount: number) =>
      app.core.fees.save(fees().locationId, id, { ...values, prorate, amount })
    // This lease agrees on 50,000 before the price drops to 0, so it can show at the end that a
    // later price leaves it alone.
    park('B 1', '2026-01-15')
    const other = addBilledLease(app, addRoom(app, { code: 'B2' }), { start_on: '2026-01-15' })
    price(0)
    const parked = { feeCode: 'parkir_motor', plate: 'B 2', kind: 'MOTOR', note: null } as const
    app.core.leases.addVehicle(other.leaseId, parked, '2026-01-20')
    const vehicle = () => app.core.leases.page(other.leaseId).vehicles.rows[0]
    expect(vehicle()).toMatchObject({ problem: 'Isi harga parkir dulu' })
    const linesOf = (scheduleId: string) =>
      billsOf(app, scheduleId).flatMap(({ period, lines }) =>
        lines.flatMap(({ kind, label, amount_idr }) =>
          kind === 'RENT' ? [] : [[period, label, amount_idr]],
        ),
      )
    for (const day of ['2026-02-25', '2026-03-12']) {
      setAppClock(() => new Date(`${day}T05:00:00Z`))
      // A failure on one lease is passed to this callback; throwing it again makes the test fail
      // there.
      refreshAllKosInvoices(app.app.store(), (error) => {
        throw error
      })
      // The bills of these rounds are issued while parking has no price, and they are expected to
      // stay without a parking line.
      app.db.execute("UPDATE bill_invoices SET status = 'ISSUED', issued_at = ?", [
        `${day}T06:00:00Z`,
      ])
    }
    setAppClock(() => new Date('2026-03-20T05:00:00Z'))
    // On 20 March the next period is that of 15 April, so 60,000 first shows in the April bill.
    price(60_000)
    expect(vehicle()).toMatchObject({ problem: undefined })
    setAppClock(() => new Date('2026-04-12T05:00:00Z'))
    refreshAllKosInvoices(app.app.store(), (error) => {
      throw error
    })
    expect(linesOf(other.scheduleId)).toEqual([['2026-04', 'Parkir motor (B 2)', 60_000]])
    // Who paid for parking already keeps their price.
    expect(linesOf(lease.scheduleId).at(-1)).toEqual(['2026-04', 'Parkir motor (B 1)', 50_000])
  },
)
