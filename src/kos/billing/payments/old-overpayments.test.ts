/*
 * Checks how the owner settles an excess that was credited to a tenant but is missing from the
 * accounts. oldOverpayment builds that state by paying normally and then deleting the booking, and
 * the tests follow it through a decision, a second attempt, another role and a cancelled payment.
 */
import { expect, test } from 'vitest'
import { moneyOf, pay, tenantWithBills } from '../../../../test/bills'
import { activityLog, addStaff, ownerPin, signInAs } from '../../../../test/store'

/** A payment as it was recorded before the money of an excess was booked. */
async function oldOverpayment() {
  const house = await tenantWithBills()
  const [bill] = house.bills as [string]
  // The bill is 1,000,000, so 200,000 is left over as the excess.
  const [payment] = await pay(house, { invoiceIds: [bill], amountIdr: 1_200_000 })
  // This one has an excess too, but keeps its booking. It must stay out of the list, or the
  // summary would count two.
  await pay(house, { invoiceIds: [house.bills[1]!], amountIdr: 1_300_000, method: 'TRANSFER' })
  expect(await house.core.payments.oldOverpayments()).toEqual([])
  house.db.execute(
    "DELETE FROM account_transactions WHERE ref_type = 'kos_titipan' AND ref_id = ?",
    [payment!.paymentId],
  )
  return { ...house, ...payment! }
}

test.each([
  ['KAS', 200_000],
  ['SETOR', 0],
] as const)('the owner decides once about an old overpayment: %s', async (choice, booked) => {
  const house = await oldOverpayment()
  const { core, customerId, paymentId, number } = house
  expect(await core.payments.oldOverpayments()).toEqual([
    expect.objectContaining({ paymentId, tenantName: 'Sari Wijaya', excessIdr: 200_000 }),
  ])
  expect(await core.payments.oldOverpaymentSummary()).toBe(
    '1 kelebihan bayar lama belum masuk kas (total Rp200.000)',
  )
  // Cash is taken out because it alone may differ: KAS adds 200,000 and SETOR adds 0, while bank,
  // drawer and credit stay the same.
  const { cash, ...others } = moneyOf(house, customerId)
  await core.payments.resolveOldOverpayment(paymentId, choice)
  expect(moneyOf(house, customerId)).toEqual({ ...others, cash: cash + booked })
  expect(await core.payments.oldOverpaymentSummary()).toBeNull()
  await expect(async () => core.payments.resolveOldOverpayment(paymentId, 'KAS')).rejects.toThrow(
    'Kelebihan bayar ini sudah diputuskan',
  )
  expect(activityLog(house, { action: 'KOS_TITIPAN_FIX' })).toMatchObject([
    { entity_id: paymentId, after: { number, excess: 200_000, choice } },
  ])
})

test('nothing is left to decide about a payment that was cancelled, nor for anybody else', async () => {
  const house = await oldOverpayment()
  const { core, paymentId } = house
  signInAs(house, addStaff(house, 'MANAGER'))
  // The summary stays silent for a manager, whereas the list itself refuses.
  expect(await core.payments.oldOverpaymentSummary()).toBeNull()
  await expect(async () => core.payments.oldOverpayments()).rejects.toThrow('Hanya Pemilik')
  signInAs(house, house.ownerId)
  await core.payments.cancelPayment({ paymentId, reason: 'Salah catat', pin: ownerPin })
  expect(await core.payments.oldOverpayments()).toEqual([])
})
