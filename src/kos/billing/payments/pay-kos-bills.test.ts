/*
 * Pays rent bills in the ways a tenant can and checks how the money is spread, what is refused and
 * where it ends up. Most tests build a house with three open bills, pay through the pay helper,
 * then compare billOf for the bills and moneyOf for cash, bank, deposit and credit. Time matters
 * throughout: setMoment moves the clock, and late fees, new drafts and the warning about a double
 * payment follow from it.
 */
import { expect, test } from 'vitest'
import {
  billOf,
  issueBills,
  moneyOf,
  pay,
  setMoment,
  tenantWithBills,
} from '../../../../test/bills'
import { addBilledLease } from '../../../../test/leases'
import { addRoom } from '../../../../test/rooms'
import { addStaff, signInAs } from '../../../../test/store'
import { postCustomerCredit } from '../../../backoffice/customers/customer-credit'
import { type BillPaymentRequest, payInvoice } from '../../../billing/payments/pay-invoice'
import { findRow } from '../../../db/rows'
import { kosEnsureCashShift } from '../../../pos/cash/kos-cash'
import { changeSetting } from '../../../store/settings'
import { addLeaseDeposit } from '../../leases/lease-money'
import { refreshAllKosInvoices } from '../refresh-invoices'

// Each row gives the method, the amount, what each bill gets from the oldest on, and the excess.
// With 1,500,000 the first bill takes 1,000,000 and the second 500,000; with 3,200,000 all three
// are paid and 200,000 is left.
test.each([
  ['CASH', 600_000, [600_000], 0],
  ['CASH', 1_500_000, [1_000_000, 500_000], 0],
  ['CASH', 3_200_000, [1_000_000, 1_000_000, 1_000_000], 200_000],
  ['TRANSFER', 3_200_000, [1_000_000, 1_000_000, 1_000_000], 200_000],
])('%s of %i pays the oldest bills first', async (method, amountIdr, applied, excess) => {
  const house = await tenantWithBills()
  // In whatever order they were chosen, and one of them twice.
  const invoiceIds = [...house.bills.toReversed(), house.bills[0]!]
  const results = await pay(house, { invoiceIds, amountIdr, method })
  expect(results.map(({ appliedIdr }) => appliedIdr)).toEqual(applied)
  // Bills that the money didn't reach have no result at all, so the ids are compared with just the
  // first few.
  expect(results.map(({ invoiceId }) => invoiceId)).toEqual(house.bills.slice(0, applied.length))
  expect(house.bills.map((id) => billOf(house, id).paid)).toEqual(
    house.bills.map((_, index) => applied[index] ?? 0),
  )
  const isCash = method === 'CASH'
  // The excess is part of what came in, so cash or bank grows by the whole amount, and the same
  // excess shows up as the tenant's free credit.
  expect(moneyOf(house, house.customerId)).toEqual({
    cash: isCash ? amountIdr : 0,
    drawer: isCash ? amountIdr : 0,
    bank: isCash ? 0 : amountIdr,
    free: excess,
    held: 0,
    credit: excess,
  })
})

