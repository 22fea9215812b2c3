/*
 * Checks what is asked of tenants who pay before their next bill is there, and which bill that
 * money ends up on. It covers contracts of some months, those that run on without renewal,
 * renewals, and tenants with several rooms. livesSince gives a tenant whose first bill, if there
 * is one, is paid; tests then move the clock, read the proposal of payForm and pay what it ticked
 * through receive. Whether the money landed well is read from the bill's status and the credit
 * that is left. The clock has to be set before a step, as proposals depend on the day.
 */
import { expect, test } from 'vitest'
import { billOf, moneyOf, pay, payInFull, setMoment } from '../../../../test/bills'
import { newLease } from '../../../../test/leases'
import { billFor, noon, rentsFromMarch, wakeOn } from '../../../../test/rent'
import { addRoom } from '../../../../test/rooms'
import { type TestApp, testStore } from '../../../../test/store'
import { changeSetting } from '../../../store/settings'
import { createLease } from '../../leases/create-lease'
import type { NewLeaseInput } from '../../leases/new-lease'
import { validateRenewal } from '../../leases/renew-lease'
import { refreshAllKosInvoices } from '../refresh-invoices'

/**
 * Charged by the month even where rent is paid for several, so the bills between two rents consist
 * of this alone.
 */
const fixedWater = { mode: 'TETAP', amount_idr: 100_000 }

/** Somebody who pays rent for several months at once, and buys their own electricity. */
async function livesSince(startOn: string, months: number, more: Partial<NewLeaseInput> = {}) {
  // Has to come before the store is made and the lease starts, so that both begin on that day.
  setMoment(noon(startOn))
  const house = await testStore()
  const late = { mode: 'PER_DAY', amount_idr: 10_000 }
  // With 10,000 a day and no days of grace, a bill that stays open past its day soon costs more
  // than its rent.
  changeSetting(house.db, 'kos', { late, graceDays: 0 })
  // Twelve months cost 12,000,000. With 0 months the contract has no period to pay for at once and
  // runs on from month to month.
  const terms = { periodMonths: months, periodPriceIdr: months * 1_000_000 }
  // What a test passes comes last, so it replaces the defaults before it, the electricity
  // included.
  const lease = { ...terms, startOn, electricity: { mode: 'TOKEN' }, ...more }
  const created = createLease(house.app.store(), newLease(addRoom(house), lease))
  // There may be no first bill, as where billing starts long after the tenant moved in.
  if (created.firstInvoiceId) payInFull(house, [created.firstInvoiceId])
  // There is a single lease at this point, so the query needs no condition.
  const { id } = house.db.selectOne<{ id: string }>('SELECT customer_id AS id FROM kos_leases')!
  return { ...house, leaseId: created.leaseId, customerId: id, terms }
}

/** With what "Terima pembayaran" has ticked. */
function receive(house: TestApp, customerId: string, amountIdr: number) {
  // With an early proposal the money goes to the paid bill it names, otherwise to the ticked ones.
  // The flag follows the same choice, since payKosBills treats the first bill as paid already when
  // isEarly is set.
  const { early, chosenIds } = house.core.bills.payForm({ customerId })
  const invoiceIds = early ? [early.billId] : chosenIds
  return pay(house, { invoiceIds, amountIdr, isEarly: early !== undefined })[0]!
}

const scheduleOf = ({ db, leaseId }: TestApp & { leaseId: string }) =>
  db.selectOne<{ id: string }>('SELECT schedule_id AS id FROM kos_leases WHERE id = ?', [leaseId])!
    .id

/**
 * The lease is passed apart from the house, because a renewal is a lease of its own with its own
 * schedule.
 */
function issue(house: TestApp, leaseId: string, period: string) {
  const bill = billFor(house, scheduleOf({ ...house, leaseId }), period)
  house.core.payments.issueInvoices([bill])
  return bill
}

// With null the first year has a bill that was paid; with the date of the renewal there is none
// before it that early money could stand on.
test.each([
  ['was billed', null],
  ['was paid before the app was in use', '2027-01-12'],
])(
  'a year that is renewed early is paid at once, where the one before %s',
  async (_, billingStartOn) => {
    const house = await livesSince('2026-01-12', 12, { billingStartOn })
    const { core, leaseId, customerId } = house
    setMoment(noon('2026-12-21'))
    core.leases.renew(leaseId, { months: 12, depositTopUpIdr: 0 })
    const { paymentId } = receive(house, customerId, 12_000_000)
    expect(core.payments.receiptWaText(paymentId).text).toContain('Sewa 12 bulan: Rp12')
    // No credit is left, so the whole 12,000,000 went to the renewal's bill.
    expect(moneyOf(house, customerId).credit).toBe(0)
  },
)

