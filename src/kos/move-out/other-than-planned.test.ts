/*
 * Runs moves out that go other than the lease had it: a renewal taken back, a tenant who never
 * comes, a lease typed wrongly, a meter read after its bill went out. The tests go through the
 * same helpers: `tenant` makes a lease and pays its bills, `renew` adds a paid renewal, and
 * `settle` takes a lease through the whole settlement and gives the refund. They share one store
 * and one room, made anew before each test, and a clock that `setDay` moves. Moving it also
 * refreshes the invoices, so the order of days and readings within a test matters.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { addReading } from '../../../test/billed-leases'
import { billOf, issueBills, moneyOf, pay, setMoment } from '../../../test/bills'
import { newLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { type TestApp, testStore } from '../../../test/store'
import { whoLivesHere } from '../../../test/who-lives-here'
import { setAppClock } from '../../db/clock'
import { findRow } from '../../db/rows'
import { changeSetting } from '../../store/settings'
import { AppError } from '../../values/app-error'
import type { Day } from '../../values/days'
import { refreshAllKosInvoices } from '../billing/refresh-invoices'
import type { NewLeaseInput } from '../leases/new-lease'
import { validateRenewal } from '../leases/renew-lease'
import { depositHeld } from '../tenancies/held-money'
import { validateMoveOutFinish } from './finish-move-out'
import { readMoveOutChoices } from './move-out-choices'

const nothing = readMoveOutChoices({})

let app: TestApp
let unitId: string

beforeEach(async () => {
  // The clock is set before the store is made, so that the room and all that follows begin on a
  // known day.
  setDay('2026-01-01')
  app = await testStore()
  unitId = addRoom(app, { code: 'A1' })
})
// Without this the day set by the last test would stay on as the app's clock.
afterEach(() => setAppClock(undefined))

/** Bills and leases follow the day by themselves. */
function setDay(day: Day) {
  // 03:00 UTC falls on the same date in Indonesia, so the day is the one that was asked for.
  setMoment(`${day}T03:00:00Z`)
  // Before the very first test there is no store yet, only a clock to set.
  if (!app) return
  refreshAllKosInvoices(app.app.store(), (error) => {
    throw error
  })
}

/**
 * Read anew at each call, so a status or move-out day seen through it is the present one. An
 * unknown id fails as soon as a field is read.
 */
const leaseOf = (id: string) => findRow(app.db, 'kos_leases', id)!
/**
 * Paid in full and in cash, so it is part of the refund in most tests: 2,000,000 is this deposit
 * and one month of 1,000,000.
 */
const deposit = { depositIdr: 1_000_000, depositPaidIdr: 1_000_000, method: 'CASH' }

/** For a month at a time, with all bills paid that are there. */
function tenant(input: Partial<NewLeaseInput>) {
  // `input` comes last and so wins over the defaults, as with `method: 'OPENING'` in place of
  // cash.
  const lease = newLease(unitId, { name: 'Sari', periodMonths: 1, ...deposit, ...input })
  const { leaseId } = app.core.leases.create(lease)
  payBills(leaseId)
  return leaseId
}

/**
 * Issues what the schedule has due and pays each open bill with a payment of its own. Returns how
 * many it had to pay, so a test can check that a bill was really there.
 */
function payBills(leaseId: string) {
  const open = issueBills(app, leaseOf(leaseId).schedule_id!)
  const unpaid = open.filter((id) => billOf(app, id).status !== 'PAID')
  for (const id of unpaid) pay(app, { invoiceIds: [id], amountIdr: billOf(app, id).total })
  return unpaid.length
}

/**
 * A renewal is a lease with its own id. The first lease stays as it was, and tests use both ids.
 */
function renew(leaseId: string, months = 1) {
  const renewed = validateRenewal(app.app.store(), leaseId, { months, depositTopUpIdr: 0 })
  payBills(renewed.leaseId)
  return renewed.leaseId
}

/**
 * The steps need this order: starting gives the choices, saving keeps the settlement, and
 * finishing works on what was saved. What comes back is the refund in rupiah.
 */
