/*
 * Checks what becomes of a bill's status, total and money when it is changed by hand: lines added
 * or removed, a late fee reduced, a payment cancelled or kept twice, drafts issued late. A test
 * sets up a house with rent bills of 1,000,000, acts through core.payments and reads the outcome
 * back with billOf, moneyOf and the activity log. Steps within a test build on one another, so an
 * amount changed early shifts the totals expected later. Fees and days of grace are counted from
 * the test clock, which stands at 27 February 2026 until setMoment moves it.
 */
import { expect, test } from 'vitest'
import { billOf, issueBills, moneyOf, pay, setMoment, tenantWithBills } from '../../../test/bills'
import { activityLog, ownerPin } from '../../../test/store'
import { updateRow } from '../../db/rows'
import { updateSyncSettings } from '../../store/sync-settings'
import { voidBillPayment } from './void-payment'

const discount = { kind: 'DISCOUNT', label: 'Kipas rusak' }

test('a discount below what was paid pays the next bill, until the payment is cancelled', async () => {
  const house = await tenantWithBills()
  const { app, core, customerId, bills } = house
  const [invoiceId, next] = bills as [string, string]
  const before = moneyOf(house, customerId)
  const [payment] = await pay(house, { invoiceIds: [invoiceId], amountIdr: 800_000 })
  // 800,000 of 1,000,000 leaves the bill open; on a PAID one this line would be refused.
  await core.payments.addInvoiceLine({ invoiceId, ...discount, amountIdr: -300_000 })
  // 1,000,000 less 300,000 leaves 700,000, so 100,000 of the 800,000 is too much and goes to the
  // next bill as credit.
  expect(billOf(house, invoiceId)).toEqual({ status: 'PAID', total: 700_000, paid: 700_000 })
  expect(billOf(house, next)).toEqual({ status: 'PART', total: 1_000_000, paid: 100_000 })
  // Credit that moves between bills is no new income: cash and drawer hold the 800,000 handed
  // over, not 900,000.
  expect(moneyOf(house, customerId)).toEqual({ ...before, cash: 800_000, drawer: 800_000 })
  // Its money came in with the payment: the owner has nothing to decide.
  expect(await core.payments.oldOverpayments()).toEqual([])
  voidBillPayment(app.store(), payment!.paymentId, 'Salah catat')
  expect(moneyOf(house, customerId)).toEqual(before)
  // Cancelling takes back the payment and the credit it gave, but not the discount, which is a
  // line of its own: the total stays 700,000.
  expect(billOf(house, invoiceId)).toEqual({ status: 'ISSUED', total: 700_000, paid: 0 })
  expect(billOf(house, next)).toEqual({ status: 'ISSUED', total: 1_000_000, paid: 0 })
})

test('a discount takes off the whole bill at most, and goes again while nothing was paid', async () => {
  const house = await tenantWithBills()
  const { core, bills } = house
  const [invoiceId, unissued] = bills as [string, string]
  // The limit holds before a bill is issued too, so one of the two is put back to DRAFT.
  updateRow(house.db, 'bill_invoices', { status: 'DRAFT' }, 'id = ?', [unissued])
  const add = async (id: string, amountIdr: number) =>
    core.payments.addInvoiceLine({ invoiceId: id, ...discount, amountIdr })
  for (const id of [invoiceId, unissued]) {
    await expect(add(id, -2_000_000)).rejects.toThrow('lebih besar dari tagihannya (Rp1.000.000)')
  }
  // A discount of exactly the subtotal is still allowed. With nothing left to ask for, the bill
  // counts as PAID though paid is 0.
  const lineId = await add(invoiceId, -1_000_000)
  expect(billOf(house, invoiceId)).toEqual({ status: 'PAID', total: 0, paid: 0 })
  const { lines } = await core.bills.detail(invoiceId)
  // The rent comes from the plan and can't be removed by hand. The discount can, even on a PAID
  // bill, because no money was paid.
  expect(lines.map(({ canRemove }) => canRemove)).toEqual([false, true])
  await core.payments.removeInvoiceLine(lineId, 'Salah ketik')
  expect(billOf(house, invoiceId)).toEqual({ status: 'ISSUED', total: 1_000_000, paid: 0 })
  const fee = { invoiceId, kind: 'FEE', label: 'Kunci', amountIdr: 50_000 }
  const feeId = await core.payments.addInvoiceLine(fee)
  // This covers the rent and the 50,000 fee, so the bill is at 0. Without the fee it would come to
  // -50,000, hence the refusal below.
  const all = await add(invoiceId, -1_050_000)
  await expect(async () => core.payments.removeInvoiceLine(feeId, '')).rejects.toThrow(
    'Hapus dulu potongannya',
  )
  // The discount has to go first: that brings the subtotal back to 1,050,000, from which the fee
  // can be taken.
  for (const id of [all, feeId]) await core.payments.removeInvoiceLine(id, '')
  const last = await add(invoiceId, -100_000)
  // Once real money has made the bill PAID, its discount can't be removed any more.
  await pay(house, { invoiceIds: [invoiceId], amountIdr: 900_000 })
  await expect(async () => core.payments.removeInvoiceLine(last, '')).rejects.toThrow('sudah lunas')
})