test('a first part of the next year is for its bill, where nothing is due until then', async () => {
  const house = await livesSince('2026-01-12', 12)
  const { core, leaseId, customerId } = house
  setMoment(noon('2026-11-20'))
  core.leases.renew(leaseId, { months: 12, depositTopUpIdr: 0 })
  const [billId] = core.bills.payForm({ customerId }).chosenIds
  // 2,000,000 is far less than a year's rent, yet no other bill comes before January, as this
  // tenant buys electricity by token and has no water to pay. So it counts as a part of the
  // renewal.
  receive(house, customerId, 2_000_000)
  expect(billOf(house, billId!)).toMatchObject({ status: 'PART', paid: 2_000_000 })
})

test('money for the water of the next month is not for the renewal after it', async () => {
  const house = await livesSince('2026-09-12', 3, { water: fixedWater })
  const { core, leaseId, customerId } = house
  setMoment(noon('2026-10-12'))
  payInFull(house, [issue(house, leaseId, '2026-10')])
  setMoment(noon('2026-10-25'))
  expect(core.bills.payForm({ customerId }).early?.amountIdr).toBe(100_000)
  core.leases.renew(leaseId, { months: 3, depositTopUpIdr: 0 })
  // The renewal starts on 12 December, but November's water is billed before that. On the
  // renewal's bill this money would be missing for November, which has to be paid by it below.
  receive(house, customerId, 100_000)
  setMoment(noon('2026-11-08'))
  const november = issue(house, leaseId, '2026-11')
  wakeOn('2026-11-20', house)
  expect(billOf(house, november).status).toBe('PAID')
})

test('rent for a year that nobody has renewed yet is not for another room in June', async () => {
  const house = await livesSince('2026-01-12', 12)
  const { app, leaseId, customerId, terms } = house
  setMoment(noon('2026-12-01'))
  // The other room costs the same 12,000,000 for a year, so the amount alone can't tell which of
  // the two the money is for.
  const june = { ...terms, customerId, startOn: '2027-06-01', electricity: { mode: 'TOKEN' } }
  createLease(app.store(), newLease(addRoom(house, { code: '202' }), june))
  setMoment(noon('2026-12-21'))
  // Paid before the renewal exists: the money has to wait until January's bill is issued, and not
  // go to the lease for June that is there already.
  receive(house, customerId, 12_000_000)
  const renewal = validateRenewal(app.store(), leaseId, { months: 12, depositTopUpIdr: 0 })
  setMoment(noon('2027-01-08'))
  expect(billOf(house, issue(house, renewal.leaseId, '2027-01')).status).toBe('PAID')
})

test('rent for a month that nobody has renewed yet is not for another room in June', async () => {
  const house = await livesSince('2026-01-12', 1)
  const { app, leaseId, customerId } = house
  setMoment(noon('2026-02-01'))
  // As above, but with a contract of one month, whose renewal is due within a week of the payment.
  const june = { customerId, startOn: '2026-06-01' }
  createLease(app.store(), newLease(addRoom(house, { code: '202' }), june))
  setMoment(noon('2026-02-05'))
  receive(house, customerId, 1_000_000)
  const renewal = validateRenewal(app.store(), leaseId, { months: 1, depositTopUpIdr: 0 })
  const february = issue(house, renewal.leaseId, '2026-02')
  wakeOn('2026-02-20', house)
  expect(billOf(house, february).status).toBe('PAID')
})

test('nobody brings rent for a room that the next tenant has signed for', async () => {
  const house = await livesSince('2026-01-12', 1)
  const { app, core, db, customerId } = house
  const { id } = db.selectOne<{ id: string }>('SELECT id FROM kos_units')!
  const next = { name: 'Budi', phone: '0812', startOn: '2026-06-12' }
  // The next tenant signs for the same room, from June on.
  const { leaseId } = createLease(app.store(), newLease(id, next))
  // Until June there are months for which they may renew.
  expect(core.bills.payForm({ customerId }).early?.amountIdr).toBe(1_000_000)
  // The first contract ends on 11 February, so a start on the 12th leaves no month to renew for.
  // Then there is no proposal at all, which differs from one of 0.
  db.execute("UPDATE kos_leases SET start_on = '2026-02-12' WHERE id = ?", [leaseId])
  expect(core.bills.payForm({ customerId }).early).toBeUndefined()
})

