/*
 * Checks how a tenant's credit pays bills: at once when it is posted, on the next day after a
 * payment was cancelled, and counted from the day on which the money came, so that no fine is
 * added for the time between. Time matters in these cases, so the clock is set before the steps
 * that depend on it, and waking a phone on a later day lets waiting credit pay. The cases with two
 * phones write on them separately, let them meet, and then expect the same bill and credit on
 * both.
 */
import { expect, test } from 'vitest'
import { billOf, moneyOf, pay, payInFull, setMoment } from '../../../../test/bills'
import { receiveRequest } from '../../../../test/cloud/tenants'
import {
  billFor,
  cancelPayment,
  noon,
  paid,
  rentsFromMarch,
  twoPhones,
  wakeOn,
} from '../../../../test/rent'
import { addStaff, signInAs, testStore } from '../../../../test/store'
import { postCustomerCredit } from '../../../backoffice/customers/customer-credit'
import { newId } from '../../../db/ids'
import { acceptTransferProof } from '../../link/transfer-proofs'

type Tenant = ReturnType<typeof rentsFromMarch>

test('a payment noted for the wrong tenant costs neither of them a fine', async () => {
  setMoment(noon('2026-03-08'))
  const house = await testStore()
  const { core, ownerId } = house
  const [ani, budi] = [rentsFromMarch(house, '101', 'Ani'), rentsFromMarch(house, '102', 'Budi')]
  signInAs(house, addStaff(house, 'PETUGAS', { name: 'Pak Joko' }))
  // This closes Budi's March bill with money that wasn't his, so when he pays on the 10th nothing
  // of his is open and his rent is taken as early money, which stays as credit.
  const [wrong] = pay(house, { invoiceIds: [budi.march] })
  setMoment(noon('2026-03-10'))
  const form = core.bills.payForm({ customerId: budi.customerId })
  expect(form.lastPaidText).toBe('Terakhir dibayar Rp1.000.000 pada 8 Mar 2026, dicatat Pak Joko.')
  const [own] = pay(house, { invoiceIds: [form.early!.billId], isEarly: true })
  expect(core.payments.receiptWaText(own!.paymentId).text).toContain('periode berikutnya sebesar')
  setMoment(noon('2026-03-13'))
  signInAs(house, ownerId)
  // Asked before cancelling, the note already reckons with the result: the bill would have 0 paid
  // and the tenant 1,000,000 of credit, which pays it the next day.
  expect(core.payments.cancelNotes(wrong!.paymentId).join(' ')).toContain(
    'saldo Rp1.000.000. Besok saldo itu otomatis membayar tagihan ini',
  )
  await cancelPayment(house, wrong!.paymentId)
  setMoment('2026-03-13T06:00:00Z')
  pay(house, { invoiceIds: [ani.march], amountIdr: 1_030_000 })
  // Budi's bill waits for what really was, and nobody writes to him meanwhile.
  expect(billOf(house, budi.march).status).toBe('ISSUED')
  expect(core.bills.reminders()).toEqual([])
  // Paid on the 14th, yet without a fine, because Budi's money has been there since the 10th.
  wakeOn('2026-03-14', house)
  expect(billOf(house, budi.march)).toEqual(paid)
  expect(moneyOf(house, budi.customerId).credit).toBe(0)
})

// The second payment finds March paid and becomes credit. Cancelling the first reopens the bill,
// and the credit pays it on the next day; cancelling the second only takes the credit away. Both
// ways must end with one paid bill and no credit left.
test('rent that was noted twice is paid, whichever of the two is cancelled', async () => {
  for (const isFirst of [true, false]) {
    setMoment(noon('2026-03-09'))
    const house = await testStore()
    const { march, customerId } = rentsFromMarch(house, '101', 'Ani')
    const [first] = pay(house, { invoiceIds: [march] })
    const [second] = pay(house, { invoiceIds: [march], isEarly: true })
    setMoment(noon('2026-03-20'))
    await cancelPayment(house, (isFirst ? first : second)!.paymentId)
    wakeOn('2026-03-21', house)
    expect(billOf(house, march)).toEqual(paid)
    expect(house.core.bills.reminders()).toEqual([])
    expect(moneyOf(house, customerId).credit).toBe(0)
  }
})