test('a reduced fine goes down on the bill at once, and comes back as credit where it was paid', async () => {
  const house = await tenantWithBills({ late: { mode: 'PER_DAY', amount_idr: 1000 } })
  const { core, bills } = house
  const [january, february] = bills as [string, string]
  const reduce = (invoiceId: string, amountIdr: number, pin = ownerPin) =>
    core.payments.reduceLateFee({ invoiceId, amountIdr, reason: 'Sakit', pin })
  await pay(house, { invoiceIds: [january], amountIdr: 1_050_000 })
  await expect(reduce(january, 10_000, '0000')).rejects.toThrow('PIN salah')
  // The fee had grown to 54,000; less 14,000 it is 40,000, which frees 10,000 of the payment for
  // February. The 10,000 tried with a wrong PIN doesn't count.
  await reduce(january, 14_000)
  expect(billOf(house, january)).toEqual({ status: 'PAID', total: 1_040_000, paid: 1_040_000 })
  expect(billOf(house, february).paid).toBe(10_000)
  // Reductions add up: 14,000 and 40,000 take off the whole 54,000, and 50,000 in all is now
  // credit on February.
  await reduce(january, 40_000)
  expect(billOf(house, january)).toEqual({ status: 'PAID', total: 1_000_000, paid: 1_000_000 })
  expect(billOf(house, february).paid).toBe(50_000)
  // A fine that no payment has fixed yet is only counted.
  await reduce(february, 20_000)
  // February's fee is 23,000, and less 20,000 it is 3,000. The bill shows no more paid than its
  // total, although 50,000 of credit was on it before.
  await pay(house, { invoiceIds: [february], amountIdr: 1_003_000 })
  expect(billOf(house, february)).toEqual({ status: 'PAID', total: 1_003_000, paid: 1_003_000 })
  expect(activityLog(house, { action: 'BILL_LATE_WAIVE' })).toMatchObject([
    { after: { amount: 14_000 }, note: 'Sakit' },
    { after: { amount: 40_000 } },
    { after: { amount: 20_000 } },
  ])
})

test('of two payments of one bill that were both made one pays the next', async () => {
  const house = await tenantWithBills()
  const { core, db, bills } = house
  const [invoiceId, next] = bills as [string, string]
  const [first] = await pay(house, { invoiceIds: [invoiceId] })
  // As the second phone recorded it before they met.
  db.execute(
    `INSERT INTO bill_payments (id, invoice_id, number, amount_idr, method, alloc_json, at, created_at, updated_at)
     SELECT 'other', invoice_id, 'KWT-H2', amount_idr, method, alloc_json, at, created_at, updated_at
     FROM bill_payments WHERE id = ?`,
    [first!.paymentId],
  )
  // With the copied row the bill holds 2,000,000 against a total of 1,000,000. Keeping both frees
  // the second million, which pays the next bill in full.
  await core.payments.keepBothPayments('other')
  for (const id of [invoiceId, next]) {
    expect(billOf(house, id)).toMatchObject({ status: 'PAID', paid: 1_000_000 })
  }
})

