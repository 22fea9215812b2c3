/*
 * Follows rent that is paid on bills nobody has issued yet: by a caretaker, beside credit, noted
 * twice, held up by a meter, or while the owner changes the bill on another phone. Tests move the
 * clock, get the draft of a month, sign somebody in and pay, then compare the bill with the lists
 * and warnings shown to people. The order counts: the clock decides what is due, and whoever
 * signed in last is the one for whom later calls run.
 */
import { expect, test } from 'vitest'
import { billOf, issueBills, moneyOf, pay, payInFull, setMoment } from '../../../../test/bills'
import { addBilledLease } from '../../../../test/leases'
import { billFor, noon, paid, rentsFromMarch, twoPhones } from '../../../../test/rent'
import { addRoom } from '../../../../test/rooms'
import { addStaff, signInAs, type TestApp, testStore } from '../../../../test/store'
import { postCustomerCredit } from '../../../backoffice/customers/customer-credit'
import { refreshAllKosInvoices } from '../refresh-invoices'

/**
 * Whoever is added here stays signed in on that phone, so tests that need the owner's view
 * afterwards sign the owner in again.
 */
const caretaker = (house: TestApp) => signInAs(house, addStaff(house, 'PETUGAS', { name: 'Joko' }))

test('the caretaker takes rent for a bill that nobody has issued, on that bill', async () => {
  setMoment(noon('2026-03-08'))
  const house = await testStore()
  const { core } = house
  const { march, customerId, scheduleId } = rentsFromMarch(house, '001', 'Ani')
  payInFull(house, [march])
  setMoment(noon('2026-04-20'))
  const april = billFor(house, scheduleId, '2026-04')
  caretaker(house)
  expect(core.bills.payers()).toMatchObject([
    {
      title: '001 · Ani',
      details: '1 tagihan · Rp1.000.000 · jatuh tempo 10 Apr 2026',
      isLate: true,
    },
  ])
  // A draft is ticked like an issued bill, since paying it is what issues it.
  expect(core.bills.payForm({ customerId }).chosenIds).toEqual([april])
  // The caretaker gets no ids to issue, just the text that one bill is ready and that the managers
  // send it.
  expect(core.bills.list('2026-04')).toMatchObject({
    readyIds: [],
    readyText: '1 tagihan siap, dikirim oleh pengelola.',
  })
  const payment = { invoiceIds: [april], amountIdr: 1_000_000, method: 'CASH', idempotencyKey: 'a' }
  // A note isn't a stored payment yet: undoing it leaves the bill a draft with nothing paid, and
  // the same key can be noted again afterwards.
  core.payments.notePayment(payment)
  core.payments.undoPayment('a')
  expect(billOf(house, april)).toMatchObject({ status: 'DRAFT', paid: 0 })
  core.payments.notePayment(payment)
  // Storing the note takes the bill from draft to paid in one go, and the receipt already names it
  // by its number.
  const [stored] = core.payments.storeNotedPayment('a')
  expect(billOf(house, april)).toEqual(paid)
  expect(core.payments.receiptWaText(stored!.paymentId).text).toContain(
    'Tagihan 001-2604 (periode 2026-04)',
  )

  // The first bill of a new tenant as well, and two months on one day are no payment noted twice.
  signInAs(house, house.ownerId)
  const budi = addBilledLease(house, addRoom(house, { code: '002' }), { start_on: '2026-04-20' })
  setMoment(noon('2026-05-18'))
  const bills = ['2026-04', '2026-05'].map((month) => billFor(house, budi.scheduleId, month))
  caretaker(house)
  for (const bill of bills)
    expect(pay(house, { invoiceIds: [bill] })).toMatchObject([{ status: 'PAID' }])
  signInAs(house, house.ownerId)
  // The list has to be there and be empty; a missing money section would give undefined and fail.
  expect(core.kosHome.view().house?.money?.twicePaid).toEqual([])
})

test('credit for bills that are not out yet is not asked for again', async () => {
  setMoment(noon('2026-03-08'))
  const house = await testStore()
  const { core, app } = house
  // Both owe 1,000,000 for April. Ani's credit of 400,000 covers a part of it, Budi's 1,000,000
  // covers the whole, so he moves from those who owe to those who may pay early.
  const [ani, budi] = [rentsFromMarch(house, '101', 'Ani'), rentsFromMarch(house, '102', 'Budi')]
  for (const { march } of [ani, budi]) payInFull(house, [march])
  const credit = { kind: 'ADJUST', note: null } as const
  postCustomerCredit(app.store(), { ...credit, customerId: ani.customerId, amount: 400_000 })
  postCustomerCredit(app.store(), { ...credit, customerId: budi.customerId, amount: 1_000_000 })
  setMoment(noon('2026-04-08'))
  const april = billFor(house, ani.scheduleId, '2026-04')
  caretaker(house)
  expect(core.bills.payers().map(({ title }) => title)).toEqual(['101 · Ani'])
  expect(core.bills.earlyPayers()).toMatchObject([
    { title: '102 · Budi', details: 'Lunas · saldo Rp1.000.000' },
  ])
  const { bills } = core.bills.payForm({ customerId: ani.customerId })
  // dueIdr stays the whole rent and coveredIdr tells what credit will pay, so 600,000 is left to
  // ask for.
  expect(bills).toMatchObject([{ id: april, dueIdr: 1_000_000, coveredIdr: 400_000 }])
  // 600,000 isn't less than what is owed after credit, so billBeforeRent leaves it to this bill.
  // The credit then pays the other 400,000, which is why the status is read again after the
  // transaction.
  expect(pay(house, { invoiceIds: [april], amountIdr: 600_000 })).toMatchObject([
    { status: 'PAID' },
  ])
})