test('rent is paid before its bill went out, and undone with it', async () => {
  const house = await tenantWithBills({ late: { mode: 'ONCE', amount_idr: 20_000 } })
  const { core, customerId, db, bills } = house
  // Three rents of 1,000,000 and the single fee of 20,000 for each of the two bills that are late.
  pay(house, { invoiceIds: bills, amountIdr: 3_040_000 })
  expect(core.bills.payers()).toEqual([])
  // Late in March the refresh prepares the bill for April, which is still a draft when the
  // caretaker takes money for it.
  setMoment('2026-03-28T03:00:00Z')
  refreshAllKosInvoices(house.app.store(), (error) => {
    throw error
  })
  const april = core.bills.list('2026-04').readyIds[0]!
  const form = () => core.bills.payForm({ customerId })
  const caretaker = addStaff(house, 'PETUGAS')
  signInAs(house, caretaker)
  expect(core.bills.payers()).toMatchObject([
    { customerId, details: '1 tagihan · Rp1.000.000 · jatuh tempo 1 Apr 2026' },
  ])
  expect(form()).toMatchObject({
    chosenIds: [april],
    bills: [{ details: 'Sisa Rp1.000.000 · jatuh tempo 1 Apr 2026' }],
  })
  const payment = { invoiceIds: [april], amountIdr: 1_000_000, method: 'CASH' }
  // The trial behind the note has to issue the draft in order to pay it. The bill must be a draft
  // again afterwards, with nothing paid.
  core.payments.notePayment({ ...payment, idempotencyKey: 'urung' })
  expect(core.payments.undoPayment('urung')).toBe(true)
  expect(billOf(house, april)).toMatchObject({ status: 'DRAFT', paid: 0 })

  // It should have gone out long ago: nobody is fined because the house was late.
  setMoment('2026-04-10T03:00:00Z')
  // Nine days past the due date the 20,000 is still not added, because the bill was never issued.
  expect(form().bills).toMatchObject([{ dueIdr: 1_000_000 }])
  expect(core.bills.unpayableNote()).toBeNull()
  // The caretaker may not issue a bill by hand, yet the payment below does so on its way.
  expect(() => core.payments.issueInvoices([april])).toThrow('tidak memiliki akses')
  core.payments.notePayment({ ...payment, idempotencyKey: 'bayar' })
  core.payments.storeNotedPayment('bayar')
  expect(billOf(house, april)).toEqual({ status: 'PAID', total: 1_000_000, paid: 1_000_000 })
  // Being paid doesn't mark the bill as sent.
  expect(findRow(db, 'bill_invoices', april)).toMatchObject({ sent_at: null })

  // Only what gets money is issued.
  signInAs(house, house.ownerId)
  setMoment('2026-05-28T03:00:00Z')
  refreshAllKosInvoices(house.app.store(), (error) => {
    throw error
  })
  const [may, june] = ['2026-05', '2026-06'].map((month) => core.bills.list(month).readyIds[0]!)
  expect(form().chosenIds).toEqual([may])
  // Both drafts are chosen, but 500,000 doesn't even fill May. June gets nothing and so must stay
  // a draft.
  pay(house, { invoiceIds: [may!, june!], amountIdr: 500_000 })
  expect([may, june].map((id) => billOf(house, id!).status)).toEqual(['PART', 'DRAFT'])
  expect(form().chosenIds).toEqual([may])
})

test('one key pays once, whatever is asked with it the second time', async () => {
  const house = await tenantWithBills()
  const key = { idempotencyKey: 'layar-1' }
  const [first, second] = house.bills as [string, string]
  const results = await pay(house, { ...key, invoiceIds: [first, second], amountIdr: 2_100_000 })
  // Of 2,100,000 the two bills take 1,000,000 each, and the last result carries the remaining
  // 100,000.
  expect(results.at(-1)).toMatchObject({ appliedIdr: 1_000_000, excessIdr: 100_000 })
  const before = moneyOf(house, house.customerId)
  // The other bills and the amount of 5000 are ignored: the key is known, so the first results
  // come back and no money moves.
  expect(await pay(house, { ...key, invoiceIds: house.bills, amountIdr: 5000 })).toEqual(results)
  // A key that only begins like it is another one.
  const other = { idempotencyKey: 'layar-10', invoiceIds: house.bills, amountIdr: 5000 }
  expect(await pay(house, other)).toMatchObject([{ invoiceId: house.bills[2], appliedIdr: 5000 }])
  // All money so far was cash, so the drawer holds the same sum as the cash account.
  const cash = before.cash + 5000
  expect(moneyOf(house, house.customerId)).toEqual({ ...before, cash, drawer: cash })
})

test('a payment is found by its key without its sale, and a key of something else pays nothing', async () => {
  const house = await tenantWithBills()
  const { app, bills, db } = house
  const [invoiceId, other] = bills as [string, string]
  const request = { invoiceId, amountIdr: 1_000_000, method: 'CASH', day: '2026-02-27' }
  // Calls payInvoice for a single bill, without payKosBills around it, so the test opens the cash
  // shift itself.
  const payOne = (changes: Partial<BillPaymentRequest>) =>
    payInvoice(app.store(), { ...request, idempotencyKey: 'kos-proof|1', ...changes })
  kosEnsureCashShift(app.store())
  const paid = payOne({})
  // A known key with another bill is an error. Giving back the first payment would make this bill
  // look paid.
  expect(() => payOne({ invoiceId: other })).toThrow('Kunci pembayaran sudah dipakai')
  // Without the link to the sale, the payment can be recognised only by what its own row still
  // holds.
  db.execute('UPDATE bill_payments SET sale_id = NULL')
  expect(payOne({ amountIdr: 5000 })).toEqual(paid)
  expect(() => payOne({ idempotencyKey: 'kos-proof|2' })).toThrow('Tagihan ini sudah lunas')
})