test('rent is asked for the rooms that get bills, rather than for one that may be renewed', async () => {
  const house = await livesSince('2026-01-12', 1)
  const { app, core, customerId } = house
  // This room runs on from month to month and will surely get a bill, while the first one gets its
  // next just by a renewal.
  const monthly = { customerId, startOn: '2026-01-12', periodMonths: 0, monthlyIdr: 1_500_000 }
  const { firstInvoiceId } = createLease(
    app.store(),
    newLease(addRoom(house, { code: '202' }), monthly),
  )
  payInFull(house, [firstInvoiceId!])
  const asked = () => core.bills.payForm({ customerId }).early?.amountIdr
  // Not 2,500,000: the 1,000,000 of the room that may be renewed is left out.
  expect(asked()).toBe(1_500_000)
  const third = newLease(addRoom(house, { code: '203' }), { ...monthly, monthlyIdr: 700_000 })
  payInFull(house, [createLease(app.store(), third).firstInvoiceId!])
  // 1,500,000 and 700,000, the two rooms that run on.
  expect(asked()).toBe(2_200_000)
})

test('the rest of a renewal that was paid for in part before ends it', async () => {
  const house = await livesSince('2026-09-12', 3, { water: fixedWater })
  const { core, customerId, leaseId } = house
  setMoment(noon('2026-10-12'))
  payInFull(house, [issue(house, leaseId, '2026-10')])
  setMoment(noon('2026-10-20'))
  // Paid before the renewal is there, so it waits as money for the next rent.
  receive(house, customerId, 2_500_000)
  core.leases.renew(leaseId, { months: 3, depositTopUpIdr: 0 })
  const [bill] = core.bills.payForm({ customerId }).bills
  // Three months and one month of water make 3,100,000, of which 2,500,000 was brought before.
  expect(bill!.dueIdr - bill!.coveredIdr).toBe(600_000)
  // As small a sum as this would be kept for the water of November, if it weren't exactly what the
  // renewal still lacks.
  receive(house, customerId, 600_000)
  expect([billOf(house, bill!.id).status, moneyOf(house, customerId).credit]).toEqual(['PAID', 0])
})

test('a year that was noted twice is shown at home, until rent follows soon', async () => {
  const house = await livesSince('2026-01-12', 12)
  setMoment(noon('2026-02-01'))
  // The year was paid when the tenant moved in, so these 12,000,000 have no rent to go to until
  // January.
  receive(house, house.customerId, 12_000_000)
  const overpaid = () => house.core.kosHome.view().house!.money!.overpaid
  expect(overpaid()).toMatchObject([{ details: expect.stringContaining('Rp12.000.000') }])
  setMoment(noon('2026-12-01'))
  // Six weeks before 12 January the same money passes for the next year's rent.
  expect(overpaid()).toEqual([])
})

test('rent for three months is none too much once the first of them is out', async () => {
  setMoment(noon('2026-03-08'))
  const house = await testStore()
  const { customerId, march, scheduleId } = rentsFromMarch(house, '101')
  pay(house, { invoiceIds: [march] })
  setMoment(noon('2026-03-26'))
  receive(house, customerId, 3_000_000)
  setMoment(noon('2026-04-05'))
  house.core.payments.issueInvoices([billFor(house, scheduleId, '2026-04')])
  // April took 1,000,000 of the 3,000,000; the rest is for the two months after it and is no
  // reason for a warning.
  expect(moneyOf(house, customerId).credit).toBe(2_000_000)
  expect(house.core.kosHome.view().house!.money!.overpaid).toEqual([])
})

test('nobody is reminded of a renewal that they paid in part and took back', async () => {
  const house = await livesSince('2026-01-12', 12)
  const { core, leaseId, customerId } = house
  setMoment(noon('2026-12-21'))
  core.leases.renew(leaseId, { months: 12, depositTopUpIdr: 0 })
  receive(house, customerId, 5_000_000)
  // The notice ends the stay on the day before the renewal would start, so its bill with 7,000,000
  // open asks for nothing more.
  core.leases.giveNotice(leaseId, '2027-01-11')
  setMoment(noon('2027-01-10'))
  expect(core.bills.reminders()).toEqual([])
})

test('who brings the rent of two rooms has both bills ticked', async () => {
  setMoment(noon('2026-03-10'))
  const house = await testStore()
  const { customerId, march } = rentsFromMarch(house, '101')
  pay(house, { invoiceIds: [march] })
  const rooms = ['202', '203'].map((code) => addRoom(house, { code }))
  const bills = rooms.map((room) => {
    const lease = newLease(room, { customerId, startOn: '2026-03-10' })
    return createLease(house.app.store(), lease).firstInvoiceId
  })
  // Compared as sets, since both bills are of one day and their order doesn't matter here.
  expect(new Set(house.core.bills.payForm({ customerId }).chosenIds)).toEqual(new Set(bills))
})