test('one month noted by two people is told, also where the second is for the next bill', async () => {
  setMoment(noon('2026-03-08'))
  const house = await testStore()
  const { march } = rentsFromMarch(house, '101', 'Ani')
  payInFull(house, [march])
  setMoment('2026-03-08T09:00:00Z')
  // March is paid already, so this second payment stands on its bill as money for the next one.
  pay(house, { invoiceIds: [march], isEarly: true })
  // Without its first letter, as one text starts a sentence with it and the other goes on after a
  // colon.
  const ending = 'ua pembayaran sama besar dalam 24 jam, satu untuk tagihan berikutnya.'
  expect(house.core.kosHome.view().house?.money?.twicePaid).toMatchObject([
    { details: `Tagihan 101-2603. D${ending}` },
  ])
  expect(house.core.bills.detail(march).twicePaid?.text).toBe(
    `Mungkin dicatat dua kali: d${ending}`,
  )
})

test('late rent that waits for its meter is seen wherever somebody looks for it', async () => {
  setMoment(noon('2026-01-10'))
  const house = await testStore()
  const { core } = house
  const electricity = { mode: 'SUBMETER', price_per_kwh_idr: 1_500 }
  for (let room = 1; room <= 5; room++) {
    const unitId = addRoom(house, { code: `A${room}` })
    const lease = addBilledLease(house, unitId, { start_on: '2026-01-10' }, { electricity })
    // Just the first bill of each room is paid; those of February and March stay open and wait for
    // a reading.
    payInFull(house, issueBills(house, lease.scheduleId).slice(0, 1))
  }
  setMoment(noon('2026-03-31'))
  // Rethrowing makes the test fail on a bill that can't be refreshed, which would otherwise go
  // unnoticed here.
  refreshAllKosInvoices(house.app.store(), (error) => {
    throw error
  })
  // Five rooms with two months each give 10 bills of 1,000,000, and the month named is the earlier
  // of the two.
  expect(core.bills.unpaid().unissued).toEqual({
    text: '10 tagihan lewat jatuh tempo belum terbit · Rp10.000.000',
    month: '2026-02',
  })
  expect(core.kosHome.view().house?.money).toMatchObject({
    ready: 0,
    lateMonths: { ready: undefined, heldUp: '2026-02' },
    toCheck: { title: 'Menunggu meteran 10', details: 'Ada yang lewat jatuh tempo' },
  })
})

/**
 * What the owner does on the first phone before it hears of the caretaker's payment.
 */
type Act = (owner: TestApp, april: string) => unknown

const add =
  (kind: string, amountIdr: number): Act =>
  ({ core }, invoiceId) =>
    core.payments.addInvoiceLine({ invoiceId, kind, amountIdr, label: 'AC' })

// The columns after the act are the bill's status, what counts as paid on it, and the sums told as
// too much. A discount of 100,000 leaves 900,000 to pay, so 100,000 of the 1,000,000 is over; a
// fee of 50,000 makes it 1,050,000, so the same money is just a part.
test.each<[string, Act, string, number, string[]]>([
  ['issues it', ({ core }, april) => core.payments.issueInvoices([april]), 'PAID', 1_000_000, []],
  ['gives a discount', add('DISCOUNT', -100_000), 'PAID', 900_000, ['Rp100.000']],
  ['adds a line', add('FEE', 50_000), 'PART', 1_000_000, []],
  [
    'takes the rent as well',
    (owner, april) => pay(owner, { invoiceIds: [april], method: 'TRANSFER' }),
    'PAID',
    1_000_000,
    ['Rp1.000.000'],
  ],
])('rent taken without a signal, while the owner %s', async (_, act, status, paidIdr, tooMuch) => {
  const { first, second, meet, both, march, scheduleId, customerId } = await twoPhones()
  payInFull(first, [march])
  setMoment(noon('2026-04-08'))
  const april = billFor(first, scheduleId, '2026-04')
  // The second phone has to know the draft before the two lose touch, or there would be nothing to
  // pay there.
  await meet()
  caretaker(second)
  act(first, april)
  setMoment('2026-04-08T06:00:00Z')
  pay(second, { invoiceIds: [april] })
  await meet()
  both((phone) => billOf(phone, april).status, status)
  both((phone) => billOf(phone, april).paid, paidIdr)
  // What was paid too much doesn't turn into credit by itself: it is told to the owner below.
  both((phone) => moneyOf(phone, customerId).credit, 0)
  const told = first.core.kosHome.view().house?.money?.twicePaid.map(({ details }) => details)
  expect(told).toEqual(tooMuch.map((idr) => `Tagihan 101-2604 dibayar lebih ${idr}.`))
})