test('what a bill got twice within a day is told', async () => {
  const house = await tenantWithBills()
  // Three payments of 250,000 leave the bill of 1,000,000 open, so none of them is refused as
  // already paid.
  const half = { invoiceIds: [house.bills[0]!], amountIdr: 250_000 }
  const isMaybeTwice = async () => (await pay(house, half))[0]!.maybeTwice
  expect(await isMaybeTwice()).toBe(false)
  setMoment('2026-02-28T03:00:00Z')
  expect(await isMaybeTwice()).toBe(false)
  // One minute short of 24 hours after the second payment, which is close enough to be told.
  setMoment('2026-03-01T02:59:00Z')
  expect(await isMaybeTwice()).toBe(true)
})

test('the late fee up to the day of the payment is paid last', async () => {
  const house = await tenantWithBills({ late: { mode: 'PER_DAY', amount_idr: 1000 } })
  const [january, february] = house.bills as [string, string]
  // 54 and 23 days after the three days of grace.
  const both = { invoiceIds: [january, february] }
  // The whole sum goes to January, whose rent is 1,000,000 and whose fee is 54,000. The 4,000
  // still open are therefore fee.
  await pay(house, { ...both, amountIdr: 1_050_000 })
  expect(billOf(house, january)).toEqual({ status: 'PART', total: 1_054_000, paid: 1_050_000 })
  // First the 4,000 left of January, then 1,023,000 for February. The last 3,000 go to the third
  // bill, although it was not chosen.
  await pay(house, { ...both, amountIdr: 1_030_000 })
  expect(both.invoiceIds.map((id) => billOf(house, id))).toEqual([
    { status: 'PAID', total: 1_054_000, paid: 1_054_000 },
    { status: 'PAID', total: 1_023_000, paid: 1_023_000 },
  ])
  // What is left over pays the next one.
  expect(billOf(house, house.bills[2]!).paid).toBe(3000)
})

test('what may not be taken is refused and changes nothing', async () => {
  const house = await tenantWithBills()
  const { app, core, bills, customerId, db } = house
  const [first, second] = bills as [string, string]
  // The next steps prepare one bill for each kind of refusal: this one is paid, another belongs to
  // a different tenant, and the third waits for its meter.
  await pay(house, { invoiceIds: [first] })
  const other = addBilledLease(house, addRoom(house, { code: '102' }), { start_on: '2026-02-01' })
  const [foreign] = issueBills(house, other.scheduleId) as [string]
  db.execute("UPDATE bill_invoices SET status = 'WAITING_METER' WHERE id = ?", [bills[2]!])
  postCustomerCredit(app.store(), { customerId, amount: 300_000, kind: 'TOPUP', note: null })
  const before = [moneyOf(house, customerId), bills.map((id) => billOf(house, id))]
  // Each entry pairs a payment with the start of its message. Some miss by the smallest step, such
  // as 300,001 against the 300,000 that were topped up, or 1 from a deposit that was never paid
  // in.
  const refusals: [Parameters<typeof pay>[1], string][] = [
    [{ invoiceIds: [] }, 'Pilih tagihan yang dibayar'],
    [{ invoiceIds: [second], amountIdr: 0 }, 'Nominal harus lebih dari 0'],
    [{ invoiceIds: [second], amountIdr: 1.5 }, 'Nominal tidak valid'],
    [{ invoiceIds: ['gone'] }, 'Tagihan tidak ditemukan'],
    [{ invoiceIds: [second, foreign] }, 'Pilih tagihan dari satu penghuni'],
    [{ invoiceIds: [first] }, 'Tagihan ini sudah lunas'],
    [{ invoiceIds: [second, bills[2]!], amountIdr: 1_500_000 }, 'Isi angka meteran dulu'],
    [{ invoiceIds: [second], method: 'SALDO', amountIdr: 300_001 }, 'Saldo bebas penghuni'],
    [{ invoiceIds: [second], method: 'DEPOSIT', amountIdr: 1 }, 'Uang jaminan penghuni'],
    [{ invoiceIds: [second], method: 'KARTU' }, 'Penjaga hanya menerima tunai'],
  ]
  for (const [payment, message] of refusals) {
    await expect(async () => pay(house, payment), message).rejects.toThrow(message)
  }
  // Compared once after all refusals, so a payment that failed halfway and left something behind
  // would show here.
  expect([moneyOf(house, customerId), bills.map((id) => billOf(house, id))]).toEqual(before)

  db.execute(`UPDATE roles SET permissions_json = '["services.operate","sales.checkout"]'
    WHERE system_role = 'CASHIER'`)
  signInAs(house, addStaff(house, 'CASHIER'))
  const guard = async () => (await core.payments.payMethods([second])).map(({ code }) => code)
  expect(await guard()).toEqual(['CASH'])
  // Without this setting the guard's role is offered cash alone, whatever the phone itself has
  // switched on.
  changeSetting(db, 'kos', { guardTransfer: true })
  expect(await guard()).toEqual(['CASH', 'TRANSFER', 'QRIS'])
})