test('after some days in the first month, the rent of the next is a whole one', async () => {
  const dueRule = { dueRule: 'FIXED_DAY', monthlyIdr: 1_000_000, periodPriceIdr: null }
  setMoment(noon('2026-01-20'))
  const house = await testStore()
  // The first bill is then for the days from 20 January on and not for a whole month, so its sum
  // can't serve as the next rent.
  changeSetting(house.db, 'kos', { prorateIn: true })
  const lease = newLease(addRoom(house), { startOn: '2026-01-20', periodMonths: 0, ...dueRule })
  payInFull(house, [createLease(house.app.store(), lease).firstInvoiceId!])
  const { id } = house.db.selectOne<{ id: string }>('SELECT customer_id AS id FROM kos_leases')!
  setMoment(noon('2026-01-24'))
  expect(house.core.bills.payForm({ customerId: id }).early?.amountIdr).toBe(1_000_000)
})

// Months of the contract, the day of asking and the proposed sum. One month from 12 January is
// paid until 11 February: on 20 February one more is owed, while on 10 March the month that starts
// on the 12th is added, which makes 2,000,000. With a year just paid, the proposal is still there,
// but at 0.
test.each([
  [1, '2026-02-08', 1_000_000],
  // Nobody has renewed it since.
  [1, '2026-02-20', 1_000_000],
  [1, '2026-03-10', 2_000_000],
  [3, '2026-04-08', 3_000_000],
  [12, '2026-12-20', 12_000_000],
  // Just paid.
  [12, '2026-02-01', 0],
])('rent for %i months since 12 January is proposed on %s as it will be due', async (...row) => {
  const [months, day, amountIdr] = row
  const { core, customerId } = await livesSince('2026-01-12', months)
  setMoment(noon(day))
  expect(core.bills.payForm({ customerId }).early).toMatchObject({ amountIdr })
})

test('rent that is brought early each month is proposed each time, though nobody sends bills', async () => {
  const house = await livesSince('2026-01-05', 0)
  // On the 25th the next rent is due on the 5th. What was brought a month earlier has to count for
  // the month in between, or the proposal would fall to 0 or grow with each round.
  for (const day of ['2026-01-25', '2026-02-25', '2026-03-25', '2026-04-25']) {
    wakeOn(day, house)
    refreshAllKosInvoices(house.app.store(), (error) => {
      throw error
    })
    const amountIdr = house.core.bills.payForm({ customerId: house.customerId }).early?.amountIdr
    // The day is compared along with the sum so that a failure tells in which month it happened.
    expect([day, amountIdr]).toEqual([day, 1_000_000])
    receive(house, house.customerId, amountIdr!)
  }
})

test('rent that was noted is not proposed again while its bill waits for the meter', async () => {
  const electricity = { mode: 'SUBMETER', price_per_kwh_idr: 2_000 }
  const house = await livesSince('2026-01-10', 0, { electricity })
  const { customerId } = house
  const proposed = () => house.core.bills.payForm({ customerId }).early?.amountIdr
  wakeOn('2026-02-10', house)
  // Called for the bill itself, whose id isn't needed; it can't go out before the meter is read.
  billFor(house, scheduleOf(house), '2026-02')
  expect(proposed()).toBe(1_000_000)
  receive(house, customerId, 1_000_000)
  setMoment(noon('2026-02-12'))
  // The 1,000,000 stands for February's rent although its bill still isn't issued.
  expect(proposed()).toBe(0)
  // Nobody has read it since, and the next rent comes.
  setMoment(noon('2026-02-25'))
  // Now it is March's rent, due on the 10th; February's isn't asked for a second time.
  expect(proposed()).toBe(1_000_000)
})

test('only a renewal brings the next bill of a contract that ends', async () => {
  const house = await livesSince('2026-01-12', 1)
  const { core, leaseId, customerId } = house
  const needsRenewal = () => core.bills.payForm({ customerId }).early?.needsRenewal
  setMoment(noon('2026-02-10'))
  expect(needsRenewal()).toBe(true)
  receive(house, customerId, 1_000_000)
  // Money alone doesn't renew the contract, so the hint stays until somebody does.
  expect(needsRenewal()).toBe(true)
  core.leases.renew(leaseId, { months: 3, depositTopUpIdr: 0 })
  receive(house, customerId, 2_000_000)
  expect(needsRenewal()).toBe(false)
  const monthly = await livesSince('2026-01-12', 0)
  // The house carries customerId, so it can be passed as it is. A contract that runs on gets its
  // next bill without a renewal.
  expect(monthly.core.bills.payForm(monthly).early).toMatchObject({ needsRenewal: false })
})