function settle(leaseId: string) {
  const { choices } = app.core.moveOuts.start(leaseId)
  app.core.moveOuts.save(leaseId, choices, 'CASH')
  const how = { refundMethod: 'CASH', roomAfter: 'KOSONG' } as const
  return validateMoveOutFinish(app.app.store(), leaseId, how)
}

/**
 * One row for each bill that is neither paid, void nor deleted. The rows hold nothing but a 1, so
 * comparing two results compares how many there are.
 */
const draftsOf = (leaseId: string) =>
  app.db.select(
    `SELECT 1 FROM bill_invoices WHERE schedule_id = ? AND deleted_at IS NULL
       AND status NOT IN ('PAID', 'VOID')`,
    [leaseOf(leaseId).schedule_id],
  )

test.each([
  [1, 2_000_000],
  [12, 13_000_000],
])('a renewal for %i months that is taken back costs nothing', (months, refund) => {
  // The deposit of 1,000,000 comes back along with all that was paid for the renewal: 1 ×
  // 1,000,000 makes 2,000,000, and 12 × 1,000,000 makes 13,000,000. January was lived in and stays
  // paid.
  const first = tenant({ startOn: '2026-01-01' })
  setDay('2026-01-27')
  const second = renew(first, months)
  // Leaving a renewal that has not begun is taken to mean the end of the lease before it.
  expect(app.core.leases.page(second).leaving?.lastDay).toBe('2026-01-31')
  app.core.leases.giveNotice(second, '2026-01-31')
  expect(app.core.moveOuts.page(second, nothing).warnings).toEqual([
    expect.stringContaining('masih tinggal sampai 31 Jan 2026'),
  ])
  // On 27 January the tenant still lives there, so the settlement is refused. The same call goes
  // through on 3 February.
  expect(() => settle(second)).toThrow(AppError)
  // Nobody comes to settle it on that very day.
  setDay('2026-02-03')
  // The last day has passed, yet the room stays Sari's until the settlement is finished.
  expect(whoLivesHere(app)).toEqual(['A1 Sari'])
  expect(settle(second)).toBe(refund)
  expect(moneyOf(app, leaseOf(second).customer_id).credit).toBe(0)
  // With the next line this says that neither lease has an open bill left.
  expect(draftsOf(first)).toEqual(draftsOf(second))
  expect(draftsOf(second)).toEqual([])
  expect(whoLivesHere(app)).toEqual([])
})

test('the last day may lie before the renewal, and the next tenant has the room from then on', () => {
  const first = tenant({ startOn: '2026-01-01' })
  setDay('2026-01-20')
  const second = renew(first)
  app.core.leases.giveNotice(second, '2026-01-25')
  // Notice on the renewal sets the same last day on both leases, for 25 January lies within the
  // first.
  expect([first, second].map((id) => leaseOf(id).move_out_on)).toEqual(['2026-01-25', '2026-01-25'])
  expect(findRow(app.db, 'kos_units', unitId)?.status).toBe('AKAN_KOSONG')
  app.core.leases.takeNoticeBack(second)
  expect([first, second].map((id) => leaseOf(id).status)).toEqual(['AKTIF', 'AKTIF'])
  app.core.leases.giveNotice(second, '2026-01-25')

  const budi = { name: 'Budi', phone: '0812', startOn: '2026-01-25' }
  // The last day still belongs to Sari, so the room is free from the 26th and not from the 25th.
  expect(() => tenant(budi)).toThrow('Kamar A1 masih terisi sampai 25 Jan 2026')
  tenant({ ...budi, startOn: '2026-01-26' })
  setDay('2026-01-25')
  expect(whoLivesHere(app)).toEqual(['A1 Sari'])
  // Also once the renewal would have begun, and Budi's own month is over.
  for (const day of ['2026-01-26', '2026-02-01', '2026-03-01']) {
    setDay(day)
    expect(whoLivesHere(app), day).toEqual(['A1 Budi'])
  }
  // Deposit and the unused February come back. For 26 to 31 January nothing does, as the first
  // lease ran to the end of that month.
  expect(settle(second)).toBe(2_000_000)
  expect(whoLivesHere(app)).toEqual(['A1 Budi'])
})

