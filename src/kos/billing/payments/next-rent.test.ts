/*
 * Checks how money is split between an old fine, the next rent and credit. The usual start is
 * aniWithFine: March rent is paid, its fine of 20.000 is open, and April is still to come. Money
 * then arrives by form, transfer or a second phone, the clock moves on, and April is issued to
 * show what was kept for it. Tests with two phones note things apart, let them meet, and expect
 * the same result on both. As fines and credit depend on the day, setMoment or wakeOn must come
 * before the step that it dates.
 */
import { expect, test } from 'vitest'
import { billOf, issueBills, moneyOf, pay, payInFull, setMoment } from '../../../../test/bills'
import { receiveRequest } from '../../../../test/cloud/tenants'
import { addBilledLease, newLease } from '../../../../test/leases'
import {
  billFor,
  cancelPayment,
  noon,
  paid,
  rentsFromMarch,
  twoPhones,
  wakeOn,
} from '../../../../test/rent'
import { addRoom } from '../../../../test/rooms'
import { addStaff, signInAs, type TestApp, testStore } from '../../../../test/store'
import { postCustomerCredit } from '../../../backoffice/customers/customer-credit'
import { waiveLateFee } from '../../../billing/payments/bill-changes'
import { payInvoice } from '../../../billing/payments/pay-invoice'
import { newId } from '../../../db/ids'
import { createLease } from '../../leases/create-lease'
import { addLeaseDeposit } from '../../leases/lease-money'
import { acceptTransferProof } from '../../link/transfer-proofs'
import { validateMoveOutFinish } from '../../move-out/finish-move-out'
import { readMoveOutChoices } from '../../move-out/move-out-choices'

/**
 * What two late days cost under the daily rule. The ONCE rule takes it as its whole amount, so
 * both modes start from the same open sum.
 */
const FINE = 20_000

/** March was paid two days late, without its fine. */
async function aniWithFine(lateMode = 'PER_DAY') {
  setMoment(noon('2026-03-08'))
  const house = await testStore()
  const ani = rentsFromMarch(house, '101', 'Ani')
  // Must run before the late payment, so that the fine is already reckoned by this rule when the
  // money comes.
  if (lateMode !== 'PER_DAY') {
    const rule = JSON.stringify({ mode: lateMode, amount_idr: FINE })
    house.db.execute('UPDATE bill_invoices SET late_rule_json = ?', [rule])
  }
  setMoment(noon('2026-03-12'))
  // No sum is given, and 1.000.000 is what arrives: the bare rent. The check below makes sure that
  // exactly the fine is left, as the tests rely on it.
  pay(house, { invoiceIds: [ani.march] })
  expect(billOf(house, ani.march)).toEqual(fined)
  return { ...house, ...ani }
}

const fined = { status: 'PART', total: 1_000_000 + FINE, paid: 1_000_000 }
const finePaid = { status: 'PAID', total: 1_000_000 + FINE, paid: 1_000_000 + FINE }

function issueApril(house: TestApp, scheduleId: string) {
  const april = billFor(house, scheduleId, '2026-04')
  house.core.payments.issueInvoices([april])
  return april
}

const lackingOf = (house: TestApp, id: string) => {
  const { total, paid: paidIdr } = billOf(house, id)
  return total - paidIdr
}

// The columns are mode, sum brought, what the fine lacks, what April lacks, and credit left. Of
// 50.000 the fine takes 20.000, and 30.000 cuts April to 970.000. But 500.000 counts as part of
// the next rent, so the fine stays open and April lacks 500.000. Only 1.020.000 settles both. Of
// 2.000.000 one half pays April and the other stays as credit, still without touching the fine.
test.each([
  ['PER_DAY', 20_000, 0, 1_000_000, 0],
  ['PER_DAY', 10_000, 10_000, 1_000_000, 0],
  ['PER_DAY', 50_000, 0, 970_000, 0],
  ['PER_DAY', 500_000, FINE, 500_000, 0],
  ['PER_DAY', 1_000_000, FINE, 0, 0],
  ['PER_DAY', 1_020_000, 0, 0, 0],
  ['PER_DAY', 2_000_000, FINE, 0, 1_000_000],
  ['ONCE', 20_000, 0, 1_000_000, 0],
  ['ONCE', 1_000_000, FINE, 0, 0],
])(
  'fined %s: of Rp%i before the next bill, the fine still lacks %i and the next rent %i',
  async (mode, amountIdr, fineIdr, rentIdr, creditIdr) => {
    const house = await aniWithFine(mode)
    const { march, scheduleId, customerId } = house
    setMoment(noon('2026-03-25'))
    pay(house, { invoiceIds: [march], amountIdr })
    // April falls due on the 10th, as March did, so on the 8th it has no fine that would blur the
    // sums.
    setMoment(noon('2026-04-08'))
    const april = issueApril(house, scheduleId)
    expect([march, april].map((id) => lackingOf(house, id))).toEqual([fineIdr, rentIdr])
    expect(moneyOf(house, customerId).credit).toBe(creditIdr)
  },
)