test('a transfer for two months counts for both from the day on which it was sent', async () => {
  setMoment(noon('2026-03-08'))
  const house = await testStore()
  const { march, leaseId, scheduleId } = rentsFromMarch(house, '101', 'Ani')
  setMoment(noon('2026-04-10'))
  const april = billFor(house, scheduleId, '2026-04')
  house.core.payments.issueInvoices([april])
  const id = newId()
  // March with its fine, 1,310,000, and April, 1,000,000. The fine fits 10,000 a day for the 31
  // days from 10 March to 10 April, when the proof was sent; the ten days until it was accepted
  // add nothing.
  const payload = { invoiceId: march, amount: 2_310_000 }
  receiveRequest(house, { leaseId }, 'BUKTI', payload, { id, at: noon('2026-04-10') })
  setMoment(noon('2026-04-20'))
  // A month late for March, in time for April.
  acceptTransferProof(house.app.store(), id, 2_310_000)
  expect(billOf(house, march)).toMatchObject({ status: 'PAID', total: 1_310_000 })
  expect(billOf(house, april)).toEqual(paid)
})

test('what comes back to a tenant pays what a bill lacks, and the page after a payment says so', async () => {
  setMoment(noon('2026-03-09'))
  const house = await testStore()
  const { march, customerId } = rentsFromMarch(house, '101', 'Ani')
  pay(house, { invoiceIds: [march], amountIdr: 900_000 })
  const credit = { customerId, kind: 'ADJUST', note: null } as const
  // Exactly what the bill lacks after 900,000, and it is paid at once, with no wait until the next
  // day.
  postCustomerCredit(house.app.store(), { ...credit, amount: 100_000 })
  expect(billOf(house, march)).toEqual(paid)

  // No bill is open now, so this stays as credit until April.
  postCustomerCredit(house.app.store(), { ...credit, amount: 500_000 })
  setMoment(noon('2026-04-08'))
  const april = billFor(
    house,
    house.db.selectOne<{ id: string }>('SELECT id FROM bill_schedules')!.id,
    '2026-04',
  )
  const payment = {
    invoiceIds: [april],
    amountIdr: 500_000,
    method: 'CASH',
    idempotencyKey: newId(),
  }
  // Noting and storing are two steps tied together by the idempotency key. The 500,000 in cash
  // covers half of April and the credit the other half, so the stored result has to say PAID
  // although only 500,000 was applied from this payment.
  house.core.payments.notePayment(payment)
  expect(house.core.payments.storeNotedPayment(payment.idempotencyKey)).toMatchObject([
    { appliedIdr: 500_000, status: 'PAID' },
  ])
})

test('a bill that can’t be paid is told in the error log, and holds up no other', async () => {
  setMoment(noon('2026-03-09'))
  const house = await testStore()
  const [ani, budi] = [rentsFromMarch(house, '101'), rentsFromMarch(house, '102')]
  // Late, when much of the payment is written already.
  house.db.execute(
    `CREATE TEMP TRIGGER broken BEFORE INSERT ON bill_payments WHEN new.invoice_id = '${ani.march}'
     BEGIN SELECT raise(ABORT, 'broken'); END`,
  )
  const credit = { amount: 1_000_000, kind: 'ADJUST', note: null } as const
  // Both credits are posted in one transaction, so the failure on the first bill must be caught
  // without undoing what is written for the second.
  house.db.transaction(() => {
    for (const { customerId } of [ani, budi]) {
      postCustomerCredit(house.app.store(), { ...credit, customerId })
    }
  })
  expect([ani, budi].map(({ march }) => billOf(house, march).status)).toEqual(['ISSUED', 'PAID'])
  expect(house.app.errorLog.recentSnapshot()).toMatchObject([{ source: 'credit' }])
})

// Four tenants: credit for the whole bill, credit for 50,000 of it, cash, and nothing paid. Only
// the cash payment takes a bill off the unsent list, as its receipt tells the tenant enough.
test('bills that credit paid are sent like all others, those with a receipt are not', async () => {
  setMoment(noon('2026-03-09'))
  const house = await testStore()
  const [whole, part, cash, none] = ['101', '102', '103', '104'].map((code) =>
    rentsFromMarch(house, code),
  ) as [Tenant, Tenant, Tenant, Tenant]
  const credit = { kind: 'ADJUST', note: null } as const
  const store = house.app.store()
  postCustomerCredit(store, { ...credit, customerId: whole.customerId, amount: 1_000_000 })
  postCustomerCredit(store, { ...credit, customerId: part.customerId, amount: 50_000 })
  const [payment] = pay(house, { invoiceIds: [cash.march] })
  const unsent = () => house.core.bills.list('2026-03').unsentIds
  expect(unsent()).toEqual([whole.march, part.march, none.march])
  house.core.payments.markInvoiceSent(part.march)
  await cancelPayment(house, payment!.paymentId)
  // The bill marked as sent is gone, and the one whose cash payment was cancelled is back, since
  // it is open again and was not sent itself.
  expect(unsent()).toEqual([whole.march, cash.march, none.march])
})