test('credit and the deposit pay bills, also a deposit that moved to the renewed lease', async () => {
  const house = await tenantWithBills()
  const { app, core, db, leaseId, customerId, bills } = house
  // prev_lease_id ties this lease to the first one, and that is how its deposit can pay the bills
  // of the lease that has ended.
  const renewed = addBilledLease(house, addRoom(house, { code: '102' }), {
    start_on: '2026-03-01',
    prev_lease_id: leaseId,
    customer_id: customerId,
  })
  // The same tenant, but no tie to the other leases: the deposit can't pay even 1 of this bill.
  const otherRoom = addBilledLease(house, addRoom(house, { code: '103' }), {
    start_on: '2026-02-01',
    customer_id: customerId,
  })
  const [foreign] = issueBills(house, otherRoom.scheduleId) as [string]
  addLeaseDeposit(app.store(), renewed.leaseId, 800_000)
  postCustomerCredit(app.store(), { customerId, amount: 300_000, kind: 'TOPUP', note: null })
  db.execute("UPDATE kos_leases SET status = 'SELESAI' WHERE id = ?", [leaseId])
  expect(await core.payments.payMethods([bills[0]!])).toMatchObject([
    { code: 'CASH', availableText: undefined },
    { code: 'TRANSFER' },
    { code: 'QRIS' },
    // It has paid a part already.
    { code: 'SALDO', label: 'Saldo', availableText: 'Rp0' },
    { code: 'DEPOSIT', label: 'Dari uang jaminan', availableText: 'Rp800.000' },
  ])
  await expect(async () =>
    pay(house, { invoiceIds: [foreign], method: 'DEPOSIT', amountIdr: 1 }),
  ).rejects.toThrow('Uang jaminan kontrak ini tidak cukup')
  const before = moneyOf(house, customerId)
  // No payment has succeeded in this test yet, so the 300,000 came from the credit. That is why
  // SALDO offers Rp0 above.
  expect(billOf(house, bills[0]!)).toMatchObject({ status: 'PART', paid: 300_000 })
  // Added to the 300,000 already paid, this brings the oldest bill to 800,000. It is still not
  // full, so the other bills get nothing.
  await pay(house, { invoiceIds: bills, method: 'DEPOSIT', amountIdr: 500_000 })
  expect(billOf(house, bills[0]!)).toMatchObject({ status: 'PART', paid: 800_000 })
  // Of the deposit of 800,000 there remain 300,000. They count as credit that is held and not
  // free.
  const left = { free: 0, held: 300_000, credit: 300_000 }
  expect(moneyOf(house, customerId)).toEqual({ ...before, ...left })
  // One more than the deposit still has, to show that the limit is what remains and not what was
  // paid in.
  await expect(async () =>
    pay(house, { invoiceIds: [bills[1]!], method: 'DEPOSIT', amountIdr: 300_001 }),
  ).rejects.toThrow('Uang jaminan penghuni tidak cukup')
})

test('a phone offers only the ways to pay that are switched on there', async () => {
  const { core, bills, customerId } = await tenantWithBills()
  // A function, so that the form is asked anew after each switch.
  const offered = () => core.bills.payForm({ customerId }).methods.map(({ code }) => code)
  expect(offered()).toEqual(['CASH', 'TRANSFER', 'QRIS', 'SALDO', 'DEPOSIT'])
  core.business.offerMethod('QRIS_STATIC', false)
  expect(offered()).toEqual(['CASH', 'TRANSFER', 'SALDO', 'DEPOSIT'])
  core.business.offerMethod('TRANSFER', false)
  // payMethods has to agree with the form, or a method hidden in one place would still be offered
  // in the other.
  expect(core.payments.payMethods(bills).map(({ code }) => code)).toEqual([
    'CASH',
    'SALDO',
    'DEPOSIT',
  ])
})
