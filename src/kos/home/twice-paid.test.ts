/*
 * Lets two phones act on the same rent while apart, brings them together with `meet()`, and checks
 * what the home then asks about the surplus. The clock is set before the payments, because the day
 * decides whether a fine is due. The tests turn on `isTwice`: true when a whole payment can be
 * cancelled and the bill stays paid, false when only the surplus can become credit.
 */
import { expect, test } from 'vitest'
import { billOf, moneyOf, pay, payInFull, setMoment } from '../../../test/bills'
import { billFor, noon, paid, twoPhones } from '../../../test/rent'
import type { TestApp } from '../../../test/store'
import { postCustomerCredit } from '../../backoffice/customers/customer-credit'
import { waiveLateFee } from '../../billing/payments/bill-changes'

const FINE = 20_000
/**
 * Reads the view afresh at each call, so a second call shows what an action has changed. The `!`
 * marks make a test fail if the house or its money is absent.
 */
const twicePaid = ({ core }: TestApp) => core.kosHome.view().house!.money!.twicePaid

test('cash for a bill that credit has paid meanwhile stays, and the home offers to cancel the credit', async () => {
  const { first, second, meet, march, customerId } = await twoPhones()
  const credit = { customerId, amount: 400_000, kind: 'ADJUST', note: null } as const
  postCustomerCredit(first.app.store(), credit)
  setMoment('2026-03-08T06:00:00Z')
  pay(second, { invoiceIds: [march] })
  await meet()
  const [asked] = twicePaid(first)
  expect(asked).toMatchObject({ isTwice: true, payment: { amountText: 'Rp400.000' } })
  // The bill is paid without it.
  expect(first.core.payments.cancelNotes(asked!.payment.id).join()).not.toContain('Besok')
})

// The second phone takes rent and fine together, the first waives the fine of 20,000, so exactly
// that is too much. It is only a part of the payment, hence `isTwice` is false and keeping turns
// it into credit.
test('a fine that one person took and another one waived comes back, and no payment is cancelled', async () => {
  const { first, second, meet, both, march, customerId } = await twoPhones()
  setMoment(noon('2026-03-12'))
  payInFull(second, [march])
  waiveLateFee(first.app.store(), march, FINE, 'Sakit')
  await meet()
  const [asked] = twicePaid(first)
  expect(asked).toMatchObject({
    isTwice: false,
    title: 'Dibayar lebih: 101 · Ani',
    details: expect.stringContaining('lebih Rp20.000'),
  })
  first.core.payments.keepBothPayments(asked!.payment.id)
  expect(twicePaid(first)).toEqual([])
  await meet()
  both((phone) => billOf(phone, march), paid)
  both((phone) => moneyOf(phone, customerId).credit, FINE)
})

test('rent that one phone took early and another one for its bill is shown as too much', async () => {
  const { first, second, meet, both, march, customerId, scheduleId } = await twoPhones()
  setMoment(noon('2026-03-10'))
  pay(first, { invoiceIds: [march] })
  await meet()
  setMoment(noon('2026-04-04'))
  pay(first, { invoiceIds: [march], isEarly: true })
  setMoment(noon('2026-04-06'))
  pay(second, { invoiceIds: [billFor(second, scheduleId, '2026-04')] })
  await meet()
  // April's rent of 1,000,000 was taken twice, once early and once for its bill, so one month's
  // rent is left free on both phones.
  both((phone) => moneyOf(phone, customerId).free, 1_000_000)
  const overpaid = ({ core }: TestApp) => core.kosHome.view().house!.money!.overpaid.length
  both(overpaid, 1)
})

// Here the surplus equals a whole payment, 20,000 against 20,000, so equal amounts alone must not
// make `isTwice` true.
test('a fine that was paid by itself and waived elsewhere was not noted twice', async () => {
  const { first, second, meet, march } = await twoPhones()
  setMoment(noon('2026-03-12'))
  pay(first, { invoiceIds: [march] })
  await meet()
  setMoment(noon('2026-03-14'))
  pay(first, { invoiceIds: [march], amountIdr: FINE })
  waiveLateFee(second.app.store(), march, FINE, 'Sakit')
  await meet()
  expect(twicePaid(first)).toMatchObject([{ isTwice: false }])
})

// Credit of 400,000 and cash of 700,000 make 1,100,000 for a bill of 1,000,000. Without the credit
// 300,000 would be unpaid, so only the 100,000 left over may be freed.
test('credit of which the bill needs a part is not offered for cancelling', async () => {
  const { first, second, meet, march, customerId } = await twoPhones()
  const credit = { customerId, amount: 400_000, kind: 'ADJUST', note: null } as const
  postCustomerCredit(first.app.store(), credit)
  setMoment('2026-03-08T06:00:00Z')
  pay(second, { invoiceIds: [march], amountIdr: 700_000 })
  await meet()
  const [asked] = twicePaid(first)
  expect(asked).toMatchObject({ isTwice: false })
  first.core.payments.keepBothPayments(asked!.payment.id)
  await meet()
  expect([billOf(first, march), moneyOf(second, customerId).free]).toEqual([paid, 100_000])
})

test('the deposit goes back rather than cash', async () => {
  const { first, second, meet, march, leaseId } = await twoPhones()
  first.core.leases.addDeposit(leaseId, 1_000_000)
  await meet()
  setMoment(noon('2026-03-10'))
  const [byDeposit] = pay(first, { invoiceIds: [march], method: 'DEPOSIT' })
  setMoment('2026-03-10T06:00:00Z')
  pay(second, { invoiceIds: [march] })
  await meet()
  expect(twicePaid(first)).toMatchObject([{ payment: { id: byDeposit!.paymentId } }])
})

test('a phone that was away for five weeks brings a second payment', async () => {
  const { first, second, meet, march } = await twoPhones()
  setMoment(noon('2026-03-10'))
  pay(first, { invoiceIds: [march] })
  pay(second, { invoiceIds: [march] })
  setMoment(noon('2026-04-12'))
  await meet()
  expect(twicePaid(first)).toHaveLength(1)
})