test('who has paid for a year is asked for what they use, and not for the next year', async () => {
  const electricity = { mode: 'SUBMETER', price_per_kwh_idr: 2_000 }
  const house = await livesSince('2026-03-05', 12, { electricity })
  setMoment(noon('2026-03-25'))
  const { early } = house.core.bills.payForm({ customerId: house.customerId })
  // April's bill will hold just the electricity used, which nobody knows yet, so the sum is 0
  // instead of another 12,000,000.
  expect(early).toMatchObject({ amountIdr: 0, lacksUse: false })
})

test('who had paid for a year before the app is asked for a whole one after it', async () => {
  const house = await livesSince('2026-01-12', 12, {
    billingStartOn: '2027-01-12',
    water: fixedWater,
  })
  const { core, leaseId, customerId } = house
  // Issues and pays the water from February to December, so that the last bill before the renewal
  // is one of 100,000 without rent.
  for (let month = 2; month <= 12; month++) {
    const period = `2026-${String(month).padStart(2, '0')}`
    setMoment(noon(`${period}-12`))
    payInFull(house, [issue(house, leaseId, period)])
  }
  setMoment(noon('2027-01-02'))
  // 12,000,000 of rent and 100,000 of water: the proposal can't be taken over from the bill
  // before.
  expect(core.bills.payForm({ customerId }).early?.amountIdr).toBe(12_100_000)
})

test('beside a room that is paid for a year, the rent of the other one is asked for', async () => {
  // Once the room paid for a year gets no bills in between, and once it gets them for electricity;
  // the other room has a contract of one month, then one that runs on.
  for (const [months, electricity] of [
    [1, { mode: 'TOKEN' }],
    [0, { mode: 'SUBMETER', price_per_kwh_idr: 2_000 }],
  ] as const) {
    const house = await livesSince('2026-01-05', 12, { electricity })
    const { app, core, customerId } = house
    setMoment(noon('2026-01-20'))
    const other = { customerId, startOn: '2026-01-20', monthlyIdr: 700_000, periodMonths: months }
    const lease = newLease(addRoom(house, { code: '102' }), other)
    payInFull(house, [createLease(app.store(), lease).firstInvoiceId!])
    setMoment(noon('2026-01-25'))
    // Just the second room: the first has its rent paid until January of the next year.
    expect(core.bills.payForm({ customerId }).early?.amountIdr).toBe(700_000)
  }
})

test('the next bill has nothing of what the last one had for once', async () => {
  const house = await livesSince('2026-01-12', 0, { billingStartOn: null })
  const { core, leaseId, customerId } = house
  setMoment(noon('2026-02-12'))
  const invoiceId = issue(house, leaseId, '2026-02')
  // The discount makes this bill 750,000, but it belongs to February alone and must not lower what
  // is proposed for March.
  const line = { invoiceId, kind: 'DISCOUNT', label: 'Diskon', amountIdr: -250_000 }
  core.payments.addInvoiceLine(line)
  payInFull(house, [invoiceId])
  setMoment(noon('2026-03-02'))
  expect(core.bills.payForm({ customerId }).early?.amountIdr).toBe(1_000_000)
})

test('of two rooms, that is proposed which is due first, unless both are within days', async () => {
  const house = await livesSince('2026-01-10', 0)
  const { app, core, customerId } = house
  // Adds a room that starts on the given day, named after that day so that codes differ, and pays
  // its first bill. It moves the clock too, so the calls have to go forward in time.
  const rent = (startOn: string, monthlyIdr: number) => {
    setMoment(noon(startOn))
    const room = newLease(addRoom(house, { code: startOn }), { customerId, startOn, monthlyIdr })
    payInFull(house, [createLease(app.store(), room).firstInvoiceId!])
  }
  rent('2026-01-14', 700_000)
  rent('2026-01-25', 1_500_000)
  setMoment(noon('2026-01-28'))
  // The rents of 10 and 14 February are four days apart and are asked for together, 1,000,000 and
  // 700,000. That of the 25th waits for its turn.
  expect(core.bills.payForm({ customerId }).early?.amountIdr).toBe(1_700_000)
  receive(house, customerId, 1_700_000)
  expect(core.bills.payForm({ customerId }).early?.amountIdr).toBe(1_500_000)
  receive(house, customerId, 1_500_000)
  // With the next rent of all three rooms brought, nothing is left to propose on this day.
  expect(core.bills.payForm({ customerId }).early?.amountIdr).toBe(0)
})
