/*
 * Cancels payments of rent and checks that money, deposit, bill and activity log end up right. The
 * cases start from a tenant with bills of 1,000,000 and a deposit of 900,000, compare balances
 * before and after, and go on to payments that were partly refunded, overpaid or followed by a
 * renewal. Cancelling is asked for through the payments API with a reason and the PIN, while
 * refunds and credit are posted straight to the store.
 */
import { expect, test } from 'vitest'
import { billOf, moneyOf, pay, tenantWithBills } from '../../../../test/bills'
import { addBilledLease } from '../../../../test/leases'
import { addRoom } from '../../../../test/rooms'
import { activityLog, ownerPin } from '../../../../test/store'
import { postCustomerCredit } from '../../../backoffice/customers/customer-credit'
import { unreturnedLines } from '../../../pos/returns/refund-plan'
import { refundApprovedSale } from '../../../pos/returns/refund-sale'
import { addLeaseDeposit } from '../../leases/lease-money'
import { depositHeld } from '../../tenancies/held-money'

const because = { reason: 'Salah catat', pin: ownerPin }

async function tenantWithDeposit() {
  const house = await tenantWithBills()
  addLeaseDeposit(house.app.store(), house.leaseId, 900_000)
  return { ...house, bill: house.bills[0]! }
}

const unpaid = { status: 'ISSUED', total: 1_000_000, paid: 0 }

// Cash and transfer pay 100,000 more than the bill, so the excess has to go back too; QRIS and the
// deposit pay only part of it.
test.each([
  ['CASH', 1_100_000],
  ['TRANSFER', 1_100_000],
  ['QRIS', 700_000],
  ['DEPOSIT', 900_000],
])('cancelling a payment by %s puts all its money back', async (method, amountIdr) => {
  const house = await tenantWithDeposit()
  const { core, bill, customerId } = house
  const before = moneyOf(house, customerId)
  const [payment] = await pay(house, { invoiceIds: [bill], method, amountIdr })
  const { paymentId, number } = payment!
  // Shows that the payment moved money at all; without this, equal balances after cancelling would
  // prove nothing.
  expect(moneyOf(house, customerId)).not.toEqual(before)
  await core.payments.cancelPayment({ paymentId, ...because })
  expect(moneyOf(house, customerId)).toEqual(before)
  expect(billOf(house, bill)).toEqual(unpaid)
  expect(activityLog(house, { action: 'BILL_PAY_VOID', entityId: bill }).at(-1)).toMatchObject({
    before: { payment: number, amount: amountIdr, method },
    note: 'Salah catat',
  })
})

// Half of 600,000 is refunded first, so cancelling has 300,000 left to give back. Paid from the
// deposit, that makes 900,000 - 600,000 + 300,000 = 600,000 held. The other half either becomes
// credit, which pays 300,000 of the bill, or leaves as cash.
test.each([
  ['CASH', 'CASH', 900_000, 0],
  // That part has paid the bill by then.
  ['DEPOSIT', 'STORE_CREDIT', 600_000, 300_000],
  // That part was handed out already.
  ['DEPOSIT', 'CASH', 600_000, 0],
] as const)(
  'a payment by %s of which a part went back in %s is cancelled for the rest',
  async (method, returnMethod, held, paid) => {
    const house = await tenantWithDeposit()
    const { app, core, db, bill, customerId } = house
    const before = moneyOf(house, customerId)
    const [payment] = await pay(house, { invoiceIds: [bill], method, amountIdr: 600_000 })
    // No condition is needed, as the payment above is the only one in this store.
    const { saleId } = db.selectOne<{ saleId: string }>(
      'SELECT sale_id AS saleId FROM bill_payments',
    )!
    const [line] = unreturnedLines(db, saleId, { restock: false })
    refundApprovedSale(app.store(), {
      saleId,
      lines: [{ ...line!, qtyMilli: 500 }],
      method: returnMethod,
      reason: 'Setengah bulan',
      idempotencyKey: 'retur-sebagian',
      approvedBy: app.store().session.userId,
    })
    await core.payments.cancelPayment({ paymentId: payment!.paymentId, ...because })
    // Cash falls only where deposit money was refunded in notes. With cash in and cash out, refund
    // and cancellation together take out just what the payment brought.
    const handedOut = method === 'DEPOSIT' && returnMethod === 'CASH' ? 300_000 : 0
    const cash = before.cash - handedOut
    expect(moneyOf(house, customerId)).toMatchObject({ cash, drawer: cash, free: 0, held })
    expect(billOf(house, bill).paid).toBe(paid)
  },
)

// Three bills of 1,000,000 are paid with 3,100,000, so the last payment is 1,100,000, of which
// 100,000 became credit.
test('a payment is cancelled once, with a reason and the own PIN', async () => {
  const house = await tenantWithDeposit()
  const { app, core, bills, customerId, db } = house
  const payments = await pay(house, { invoiceIds: bills, amountIdr: 3_100_000 })
  const { paymentId, invoiceId: bill } = payments.at(-1)!
  const cancel = (request: Partial<typeof because> & { paymentId?: string }) =>
    core.payments.cancelPayment({ paymentId, ...because, ...request })
  await expect(cancel({ pin: '9999' })).rejects.toThrow('PIN salah')
  await expect(cancel({ reason: ' ab ' })).rejects.toThrow('Alasan wajib diisi')
  const spend = { customerId, kind: 'ADJUST', note: null } as const
  // Leaves 50,000 of the 100,000 excess. Cancelling would have to take back more than is there, so
  // it is refused and the bill stays paid until the 50,000 is returned.
  postCustomerCredit(app.store(), { ...spend, amount: -50_000 })
  await expect(cancel({})).rejects.toThrow('Kelebihan bayar Rp100.000 sudah terpakai dari saldo')
  expect(billOf(house, bill).status).toBe('PAID')
  postCustomerCredit(app.store(), { ...spend, amount: 50_000 })
  const correction = await cancel({})
  await expect(cancel({})).rejects.toThrow('Pembayaran ini sudah dibatalkan')
  await expect(cancel({ paymentId: correction })).rejects.toThrow('Koreksi tidak bisa dibatalkan')
  // The payment is not deleted: a correction with the negative amount is added, and it names the
  // payment that it voids and takes the excess back out of credit.
  expect(
    db.selectOne('SELECT amount_idr, alloc_json FROM bill_payments WHERE id = ?', [correction]),
  ).toEqual({
    amount_idr: -1_100_000,
    alloc_json: JSON.stringify({ voids: paymentId, excess: -100_000 }),
  })
})

test('a deposit that moved on with a renewal since comes back to the new lease', async () => {
  const house = await tenantWithDeposit()
  const { core, db, bill, leaseId, customerId } = house
  const [payment] = await pay(house, { invoiceIds: [bill], method: 'DEPOSIT', amountIdr: 900_000 })
  const renewed = addBilledLease(house, addRoom(house, { code: '102' }), {
    start_on: '2026-03-01',
    prev_lease_id: leaseId,
    customer_id: customerId,
  })
  await core.payments.cancelPayment({ paymentId: payment!.paymentId, ...because })
  // The renewal follows on the old lease, so the 900,000 must be held there. Put back on the old
  // lease, it would stay with one that has been succeeded.
  expect(depositHeld(db, leaseId)).toBe(0)
  expect(depositHeld(db, renewed.leaseId)).toBe(900_000)
})