// The tenant brings 2.000.000 for a fine and one rent. April takes 1.000.000. The rest is a full
// rent again, so it is kept for the bill after that, and the fine of 20.000 stays open.
test('the caretaker takes the next rent beside an old fine, on its own bill', async () => {
  const house = await aniWithFine()
  const { core, march, scheduleId, customerId } = house
  setMoment(noon('2026-04-08'))
  const april = billFor(house, scheduleId, '2026-04')
  signInAs(house, addStaff(house, 'PETUGAS', { name: 'Pak Joko' }))
  // The form ticks the old bill and the next one together, and shows the last payment, so that the
  // caretaker can see that March rent did come.
  const form = core.bills.payForm({ customerId })
  expect(form).toMatchObject({
    chosenIds: [march, april],
    lastPaidText: expect.stringContaining('Terakhir dibayar Rp1.000.000 pada 12 Mar 2026'),
  })
  const both = { invoiceIds: form.chosenIds, method: 'CASH' }
  const noted = { ...both, amountIdr: 2_000_000, idempotencyKey: 'layar' }
  core.payments.notePayment(noted)
  const results = core.payments.storeNotedPayment('layar')
  // April comes first although March was first in the request. For March nothing is applied and
  // 1.000.000 is excess, which is why it remains PART.
  expect(results).toMatchObject([
    { invoiceId: april, appliedIdr: 1_000_000, excessIdr: 0, status: 'PAID' },
    { invoiceId: march, appliedIdr: 0, excessIdr: 1_000_000, status: 'PART' },
  ])
  // A second tap, and the same once more without a network in between.
  expect(core.payments.storeNotedPayment('layar')).toEqual(results)
  // The key `layar` ties these calls together: a repeat finds what was stored and returns it,
  // whichever way it comes in.
  expect(core.payments.payKosBills(noted)).toEqual(results)
  const [rent, early] = results.map(({ paymentId }) => core.payments.receiptWaText(paymentId).text)
  expect(rent).toContain('Tagihan 101-2604 (periode 2026-04)')
  expect(early).toContain('periode berikutnya sebesar Rp1.000.000 sudah kami terima.')
  expect(early).not.toContain('Sisa')
  signInAs(house, house.ownerId)
  expect(core.bills.detail(march)).toMatchObject({
    totals: { balance: 'Rp20.000', creditLabel: 'Saldo penghuni, untuk tagihan berikutnya' },
    payments: [{ isForNextBill: false }, { isForNextBill: true }],
  })
  // Nothing says that the credit pays the fine, now or tomorrow.
  expect(core.bills.payers()).toMatchObject([{ details: '1 tagihan · Rp20.000 · telat 2 hari' }])
  // Cancelling the rent of April would open that bill while 1.000.000 of credit lies there, so the
  // note tells what happens to the credit tomorrow. For the fine there is no such warning.
  expect(core.payments.cancelNotes(results[0]!.paymentId).join()).toContain('Besok saldo itu')
  const [fine] = pay(house, { invoiceIds: [march], amountIdr: FINE })
  expect(core.payments.cancelNotes(fine!.paymentId).join()).not.toContain('Besok')
  expect(billOf(house, march)).toEqual(finePaid)
})

// Both bills are ticked, but exactly 20.000 is typed. The sum decides, not the ticks: the fine
// gets it, and April still lacks its full 1.000.000.
test('just the fine, typed beside the next bill that the form ticks as well, pays the fine', async () => {
  const house = await aniWithFine()
  const { march, scheduleId, customerId } = house
  setMoment(noon('2026-04-06'))
  const april = billFor(house, scheduleId, '2026-04')
  const { chosenIds } = house.core.bills.payForm({ customerId })
  expect(chosenIds).toEqual([march, april])
  pay(house, { invoiceIds: chosenIds, amountIdr: FINE })
  expect([march, april].map((id) => lackingOf(house, id))).toEqual([0, 1_000_000])
})