test.each([
  ['renewed', 1_000_000],
  ['not renewed', 0],
])('of a month due as a whole, the days after the lease go back: %s', (_, renewalIdr) => {
  // Bills now cover calendar months, while the lease runs from 10 January to 9 February.
  changeSetting(app.db, 'kos', { dueRule: 'FIXED_DAY', fixedDay: 1 })
  setDay('2026-01-10')
  let leaseId = tenant({ startOn: '2026-01-10' })
  setDay('2026-02-01')
  // Exactly one bill is open on 1 February, and it asks for the whole month.
  expect(payBills(leaseId)).toBe(1)
  if (renewalIdr) leaseId = renew(leaseId)
  app.core.leases.giveNotice(leaseId, '2026-02-09')
  setDay('2026-02-09')
  // After 9 February 19 of its 28 days remain: 1,000,000 × 19 / 28 is 678,571. Added to that are
  // the deposit and, if renewed, the whole month paid for the renewal.
  expect(settle(leaseId)).toBe(1_000_000 + 678_571 + renewalIdr)
  expect(depositHeld(app.db, leaseId)).toBe(0)
})

test.each([
  ['before the day', '2026-02-03', '2026-02-05'],
  ['weeks later', '2026-02-20', '2026-02-05'],
  ['before the day, with another one noted', '2026-02-03', '2026-02-20'],
])('whoever signed and never comes gets all back: settled %s', (_, today, lastDay) => {
  setDay('2026-01-28')
  const leaseId = tenant({ startOn: '2026-02-05' })
  setDay(today)
  // Before the lease begins its first day is proposed, and later its last one. Days written this
  // way sort as text in date order.
  expect(app.core.leases.page(leaseId).leaving?.lastDay).toBe(
    today < '2026-02-05' ? '2026-02-05' : '2026-03-04',
  )
  app.core.leases.giveNotice(leaseId, lastDay)
  expect(settle(leaseId)).toBe(2_000_000)
  expect(draftsOf(leaseId)).toEqual([])
  // The lease ends the day before it would have begun, whatever day was noted, so it covers no day
  // at all.
  expect(leaseOf(leaseId)).toMatchObject({ status: 'SELESAI', move_out_on: '2026-02-04' })
  expect(moneyOf(app, leaseOf(leaseId).customer_id)).toMatchObject({ credit: 0, cash: 0 })
})

test('a lease that was mistyped is undone by its first day, and typed anew', () => {
  setDay('2026-03-08')
  const electricity = { mode: 'SUBMETER', price_per_kwh_idr: 1500, fixed_idr: 0 }
  const sari = {
    startOn: '2025-08-10',
    periodMonths: 0,
    billingStartOn: '2026-03-10',
    electricity,
    method: 'OPENING',
  }
  const wrong = tenant({ ...sari, monthlyIdr: 10_000_000 })
  const { customer_id: customerId } = leaseOf(wrong)
  addReading(app.app, unitId, '2026-03-08', 100, { context: 'MASUK', lease_id: wrong })
  // With `OPENING` the deposit counts as held but not as cash received. The 10,000,000 in cash is
  // the rent bill alone.
  expect(moneyOf(app, customerId)).toMatchObject({ held: 1_000_000, cash: 10_000_000 })
  app.core.leases.giveNotice(wrong, '2025-08-10')
  expect(app.core.moveOuts.page(wrong, nothing)).toMatchObject({
    warnings: [],
    openingText: expect.stringContaining('Deposit Rp1.000.000 dari sebelum memakai aplikasi'),
  })
  // Only the rent goes back. The deposit never came in as cash, and the page names it in its
  // opening text instead.
  expect(settle(wrong)).toBe(10_000_000)
  expect(moneyOf(app, customerId)).toMatchObject({ credit: 0, cash: 0, drawer: 0 })

  const right = tenant({ ...sari, customerId, monthlyIdr: 1_000_000 })
  expect(moneyOf(app, customerId)).toMatchObject({ held: 1_000_000, credit: 1_000_000 })
  expect(whoLivesHere(app)).toEqual(['A1 Sari'])
  setDay('2026-04-01')
  addReading(app.app, unitId, '2026-04-01', 200, { period: '2026-04', lease_id: right })
  setDay('2026-04-10')
  const lines = app.db.select(
    `SELECT l.qty_milli FROM bill_invoices i JOIN bill_invoice_lines l ON l.invoice_id = i.id
     WHERE i.schedule_id = ? AND i.period = '2026-04' AND l.kind = 'ELECTRICITY'`,
    [leaseOf(right).schedule_id],
  )
  // The reading of 100 was noted with the undone lease and still counts as the start for the new
  // one: 200 − 100 is 100 kWh, kept in thousandths.
  expect(lines).toEqual([{ qty_milli: 100_000 }])
})