test('lines are added and removed by hand while a bill is open', async () => {
  const house = await tenantWithBills()
  const { core, db, bills } = house
  // Gives this phone the code H1, which edited_devices_json has to hold further down.
  updateSyncSettings(db, { enabled: true, deviceCode: 'H1' })
  const [invoiceId, paid] = bills as [string, string]
  const add = async (line: Partial<Parameters<typeof core.payments.addInvoiceLine>[0]>) =>
    core.payments.addInvoiceLine({
      invoiceId,
      kind: 'FEE',
      label: 'Kunci',
      amountIdr: 25_000,
      ...line,
    })
  const lineId = await add({ code: 'FEE:manual', label: ' Kunci hilang ' })
  await add({ ...discount, amountIdr: -50_000 })
  // 1,000,000 plus 25,000 less 50,000; once the fee is removed, 950,000 is left.
  expect(billOf(house, invoiceId).total).toBe(975_000)
  await core.payments.removeInvoiceLine(lineId, '')
  expect(billOf(house, invoiceId).total).toBe(950_000)
  const edited = db.selectOne('SELECT rev, edited_devices_json FROM bill_invoices WHERE id = ?', [
    invoiceId,
  ])
  // Two lines added and one removed raise the rev of an issued bill by three. The phone is listed
  // once, however often it edits.
  expect(edited).toEqual({ rev: 3, edited_devices_json: '["H1"]' })
  expect(activityLog(house, { action: 'BILL_LINE_REMOVE' })).toMatchObject([
    { before: { kind: 'FEE', label: 'Kunci hilang', amount: 25_000 } },
  ])

  await pay(house, { invoiceIds: [paid] })
  // It doesn't matter whose rent this is: that a line is not MANUAL is found before the state of
  // its bill is looked at.
  const rent = db.selectOne<{ id: string }>(
    "SELECT id FROM bill_invoice_lines WHERE kind = 'RENT'",
  )!
  // Amounts fail for the wrong sign of their kind or for not being whole. A label may have 120
  // letters, so 121 is the first length refused. The line removed above counts as not found.
  const refusals: [() => Promise<unknown>, string][] = [
    [() => add({ ...discount, amountIdr: 50_000 }), 'Nominal baris tidak valid'],
    [() => add({ amountIdr: -1 }), 'Nominal baris tidak valid'],
    [() => add({ amountIdr: 0.5 }), 'Nominal baris tidak valid'],
    [() => add({ kind: 'PAJAK' }), 'Jenis baris tidak dikenal'],
    [() => add({ label: 'x'.repeat(121) }), 'Nama baris wajib diisi'],
    [() => add({ invoiceId: paid }), 'Tagihan ini sudah lunas atau dibatalkan'],
    [async () => core.payments.removeInvoiceLine(rent.id, ''), 'Baris ini dihitung otomatis'],
    [async () => core.payments.removeInvoiceLine(lineId, ''), 'Baris tagihan tidak ditemukan'],
  ]
  for (const [attempt, message] of refusals)
    await expect(attempt(), message).rejects.toThrow(message)
})

test('bills are issued all or none, but for those that are to be looked at', async () => {
  const house = await tenantWithBills()
  const { core, db, scheduleId, bills } = house
  const [first, second, third] = bills as [string, string, string]
  const reset = () =>
    db.execute(
      "UPDATE bill_invoices SET status = 'DRAFT', issued_at = NULL, edited_devices_json = NULL",
    )
  reset()
  // One unknown id fails the whole call, so the first bill, which could be issued by itself, must
  // still be DRAFT.
  await expect(async () => core.payments.issueInvoices([first, 'gone'])).rejects.toThrow(
    'Tagihan tidak ditemukan',
  )
  expect(billOf(house, first).status).toBe('DRAFT')
  db.execute('UPDATE bill_invoices SET edited_devices_json = ? WHERE id = ?', [
    '["H1","H2"]',
    second,
  ])
  db.execute("UPDATE bill_invoices SET status = 'WAITING_METER' WHERE id = ?", [third])
  db.execute(
    'UPDATE bill_invoice_lines SET detail_json = \'{"waiting":true}\' WHERE invoice_id = ?',
    [third],
  )
  // A bill edited on two phones and one that waits for its meter are passed over without an error.
  // Asked for alone, the waiting one is refused with the reason.
  expect(await core.payments.issueInvoices(bills)).toEqual([first])
  await expect(async () => core.payments.issueInvoice(third)).rejects.toThrow(
    'Isi angka meteran dulu',
  )
  await expect(async () => core.payments.issueInvoice(first)).rejects.toThrow('sudah terbit')
  await core.payments.markInvoiceChecked(second)
  expect(activityLog(house, { action: 'BILL_CHECKED' })).toMatchObject([
    { before: { devices: ['H1', 'H2'] } },
  ])
  // Once checked, the second goes out. The first was issued before and isn't returned again, and
  // the third still waits.
  expect(await core.payments.issueInvoices(bills)).toEqual([second])
  expect(issueBills(house, scheduleId)).toEqual(bills)
})

test('who gets a bill late has as many days more to pay it', async () => {
  const house = await tenantWithBills({ late: { mode: 'PER_DAY', amount_idr: 1000 } })
  const { core, db, bills } = house
  db.execute("UPDATE bill_invoices SET status = 'DRAFT', issued_at = NULL, grace_days = 3")
  // On 27 February, for January, February and March.
  await core.payments.issueInvoices(bills)
  // The days since the due date are added to the 3 of grace: 57 for January make 60, 26 for
  // February make 29. March isn't due yet and keeps its 3.
  expect(db.select('SELECT due_on, grace_days FROM bill_invoices ORDER BY due_on')).toEqual([
    { due_on: '2026-01-01', grace_days: 60 },
    { due_on: '2026-02-01', grace_days: 29 },
    { due_on: '2026-03-01', grace_days: 3 },
  ])
  // 4 March is 62 days after 1 January, two beyond the 60 of grace, so the fee is 2,000 and
  // 1,002,000 pays the bill.
  setMoment('2026-03-04T03:00:00Z')
  const [paid] = await pay(house, { invoiceIds: bills.slice(0, 1), amountIdr: 1_002_000 })
  expect(paid).toMatchObject({ appliedIdr: 1_002_000, status: 'PAID' })
})