// The same customer also has room 202 from June, whose bill is already in the form. Money brought
// in March must wait for April of room 101 and not go to that later bill.
test.each([
  ['with a fine', 1_000_000],
  ['without', 1_020_000],
])('%s, rent in March is not for a room that begins in June', async (_, marchIdr) => {
  const house = await aniWithFine()
  const { core, march, scheduleId, customerId } = house
  // The second case pays off the fine too, so that March is closed and no old bill is left to
  // carry the payment.
  if (marchIdr > 1_000_000) pay(house, { invoiceIds: [march], amountIdr: FINE })
  const june = { customerId, startOn: '2026-06-01' }
  createLease(house.app.store(), newLease(addRoom(house, { code: '202' }), june))
  setMoment(noon('2026-03-25'))
  const { bills, chosenIds, early } = core.bills.payForm({ customerId })
  expect(bills.at(-1)!.title).toMatch(/^202 .* Jun/)
  // Follows what the form offers: an early payment on a closed bill if there is one, otherwise the
  // bills that it ticked.
  pay(house, {
    invoiceIds: early ? [early.billId] : chosenIds,
    amountIdr: 1_000_000,
    isEarly: early !== undefined,
  })
  setMoment(noon('2026-04-08'))
  expect(billOf(house, issueApril(house, scheduleId))).toEqual(paid)
})

// The lease began in June 2025, but bills only start in June 2026. In April there is no earlier
// bill that could come first, so the form ticks that one, two months ahead.
test('the first bill of a tenant from before the app is the next one, however early', async () => {
  setMoment(noon('2026-04-08'))
  const house = await testStore()
  const lease = { startOn: '2025-06-01', billingStartOn: '2026-06-01' }
  createLease(house.app.store(), newLease(addRoom(house), lease))
  const { id } = house.db.selectOne<{ id: string }>('SELECT customer_id AS id FROM kos_leases')!
  expect(house.core.bills.payForm({ customerId: id }).chosenIds).toHaveLength(1)
})

// The same tenant has a room of 1.000.000 and one of 5.000.000. Measured by the dear room,
// 1.000.000 would be just a part of a rent. It must still count as the full next rent of the cheap
// room.
test('the rent of a cheap room pays no fines beside those of a dear one', async () => {
  const house = await aniWithFine()
  const { march, scheduleId, customerId: customer_id } = house
  const late = { mode: 'PER_DAY', amount_idr: 10_000 }
  const dear = addBilledLease(
    house,
    addRoom(house, { code: '202' }),
    { start_on: '2026-03-10', number: '202', customer_id },
    { late, grace_days: 0, rent: { monthly_idr: 5_000_000 } },
  )
  const [dearMarch = ''] = issueBills(house, dear.scheduleId)
  // Pays the bare rent of the dear room while the clock still stands at 12 March, where
  // aniWithFine left it.
  pay(house, { invoiceIds: [dearMarch], amountIdr: 5_000_000 })
  setMoment(noon('2026-03-25'))
  pay(house, { invoiceIds: [march], amountIdr: 1_000_000 })
  setMoment(noon('2026-04-08'))
  expect(billOf(house, issueApril(house, scheduleId))).toEqual(paid)
})

// The money comes on the 10th, the due day, but the bill is finished only on the 14th. It must be
// paid without a fine, as the tenant didn't cause the wait.
test('rent for a bill that waits for its meter pays it in time, but for the electricity', async () => {
  const house = await aniWithFine()
  const { core, db, march, scheduleId, customerId } = house
  setMoment(noon('2026-04-10'))
  const april = billFor(house, scheduleId, '2026-04')
  db.execute("UPDATE bill_invoices SET status = 'WAITING_METER' WHERE id = ?", [april])
  pay(house, { invoiceIds: core.bills.payForm({ customerId }).chosenIds })
  setMoment(noon('2026-04-14'))
  db.execute("UPDATE bill_invoices SET status = 'READY' WHERE id = ?", [april])
  core.payments.issueInvoices([april])
  expect([billOf(house, april), billOf(house, march)]).toEqual([paid, fined])
})

// The proof names the March bill and was sent on 1 April, but is accepted only on the 22nd, long
// after April fell due. Dated by acceptance, April would carry a fine; it counts from the day it
// was sent.
test('a transfer for the next rent, sent with the old bill, counts from its day', async () => {
  const house = await aniWithFine()
  const { march, scheduleId, leaseId } = house
  setMoment(noon('2026-04-08'))
  const april = issueApril(house, scheduleId)
  const id = newId()
  const payload = { invoiceId: march, amount: 1_000_000 }
  receiveRequest(house, { leaseId }, 'BUKTI', payload, { id, at: noon('2026-04-01') })
  setMoment(noon('2026-04-22'))
  acceptTransferProof(house.app.store(), id, 1_000_000)
  expect([billOf(house, april), billOf(house, march)]).toEqual([paid, fined])
})