test('what an undone lease was billed for its meter is billed anew', () => {
  setDay('2026-03-10')
  const electricity = { mode: 'SUBMETER', price_per_kwh_idr: 1500, fixed_idr: 0 }
  const sari = { startOn: '2025-08-10', periodMonths: 0, electricity, method: 'OPENING' }
  const wrong = tenant({ ...sari, billingStartOn: '2026-03-10', monthlyIdr: 10_000_000 })
  addReading(app.app, unitId, '2026-03-10', 100, { lease_id: wrong })
  setDay('2026-04-08')
  addReading(app.app, unitId, '2026-04-08', 200, { period: '2026-04', lease_id: wrong })
  setDay('2026-04-10')
  payBills(wrong)
  app.core.leases.giveNotice(wrong, '2025-08-10')
  // Two months of 10,000,000 and 100 kWh at 1,500, which is 150,000.
  expect(settle(wrong)).toBe(20_150_000)
  const { customer_id: customerId } = leaseOf(wrong)
  const right = tenant({ ...sari, billingStartOn: '2026-04-10', customerId, monthlyIdr: 1_000_000 })
  setDay('2026-05-09')
  addReading(app.app, unitId, '2026-05-09', 290, { period: '2026-05', lease_id: right })
  setDay('2026-05-10')
  const lines = app.db.select(
    `SELECT l.label, l.amount_idr FROM bill_invoices i JOIN bill_invoice_lines l ON l.invoice_id = i.id
     WHERE i.schedule_id = ? AND l.kind = 'ELECTRICITY' AND l.deleted_at IS NULL`,
    [leaseOf(right).schedule_id],
  )
  // The use from 100 to 200 was paid back with the wrong lease, so the new bill counts from 100
  // and not from 200: 190 × 1,500 is 285,000.
  expect(lines).toEqual([{ label: 'Listrik 100 → 290, 190 kWh', amount_idr: 285_000 }])
})

test('what was used until the last day is owed, though the bill of a renewal had it', () => {
  const electricity = { mode: 'SUBMETER', price_per_kwh_idr: 1500, fixed_idr: 0 }
  const first = tenant({ startOn: '2026-01-01', electricity })
  addReading(app.app, unitId, '2026-01-01', 100, { lease_id: first })
  setDay('2026-01-27')
  // Read in January but billed with February, so these 90 kWh, 135,000, end up on the bill of the
  // renewal.
  addReading(app.app, unitId, '2026-01-27', 190, { period: '2026-02', lease_id: first })
  const second = renew(first)
  app.core.leases.giveNotice(second, '2026-01-31')
  setDay('2026-01-31')
  addReading(app.app, unitId, '2026-01-31', 200, { context: 'KELUAR', lease_id: second })
  // Deposit and February's rent come back, less the 10 kWh used since the 27th. The 135,000
  // already paid is not returned, as that power was used before the last day.
  expect(settle(second)).toBe(2_000_000 - 15_000)
  // What stays in cash is January's rent and all 100 kWh: 1,000,000 + 150,000.
  expect(moneyOf(app, leaseOf(second).customer_id)).toMatchObject({ credit: 0, cash: 1_150_000 })
})