test('early rent on one phone pays the bill that another one sends, however late they meet', async () => {
  const { first, second, meet, both, march, scheduleId, customerId } = await twoPhones()
  payInFull(first, [march])
  await meet()
  setMoment(noon('2026-04-08'))
  const april = billFor(first, scheduleId, '2026-04')
  first.core.payments.issueInvoices([april])
  // The second phone knows that March is paid but has not heard of the April bill, so it can only
  // keep this money as credit.
  pay(second, { invoiceIds: [march], isEarly: true })
  setMoment(noon('2026-04-25'))
  await meet()
  // They meet on 25 April, after April's due day. The bill still has no fine, because the money
  // counts from 8 April, when the second phone took it.
  both((phone) => billOf(phone, april), paid)
  both((phone) => moneyOf(phone, customerId).credit, 0)
})

test('rent that two phones took pays the next bill from the day on which it came, once somebody says so', async () => {
  const { first, second, meet, both, march, scheduleId } = await twoPhones()
  setMoment(noon('2026-03-10'))
  pay(first, { invoiceIds: [march] })
  pay(second, { invoiceIds: [march], method: 'TRANSFER' })
  await meet()
  setMoment(noon('2026-04-08'))
  const april = billFor(first, scheduleId, '2026-04')
  first.core.payments.issueInvoices([april])
  setMoment(noon('2026-04-25'))
  // Until somebody decides, the double payment for March is not used for April. Keeping both turns
  // the surplus into credit that counts from 10 March, so April is paid on the 25th without a
  // fine.
  first.core.payments.keepBothPayments(first.core.bills.detail(march).payments[1]!.id)
  await meet()
  both((phone) => billOf(phone, april), paid)
})

test('a bill whose payment by credit was cancelled waits that day on all phones, and is paid once', async () => {
  const { first, second, meet, both, march, customerId } = await twoPhones()
  const credit = { customerId, amount: 1_000_000, kind: 'ADJUST', note: null } as const
  postCustomerCredit(first.app.store(), credit)
  await meet()
  setMoment(noon('2026-03-15'))
  // The payment was made from credit, so cancelling gives the credit back. It must not pay the
  // same bill again on that day, or the cancellation would have no effect.
  await cancelPayment(first, first.core.bills.detail(march).payments[0]!.id)
  await meet()
  both((phone) => billOf(phone, march).status, 'ISSUED')
  // The phones wake on different days without meeting in between, so both may pay the bill from
  // the same credit. After they meet, it must count once: the bill is paid exactly and the credit
  // is 0, not below.
  wakeOn('2026-03-16', first)
  wakeOn('2026-03-18', second)
  await meet()
  both((phone) => billOf(phone, march), paid)
  both((phone) => moneyOf(phone, customerId).credit, 0)
})

test('credit that one phone took back pays nothing on another one', async () => {
  const { first, second, meet, both, march, scheduleId, customerId } = await twoPhones()
  payInFull(first, [march])
  const [early] = pay(first, { invoiceIds: [march], isEarly: true })
  await meet()
  setMoment(noon('2026-04-08'))
  const april = billFor(second, scheduleId, '2026-04')
  second.core.payments.issueInvoices([april])
  expect(billOf(second, april)).toEqual(paid)
  // The first phone doesn't know yet that the second has spent this credit on April, so it lets
  // the cancellation through instead of refusing it as already used.
  await cancelPayment(first, early!.paymentId)
  await meet()
  wakeOn('2026-04-09', first, second)
  await meet()
  // April is open again and the credit is 0 rather than negative. Waking both phones on the next
  // day must not pay the bill from money that was taken back.
  both((phone) => billOf(phone, april), { status: 'ISSUED', total: 1_000_000, paid: 0 })
  both((phone) => moneyOf(phone, customerId).credit, 0)
})

test('a fine that one phone took late counts by what both took in time', async () => {
  const { first, second, meet, both, march } = await twoPhones()
  setMoment(noon('2026-03-10'))
  payInFull(first, [march])
  setMoment(noon('2026-03-14'))
  const [again] = payInFull(second, [march])
  // The second phone hasn't heard of the payment on the 10th, so it adds a fine for four days:
  // 1,000,000 + 4 × 10,000.
  expect(billOf(second, march).total).toBe(1_040_000)
  await meet()
  setMoment(noon('2026-03-15'))
  await cancelPayment(first, again!.paymentId)
  await meet()
  // What remains is the payment made in time, so the fine that came with the later one has to go
  // as well; otherwise 40,000 would stay open.
  both((phone) => billOf(phone, march), paid)
})