// March first has its rent of 12 March and an early 1.000.000. When the first is cancelled, March
// is open in full, and the early money goes there, but only from the next day on.
test('the next rent pays this one where its payment was cancelled', async () => {
  const house = await aniWithFine()
  const { core, march } = house
  setMoment(noon('2026-03-25'))
  pay(house, { invoiceIds: [march] })
  // Times are ISO strings, so comparing them as text compares them in time. This picks the payment
  // of 12 March and not the one of the 25th.
  const first = core.bills.detail(march).payments.find(({ at }) => at < '2026-03-13')!
  setMoment('2026-03-25T06:00:00Z')
  await cancelPayment(house, first.id)
  // On the day of the cancellation the credit stays where it is, which leaves time to note the
  // payment anew.
  expect(billOf(house, march)).toMatchObject({ status: 'ISSUED', paid: 0 })
  wakeOn('2026-03-26', house)
  expect(billOf(house, march)).toMatchObject({ status: 'PART', paid: 1_000_000 })
})

test('one phone takes the fine, another one the next rent, and both are paid', async () => {
  const { first, second, meet, both, march, scheduleId, customerId } = await twoPhones()
  setMoment(noon('2026-03-12'))
  pay(first, { invoiceIds: [march] })
  await meet()
  setMoment(noon('2026-03-25'))
  pay(first, { invoiceIds: [march], amountIdr: FINE })
  pay(second, { invoiceIds: [march] })
  await meet()
  setMoment(noon('2026-04-08'))
  const april = issueApril(first, scheduleId)
  await meet()
  both((phone) => [march, april].map((id) => billOf(phone, id)), [finePaid, paid])
  both((phone) => moneyOf(phone, customerId).credit, 0)
})

// Calls payInvoice directly, without the form and its ticks. The split between fine and next rent
// must hold there too, as it goes by the sum.
test('money from any source is the next rent where it is as much as that', async () => {
  const house = await aniWithFine()
  const { app, march, scheduleId } = house
  setMoment(noon('2026-03-25'))
  const payment = {
    invoiceId: march,
    method: 'TRANSFER',
    idempotencyKey: 'mutasi',
    day: '2026-03-25',
  }
  payInvoice(app.store(), { ...payment, amountIdr: 1_000_000 })
  setMoment(noon('2026-04-08'))
  const april = issueApril(house, scheduleId)
  expect([billOf(house, april), billOf(house, march)]).toEqual([paid, fined])
})

// Early rent has no next bill to wait for when the tenant leaves. Of the 1.000.000, 20.000 pays
// the fine and 980.000 is refunded, so credit ends at 0.
test('who moves out pays the fine out of the rent that came early, and gets the rest back', async () => {
  const house = await aniWithFine()
  const { core, app, march, leaseId, customerId } = house
  setMoment(noon('2026-03-25'))
  pay(house, { invoiceIds: [march] })
  core.leases.giveNotice(leaseId, '2026-04-09')
  setMoment(noon('2026-04-09'))
  core.moveOuts.save(leaseId, readMoveOutChoices({}), 'CASH')
  const how = { refundMethod: 'CASH', roomAfter: 'KOSONG' } as const
  expect(validateMoveOutFinish(app.store(), leaseId, how)).toBe(980_000)
  expect(billOf(house, march)).toEqual(finePaid)
  expect(moneyOf(house, customerId).credit).toBe(0)
})

// With the schedule ended, 500.000 is no part of a next rent, unlike the same sum in the table
// above. The fine takes 20.000, and 480.000 stays free.
test('who has left brings no next rent: their money pays the fine', async () => {
  const house = await aniWithFine()
  house.db.execute("UPDATE bill_schedules SET status = 'ENDED'")
  pay(house, { invoiceIds: [house.march], amountIdr: 500_000 })
  expect(billOf(house, house.march)).toEqual(finePaid)
  expect(moneyOf(house, house.customerId).free).toBe(480_000)
})

// Notice alone is enough, while the lease still runs: no bill follows March, so the fine is paid,
// and the receipt must not promise a next period.
test('who has given notice and got the last bill brings no next rent', async () => {
  const house = await aniWithFine()
  const { core, march, leaseId } = house
  core.leases.giveNotice(leaseId, '2026-04-09')
  setMoment(noon('2026-03-25'))
  const [payment] = pay(house, { invoiceIds: [march], amountIdr: 500_000 })
  expect(billOf(house, march)).toEqual(finePaid)
  expect(core.payments.receiptWaText(payment!.paymentId).text).not.toContain('berikutnya')
})

