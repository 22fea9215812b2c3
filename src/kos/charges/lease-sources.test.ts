/*
 * Runs the billing of whole leases against a test store and checks which bill ends up with which
 * charge, and what number it gets. A test sets the clock, adds rows, lets `planOn` refresh the
 * bills and reads them back from the database. Marking drafts as issued between two refreshes is
 * what pushes later charges on to the next bill. The order of these steps therefore matters.
 */
import { beforeEach, expect, test } from 'vitest'
import { addReading, addRunningLease, byMeter } from '../../../test/billed-leases'
import { monthlyTerms } from '../../../test/billing'
import { addRoom } from '../../../test/rooms'
import { addLocation, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import { insertRow, updateRow } from '../../db/rows'
import type { NewRow } from '../../db/schema/tables'
import { sharedIds } from '../../db/shared-ids'
import type { Day } from '../../values/days'
import { refreshAllKosInvoices } from '../billing/refresh-invoices'
import { chargesToSettle } from './charges-to-settle'
import { wrongCodBills } from './parcel-charges'

let store: TestApp
let unitId: string

beforeEach(async () => {
  store = await testStore()
  unitId = addRoom(store, { code: 'A-1' })
})

/**
 * At 03:00 UTC it is the same date in UTC and in the zones east of it.
 */
const at = (day: Day) => setAppClock(() => new Date(`${day}T03:00:00.000Z`))

/**
 * Errors reported during the refresh are thrown again, so that a test fails on them instead of
 * comparing half-made bills.
 */
function planOn(day: Day) {
  at(day)
  refreshAllKosInvoices(store.app.store(), (error) => {
    throw error
  })
}

/** Sends all bills that are there to the tenants. */
const issue = () =>
  store.db.execute(
    "UPDATE bill_invoices SET status = 'ISSUED', issued_at = ? WHERE status = 'DRAFT'",
    [new Date().toISOString()],
  )

/** "A1-2502 REPAIR" for each line beside the rent. */
const billed = () =>
  store.db
    .select<{ number: string; code: string }>(
      `SELECT i.number, b.code FROM bill_invoices i JOIN bill_invoice_lines b ON b.invoice_id = i.id
       WHERE i.deleted_at IS NULL AND i.status <> 'VOID' AND b.deleted_at IS NULL AND b.kind <> 'RENT'
       ORDER BY i.period_from, b.sort`,
    )
    .map(({ number, code }) => `${number} ${code}`)

/**
 * The day of the charge goes into the log row, whose id is derived from that of the ticket.
 */
const addRepair = (lease_id: string, day: Day) => {
  const row = newRow()
  const charge = { number: `G-${day}`, cost_idr: 80_000, charge_to_tenant: 1, category: 'AC' }
  insertRow(store.db, 'kos_tickets', { ...row, lease_id, unit_id: unitId, ...charge })
  const log = { ...row, id: sharedIds.ticketCharge(row.id), ticket_id: row.id }
  insertRow(store.db, 'kos_ticket_logs', { ...log, at: `${day}T03:00:00.000Z` })
}

/**
 * The defaults make a parcel that is billed. A test overrides one field to see it left out.
 */
const addParcel = (day: Day, parcel: Partial<NewRow<'kos_packages'>> = {}) =>
  insertRow(store.db, 'kos_packages', {
    ...newRow(),
    number: `P-${day}`,
    unit_id: unitId,
    status: 'DIAMBIL',
    cod_idr: 45_000,
    cod_mode: 'TAGIHAN',
    picked_at: `${day}T03:00:00.000Z`,
    ...parcel,
  })

/**
 * The defaults make a stay that is billed. `amount_idr` is charged as it stands, so `nights` and
 * `to_on` needn't agree.
 */
const addGuest = (lease_id: string, from_on: Day, stay: Partial<NewRow<'kos_guest_stays'>> = {}) =>
  insertRow(store.db, 'kos_guest_stays', {
    ...newRow(),
    number: 'T-1',
    guest_name: 'Budi',
    unit_id: unitId,
    lease_id,
    from_on,
    to_on: '2025-12-31',
    nights: 2,
    guest_count: 2,
    amount_idr: 60_000,
    ...stay,
  })

// The periods begin on the 15th. A repair on 20 January belongs on the bill from 15 February,
// which is already drafted on the 12th.
test('a charge goes on the next bill that can still change, once', () => {
  const lease = addRunningLease(store.app, unitId, { start_on: '2025-01-15' })
  addRepair(lease.id, '2025-01-20')
  planOn('2025-02-12')
  expect(billed()).toEqual(['A1-2502 REPAIR'])
  issue()
  // Noted after the bill had gone out.
  addGuest(lease.id, '2025-02-01')
  // Both the guest and the parcel come before 15 February, but that bill has gone out, so they
  // move to the one from 15 March.
  addParcel('2025-02-13')
  planOn('2025-03-12')
  const second = ['A1-2503 FEE:tamu_menginap', 'A1-2503 COD']
  expect(billed()).toEqual(['A1-2502 REPAIR', ...second])
  issue()
  planOn('2025-04-12')
  // The April refresh adds none of the three charges again.
  expect(billed()).toHaveLength(3)
  // Cancelling the bill frees the repair. The March bill is issued and can't take it, so it goes
  // to April.
  store.db.execute("UPDATE bill_invoices SET status = 'VOID' WHERE number = 'A1-2502'")
  planOn('2025-04-12')
  expect(billed()).toEqual([...second, 'A1-2504 REPAIR'])
})

// The issued bill of the first room keeps its line when the parcel moves. The second room is
// charged all the same, and `wrongCodBills` names the bill that is now wrong.
test('a parcel that went to the wrong room is billed to the right one, too', () => {
  addRunningLease(store.app, unitId, { start_on: '2025-01-15' })
  const otherId = addRoom(store, { code: 'B-1' })
  addRunningLease(store.app, otherId, { start_on: '2025-01-15' })
  addParcel('2025-01-20', { id: 'parcel' })
  planOn('2025-02-12')
  issue()
  const move = (unit_id: string, day: Day) =>
    updateRow(store.db, 'kos_packages', { unit_id, picked_at: `${day}T03:00:00.000Z` }, 'id = ?', [
      'parcel',
    ])
  expect(wrongCodBills(store.db, 'parcel')).toEqual([])
  move(otherId, '2025-02-20')
  planOn('2025-03-12')
  expect(billed()).toEqual(['A1-2502 COD', 'B1-2503 COD'])
  expect(wrongCodBills(store.db, 'parcel')).toMatchObject([
    { number: 'A1-2502', amountIdr: 45_000 },
  ])
})

// Each row breaks one condition for being billed, while its other fields stay billable.
test('what is no charge of this tenant stays off the bills', () => {
  const lease = addRunningLease(store.app, unitId, { start_on: '2025-01-15' })
  addParcel('2025-01-10') // before they came
  addParcel('2025-01-20', { customer_id: 'somebody else' })
  addParcel('2025-01-20', { status: 'MENUNGGU' })
  addParcel('2025-01-20', { cod_mode: 'LANGSUNG' })
  // The statuses that the query in `guestCharges` leaves out.
  for (const status of ['BATAL', 'DITOLAK', 'MENUNGGU'])
    addGuest(lease.id, '2025-01-20', { status })
  addGuest(lease.id, '2025-01-20', { pay_mode: 'LANGSUNG' })
  addRepair('another lease', '2025-01-20')
  planOn('2025-02-12')
  expect(billed()).toEqual([])
})

// The last period runs from 15 February to 14 March. A repair on 20 February needs a bill that
// begins later, which this lease doesn't have.
test('the last period of a lease is paid with the one that renews it, or when the tenant leaves', () => {
  const first = addRunningLease(store.app, unitId, { start_on: '2025-01-15', end_on: '2025-03-14' })
  addRepair(first.id, '2025-02-20')
  const charges = () => chargesToSettle(store.db, first.id).map(({ label }) => label)
  planOn('2025-03-12')
  expect(billed()).toEqual([])
  expect(charges()).toEqual(['Perbaikan: AC & kipas (G-2025-02-20)'])
  const { customer_id } = first
  // `prev_lease_id` joins the two leases into one tenancy, so the first bill of the renewal can
  // take the repair.
  const renewal = { start_on: '2025-03-15', prev_lease_id: first.id, customer_id }
  const second = addRunningLease(store.app, unitId, renewal)
  planOn('2025-03-12')
  expect(billed()).toEqual(['A1-2503 REPAIR'])
  // A draft counts as billed when a tenant settles, so nothing is left over.
  expect(chargesToSettle(store.db, second.id)).toEqual([])
  // The old lease has ended since: its repair still belongs to the tenant.
  issue()
  planOn('2025-04-12')
  // The bill from 15 March has been issued by now, so a repair on the last day of the old lease
  // goes to April.
  addRepair(first.id, '2025-03-14')
  planOn('2025-04-12')
  expect(billed()).toEqual(['A1-2503 REPAIR', 'A1-2504 REPAIR'])
})

// With the February reading deleted, the use since 15 January can't be split between the periods.
// The reading of 210 in March takes it all: 210 - 100 = 110 kWh on the first bill of the renewal.
test('an unread meter holds up no bill of a lease that was renewed: the next one takes the use', () => {
  const terms = monthlyTerms(byMeter)
  const first = addRunningLease(store.app, unitId, {
    start_on: '2025-01-15',
    end_on: '2025-03-14',
    terms,
  })
  const { customer_id } = first
  addReading(store.app, unitId, '2025-01-15', 100)
  addReading(store.app, unitId, '2025-02-14', 150, { period: '2025-02' })
  const renewal = { start_on: '2025-03-15', prev_lease_id: first.id, customer_id, terms }
  const second = addRunningLease(store.app, unitId, renewal)
  const lines = () =>
    store.db.select(
      `SELECT i.period, i.status, b.label FROM bill_invoices i
       LEFT JOIN bill_invoice_lines b ON b.invoice_id = i.id AND b.kind = 'ELECTRICITY'
         AND b.deleted_at IS NULL ORDER BY i.period`,
    )
  store.db.execute("UPDATE kos_meter_readings SET deleted_at = '2025' WHERE period = '2025-02'")
  planOn('2025-03-14')
  expect(lines()).toMatchObject([
    { status: 'DRAFT', label: null },
    { status: 'WAITING_METER', label: 'Listrik (menunggu angka meteran)' },
    { status: 'WAITING_METER', label: 'Listrik (menunggu angka meteran)' },
  ])
  // From the day after the old lease ended, its last bill no longer waits for a reading and goes
  // ahead without electricity.
  planOn('2025-03-15')
  addReading(store.app, unitId, '2025-03-16', 210, { period: '2025-03' })
  planOn('2025-03-16')
  expect(lines()).toMatchObject([
    { status: 'DRAFT', label: null },
    { status: 'DRAFT', label: null },
    { status: 'DRAFT', label: 'Listrik 100 → 210, 110 kWh' },
  ])
  const ended = store.db.select('SELECT id, status FROM kos_leases ORDER BY start_on')
  expect(ended).toEqual([
    { id: first.id, status: 'SELESAI' },
    { id: second.id, status: 'AKTIF' },
  ])
})

// On 31 January both rooms are let, so 100,001 gives 50,000 each and one rupiah is left over. On
// 28 February only the first room is, and it pays the full 90,000.
test('who shares the gas pays for the months on whose last day they were there', () => {
  const { db } = store
  const location_id = db.selectOne<{ id: string }>('SELECT id FROM locations')!.id
  const [facility, other] = [newRow(), addRoom(store, { code: 'A-2' })]
  insertRow(db, 'kos_facilities', { ...facility, location_id, kind: 'GAS', name: 'Gas' })
  const buy = (day: Day, amount: number) => {
    const [expense, link, time] = [newRow(), newRow(), `${day}T03:00:00.000Z`]
    // `created_at` is set to the time of the purchase because it enters into when the month's cost
    // was known.
    const cost = { number: day, at: time, created_at: time, category: 'Gas', amount, location_id }
    insertRow(db, 'expenses', { ...expense, ...cost })
    const cause = { expense_id: expense.id, facility_id: facility.id, location_id, at: time }
    insertRow(db, 'kos_cost_links', { ...link, ...cause })
  }
  addRunningLease(store.app, unitId, { start_on: '2025-01-15' })
  addRunningLease(store.app, other, { start_on: '2025-01-20', end_on: '2025-02-10' })
  buy('2025-01-10', 100_001)
  buy('2025-02-10', 90_000)
  planOn('2025-02-12')
  expect(billed()).toEqual([])
  // Nobody pays for the months before the owner decided to share.
  db.execute("UPDATE bill_invoices SET status = 'ISSUED', issued_at = '2025-02-12T03:00:00.000Z'")
  // January's cost was known on 1 February. The bill from 15 February was issued on the 12th
  // without it, more than three days later, so January stays unpaid and only February is charged.
  db.execute("UPDATE kos_facilities SET cost_rule = 'PATUNGAN'")
  planOn('2025-03-12')
  const shares = () =>
    db.select("SELECT label, amount_idr FROM bill_invoice_lines WHERE kind = 'GAS_SHARE'")
  expect(shares()).toEqual([{ label: 'Iuran gas bersama Feb', amount_idr: 90_000 }])
  db.execute('DELETE FROM bill_invoices')
  db.execute('DELETE FROM bill_invoice_lines')
  // With no issued bill left, January can be charged. The second room gets no line: its lease
  // ended on 10 February, before another period began.
  planOn('2025-02-12')
  expect(shares()).toEqual([{ label: 'Iuran gas bersama Jan', amount_idr: 50_000 }])
})

// The lease has two periods, from 12 January and from 12 February. Its bills get the lease number
// as a suffix if another lease that isn't cancelled, in a room with the same code, shares a month
// with them. The suffix then goes on both bills, also the one for January.
test.each<[string, Lease | undefined, string[]]>([
  ['nobody else', undefined, ['A1-2501', 'A1-2502']],
  // The next tenant comes in a month that has no bill of this one.
  ['the next tenant', { start_on: '2025-03-12' }, ['A1-2501', 'A1-2502', 'A1-2503']],
  ['a tenant of the same month', { start_on: '2025-02-28' }, ['A1-2501-KS1', 'A1-2502-KS1']],
  [
    'a lease that was cancelled',
    { start_on: '2025-02-28', status: 'BATAL' },
    ['A1-2501', 'A1-2502'],
  ],
  [
    'a room with the same code',
    { start_on: '2025-01-02', inTwin: true },
    ['A1-2501-KS1', 'A1-2502-KS1'],
  ],
])('bills beside %s', async (_, other, numbers) => {
  const dates = { start_on: '2025-01-12', end_on: '2025-03-11' }
  addRunningLease(store.app, unitId, { ...dates, number: 'KS1' })
  if (other) {
    const { inTwin, ...lease } = other
    // "a1" and "A-1" both become A1 in a bill number, so rooms in two locations can clash.
    const room = inTwin ? addRoom(store, { code: 'a1', location_id: addLocation(store) }) : unitId
    addRunningLease(store.app, room, { ...lease, number: 'KS2' })
  }
  planOn('2025-03-14')
  const bills = store.db.select<{ number: string }>(
    "SELECT number FROM bill_invoices WHERE number NOT LIKE '%KS2' ORDER BY number",
  )
  expect(bills.map(({ number }) => number)).toEqual(numbers)
})

// On 25 February the bill for March is already there and gets issued. It keeps A1-2503 although
// the tenant left on 28 February, so the next tenant's bill for that month needs the suffix.
test('the next tenant gets no number that a bill of the last one has, also for time after they left', () => {
  const last = addRunningLease(store.app, unitId, { start_on: '2025-01-01', number: 'KS1' })
  planOn('2025-02-25')
  issue()
  updateRow(store.db, 'kos_leases', { status: 'SELESAI', move_out_on: '2025-02-28' }, 'id = ?', [
    last.id,
  ])
  addRunningLease(store.app, unitId, { start_on: '2025-03-01', number: 'KS2' })
  planOn('2025-03-01')
  const bills = store.db.select('SELECT number FROM bill_invoices ORDER BY period, created_at, id')
  expect(bills.slice(-2)).toEqual([{ number: 'A1-2503' }, { number: 'A1-2503-KS2' }])
})

test('nor one that a bill of somebody has who never came', () => {
  const never = addRunningLease(store.app, unitId, { start_on: '2025-02-03', number: 'KS1' })
  planOn('2025-02-01')
  issue()
  // Moving out the day before the lease starts means that the tenant was never there, yet the
  // issued bill keeps its number.
  const left = { status: 'SELESAI', move_out_on: '2025-02-02' }
  updateRow(store.db, 'kos_leases', left, 'id = ?', [never.id])
  addRunningLease(store.app, unitId, { start_on: '2025-02-10', number: 'KS2' })
  planOn('2025-02-10')
  const bills = store.db.select('SELECT number FROM bill_invoices ORDER BY created_at, period')
  expect(bills).toContainEqual({ number: 'A1-2502' })
  expect(bills).toContainEqual({ number: 'A1-2502-KS2' })
})

/**
 * `inTwin` is no column of a lease: the test takes it out before adding the row.
 */
type Lease = { start_on: Day; status?: string; inTwin?: boolean }