// April is paid with 900.000 and a credit of 100.000. When that credit payment is cancelled,
// 100.000 is free while the March fine is open too. If the fine took it that day, April could not
// be whole again on the 10th.
test('credit pays no old fine on the day on which it was taken off the rent', async () => {
  const house = await aniWithFine()
  const { app, core, scheduleId, customerId } = house
  setMoment(noon('2026-04-08'))
  const april = issueApril(house, scheduleId)
  pay(house, { invoiceIds: [april], amountIdr: 900_000 })
  const note = 'AC rusak'
  postCustomerCredit(app.store(), { customerId, amount: 100_000, kind: 'ADJUST', note })
  wakeOn('2026-04-09', house)
  const byCredit = core.bills.detail(april).payments.find(({ method }) => method === 'Saldo')!
  await cancelPayment(house, byCredit.id)
  wakeOn('2026-04-10', house)
  expect(billOf(house, april)).toEqual(paid)
})

// The bill was paid twice, in cash and by transfer, and both phones say that both payments are
// real. The surplus is one rent, so credit must be 1.000.000 and not 2.000.000 once their answers
// meet.
test('what two phones say of one payment too much is given back once', async () => {
  const { first, second, meet, both, march, customerId } = await twoPhones()
  setMoment(noon('2026-03-10'))
  pay(first, { invoiceIds: [march] })
  pay(second, { invoiceIds: [march], method: 'TRANSFER' })
  await meet()
  const later = first.core.bills.detail(march).payments[1]!.id
  for (const phone of [first, second]) phone.core.payments.keepBothPayments(later)
  await meet()
  both((phone) => moneyOf(phone, customerId).credit, 1_000_000)
})

// The second payment of March was kept as credit and has already paid April. Its cancellation must
// take that back as well, wherever it is made, and only once if both phones make it.
test.each([
  ['only there', 1_000_000, false],
  ['there, and was more than the bill', 1_300_000, false],
  ['on both', 1_000_000, true],
])(
  'a payment that counts here is cancelled %s: no credit is left',
  async (_, secondIdr, isHereToo) => {
    const { first, second, meet, both, march, scheduleId, leaseId, customerId } = await twoPhones()
    // The deposit counts in `credit` but not in `free`. It is the 1.000.000 that must be left at
    // the end, and it must not be used to cover the cancelled payment.
    addLeaseDeposit(first.app.store(), leaseId, 1_000_000)
    setMoment(noon('2026-03-10'))
    pay(first, { invoiceIds: [march] })
    // Later than the payment on the first phone, so that this one comes second in the list from
    // which `later` is read.
    setMoment('2026-03-10T05:10:00Z')
    pay(second, { invoiceIds: [march], amountIdr: secondIdr, method: 'TRANSFER' })
    await meet()
    const later = first.core.bills.detail(march).payments[1]!.id
    first.core.payments.keepBothPayments(later)
    setMoment(noon('2026-04-08'))
    const april = issueApril(first, scheduleId)
    expect(billOf(first, april)).toEqual(paid)
    // Both phones cancel before they meet again, so neither can know that the other has done it.
    if (isHereToo) await cancelPayment(first, later)
    await cancelPayment(second, later)
    await meet()
    both(
      (phone) => moneyOf(phone, customerId),
      expect.objectContaining({ credit: 1_000_000, free: 0 }),
    )
    both((phone) => billOf(phone, march), paid)
    // April loses what the cancelled payment had given it and is open in full, while March keeps
    // its first payment.
    both((phone) => billOf(phone, april), { status: 'ISSUED', total: 1_000_000, paid: 0 })
  },
)

// March was paid with its fine, 1.020.000 in all. Both phones waive the same 20.000 before they
// meet, and the tenant gets 20.000 as credit, not 40.000.
test('two people take one fine off a bill that was paid with it, and it comes back once', async () => {
  const { first, second, meet, both, march, customerId } = await twoPhones()
  setMoment(noon('2026-03-12'))
  payInFull(first, [march])
  await meet()
  for (const phone of [first, second]) {
    waiveLateFee(phone.app.store(), march, FINE, 'Sakit')
  }
  await meet()
  both((phone) => billOf(phone, march), paid)
  both((phone) => moneyOf(phone, customerId).credit, FINE)
})
