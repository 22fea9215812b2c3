/*
 * Tests cancelling a sale through the core of a test app: what is put back, who may do it and when
 * it is refused. Each test begins with a new store in the shared variable app. The two tests about
 * bills put another one there, because cancel, saleRow and returnAll work on whatever app holds.
 * States that are hard to reach by selling alone are written straight into the database.
 */
import { beforeEach, expect, test } from 'vitest'
import { moneyOf, pay, tenantWithBills } from '../../../test/bills'
import { sell } from '../../../test/sales'
import {
  activityLog,
  addLocation,
  addStaff,
  signInAs,
  type TestApp,
  testStore,
} from '../../../test/store'
import { postCustomerCredit } from '../../backoffice/customers/customer-credit'
import { createCustomer } from '../../backoffice/customers/customers'
import { postStockMovement } from '../../backoffice/stock/stock-movements'
import { newId } from '../../db/ids'
import { insertRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { hashPin } from '../../store/pin'
import { unreturnedLines } from '../returns/refund-plan'

let app: TestApp & { ownerId: string }

beforeEach(async () => {
  app = await testStore()
})

/**
 * The spaces around the reason belong to the test: it is expected back as "Salah input". Fields in
 * request replace the defaults.
 */
const cancel = (saleId: string, request = {}) =>
  app.core.voids.cancelSale({ saleId, reason: ' Salah input ', ...request })

const saleRow = (id: string) =>
  app.db.selectOne<Row<'sales'>>('SELECT * FROM sales WHERE id = ?', [id])!

/**
 * A new key for each call, so that no return is taken for a repetition of an earlier one.
 */
const returnAll = (saleId: string) =>
  app.core.returns.refund({
    saleId,
    lines: unreturnedLines(app.db, saleId, { restock: false }),
    method: 'CASH',
    reason: 'Salah catat',
    idempotencyKey: newId(),
  })

test('all money of a cancelled sale is where it was before', async () => {
  const store = app.app.store()
  const customerId = createCustomer(store, { name: 'Rina', phone: null })
  postCustomerCredit(store, { customerId, amount: 30_000, kind: 'TOPUP', note: null })
  // This sale stays. Its money is part of "before", so a void that took back more than its own
  // would be noticed.
  sell(app, { prices: [5000] })
  const before = moneyOf(app, customerId)
  // Of 100,000, store credit pays 30,000, a transfer 20,000 and cash 10,000. The other 40,000
  // become a debt, so one void has to undo four kinds of bookings.
  const { saleId, number } = sell(app, {
    customerId,
    prices: [100_000],
    payments: [
      { method: 'STORE_CREDIT', amount: 30_000 },
      { method: 'TRANSFER', amount: 20_000 },
      { method: 'CASH', amount: 10_000 },
    ],
    allowPartial: true,
  })
  // Makes sure that the sale moved something; otherwise the comparison after the void would prove
  // nothing.
  expect(moneyOf(app, customerId)).not.toEqual(before)

  expect(app.core.voids.form(saleId)).toMatchObject({
    number,
    needsSupervisor: false,
    text: expect.stringContaining('Rp100.000 dibatalkan: uang keluar dari kas/rekening'),
  })
  await cancel(saleId)
  expect(moneyOf(app, customerId)).toEqual(before)
  expect(saleRow(saleId)).toMatchObject({
    status: 'VOIDED',
    voided_by: app.ownerId,
    void_reason: 'Salah input',
  })
  // The debt is kept as a cancelled row with the reason, not deleted.
  expect(app.db.select('SELECT status, note FROM receivables')).toEqual([
    { status: 'CANCELLED', note: 'Void: Salah input' },
  ])
  // The owner needs nobody else to agree, and so is named as the one who approved.
  expect(activityLog(app, { action: 'VOID' })).toMatchObject([
    {
      entity_id: saleId,
      note: 'Salah input',
      before: { status: 'COMPLETED' },
      after: { status: 'VOIDED', approvedBy: app.ownerId },
    },
  ])
})

test('goods go back to stock when the sale took them from there', async () => {
  const goods = (saleId: string) => {
    // The sale has 1.5 of an item that takes 0.333 soap each: 333 × 1500 / 1000 = 499.5
    // thousandths, which comes back as 500.
    const components = [{ variantId: 'sabun', qtyMilli: 333, unitCost: 2000 }]
    app.db.execute(
      `UPDATE sale_items SET item_type = 'COMPOSITE', qty_milli = 1500, components_json = ?
       WHERE sale_id = ?`,
      [JSON.stringify(components), saleId],
    )
    // A plain line beside the composite one, to see both kinds go back.
    insertRow(app.db, 'sale_items', {
      id: newId(),
      sale_id: saleId,
      variant_id: 'galon',
      item_type: 'STOCKED_GOOD',
      name_snapshot: 'Galon',
      qty_milli: 2000,
      cost_snapshot: 5000,
    })
  }
  const [tracked, untracked] = [sell(app).saleId, sell(app).saleId]
  goods(tracked)
  goods(untracked)
  const from = { locationId: saleRow(tracked).location_id!, type: 'SALE', refType: 'sale' } as const
  // Posted for one sale and one of its goods. Both goods of that sale are still expected back, and
  // none of the other: what counts is whether the sale has taken from stock, not each line.
  postStockMovement(app.db, { ...from, refId: tracked, variantId: 'galon', qtyMilli: -2000 })
  await cancel(tracked)
  await cancel(untracked)
  expect(
    app.db.select(
      `SELECT ref_id, variant_id, qty_milli, unit_cost FROM stock_movements
       WHERE type = 'VOID' ORDER BY id`,
    ),
  ).toEqual([
    { ref_id: tracked, variant_id: 'sabun', qty_milli: 500, unit_cost: 2000 },
    { ref_id: tracked, variant_id: 'galon', qty_milli: 2000, unit_cost: 5000 },
  ])
})

test('what can no longer be cancelled is refused, and its page says what to do instead', async () => {
  const customerId = createCustomer(app.app.store(), { name: 'Rina', phone: null })
  // No payment at all, so the whole sale is owed.
  const debt = { customerId, payments: [], allowPartial: true }
  const sales = {
    voided: sell(app).saleId,
    returned: sell(app).saleId,
    indebted: sell(app, debt).saleId,
    closed: sell(app).saleId,
  }
  await cancel(sales.voided)
  await returnAll(sales.returned)
  // A single rupiah is enough, since voidBlock asks whether anything above 0 has been paid.
  app.db.execute('UPDATE receivables SET paid_amount = 1')
  // There is no shift with this id, and isShiftOpen counts a shift it can't find as not open.
  app.db.execute("UPDATE sales SET shift_id = 'old' WHERE id = ?", [sales.closed])

  // Each case has the sale, the error code, a part of the message and the reason given on the
  // page. The voided sale expects no such note.
  const cases: [keyof typeof sales, string, string, string | undefined][] = [
    ['voided', 'INVALID', 'Transaksi sudah di-void', undefined],
    ['returned', 'INVALID', 'sudah diretur', 'Sudah ada retur — gunakan retur untuk sisa barang'],
    ['indebted', 'INVALID', 'void tidak', 'Piutang transaksi ini sudah ada pembayaran'],
    ['closed', 'VOID_WINDOW_CLOSED', 'shift', 'Shift transaksi sudah ditutup — gunakan retur'],
  ]
  for (const [name, code, message, reason] of cases) {
    const refusal = { code, message: expect.stringContaining(message) }
    // The name goes along as a message, so a failure in the loop tells which case it was.
    await expect(cancel(sales[name]), name).rejects.toMatchObject(refusal)
    // A debt partly paid or a closed shift rules out cancelling but not returning, so those two
    // keep canRefund.
    expect(app.core.sales.detail(sales[name]).sale, name).toMatchObject({
      canVoid: false,
      canRefund: name === 'indebted' || name === 'closed',
      note: reason && `Batalkan tidak tersedia: ${reason}.`,
    })
  }
  // Four characters, but two once the spaces are gone.
  await expect(cancel(sell(app).saleId, { reason: ' ab ' })).rejects.toThrow('wajib diisi')
  await expect(cancel('none')).rejects.toThrow('Transaksi tidak ditemukan')
})

test('a cashier needs a supervisor beside them, or asks the owner', async () => {
  // The PIN is known here, so that the test can enter both a wrong and the right one.
  const supervisor = addStaff(app, 'SUPERVISOR', {
    username: 'budi',
    pin_hash: await hashPin('4321'),
  })
  const { saleId, number } = sell(app)
  const cashier = addStaff(app, 'CASHIER')
  signInAs(app, cashier)
  const { voids } = app.core
  expect(voids.form(saleId)).toMatchObject({ needsSupervisor: true, isRequested: false })
  // No approval and a wrong one have different codes: the first asks for a supervisor, the second
  // says that the PIN didn't fit.
  await expect(cancel(saleId)).rejects.toMatchObject({ code: 'APPROVAL_REQUIRED' })
  await expect(
    cancel(saleId, { approval: { username: 'budi', pin: '0000' } }),
  ).rejects.toMatchObject({ code: 'APPROVAL_INVALID' })
  // A refused approval must leave the sale as it was.
  expect(saleRow(saleId).status).toBe('COMPLETED')

  // One letter over the limit; the next reason has exactly 300 and is accepted.
  expect(() => voids.askOwner({ saleId, reason: 'x'.repeat(301) })).toThrow('Alasan wajib diisi')
  const reason = 'x'.repeat(300)
  const id = voids.askOwner({ saleId, reason })
  // With number and amount in front, 300 letters still stay below the 500 of the summary, so the
  // reason is expected whole.
  expect(app.db.select('SELECT * FROM approval_requests')).toMatchObject([
    {
      id,
      kind: 'VOID',
      ref_type: 'sale',
      ref_id: saleId,
      amount: 100_000,
      status: 'PENDING',
      requested_by: cashier,
      summary: `Void ${number} Rp 100.000: ${reason}`,
      payload_json: JSON.stringify({ id: saleId, reason }),
    },
  ])
  expect(voids.form(saleId).isRequested).toBe(true)
  expect(() => voids.askOwner({ saleId, reason })).toThrow('masih menunggu persetujuan')

  // The question keeps nobody from settling it here.
  await cancel(saleId, { approval: { username: 'budi', pin: '4321' } })
  // The supervisor who agreed is recorded, not the cashier who is signed in.
  expect(saleRow(saleId).voided_by).toBe(supervisor)
  // The first question was not answered, yet the refusal names the cancelled sale, because its
  // status is checked first.
  expect(() => voids.askOwner({ saleId, reason })).toThrow('Transaksi ini sudah dibatalkan')
})

test('a sale of another location stays with its people', async () => {
  const { saleId } = sell(app)
  const own = addLocation(app, { name: 'Cimahi' })
  // The manager is limited to the new location, while the sale was made before it existed.
  signInAs(app, addStaff(app, 'MANAGER', { location_ids_json: JSON.stringify([own]) }))
  await expect(cancel(saleId)).rejects.toMatchObject({ code: 'OTHER_OUTLET' })
  // toEqual allows no further field with a value, so nothing of the sale may come along with the
  // refusal.
  expect(app.core.sales.detail(saleId)).toEqual({
    refusal: 'Transaksi ini milik outlet lain — di luar akses Anda',
  })
})

test('money for a bill is given back on the bill, not behind its back', async () => {
  const house = await tenantWithBills()
  app = house
  const before = moneyOf(house, house.customerId)
  const [invoiceId] = house.bills
  // Paying a bill records a sale, the only one in this database, which is why it can be read
  // without a condition.
  const { paymentId } = pay(house, { invoiceIds: [invoiceId!] })[0]!
  const { id: saleId } = house.db.selectOne<{ id: string }>('SELECT id FROM sales')!
  // Cancelling, returning and the page of the sale all lead to this same message, which names the
  // bill to go to.
  const leadsToBill = {
    code: 'BILL_PAID',
    message: expect.stringMatching(/^Transaksi ini membayar tagihan \S+\. Batalkan pembayarannya/),
  }
  await expect(cancel(saleId)).rejects.toMatchObject(leadsToBill)
  await expect(returnAll(saleId)).rejects.toMatchObject(leadsToBill)
  expect(() => house.core.voids.askOwner({ saleId, reason: 'Salah catat' })).toThrow('tagihan')
  expect(house.core.sales.detail(saleId).sale).toMatchObject({
    canVoid: false,
    canRefund: false,
    bill: { id: invoiceId, text: leadsToBill.message, canOpen: true },
  })

  // Cancelled where it belongs, on the bill. The sale is then returned rather than voided:
  // refunded_total rises to 1,000,000 and the money is where it was.
  await house.core.payments.cancelPayment({ paymentId, reason: 'Salah catat', pin: '1234' })
  expect(saleRow(saleId).refunded_total).toBe(1_000_000)
  expect(moneyOf(house, house.customerId)).toEqual(before)
  // With everything returned, the sale has no bill to point to and nothing left to refund.
  expect(house.core.sales.detail(saleId).sale).toMatchObject({ canRefund: false, bill: undefined })
})

test('a sale of which only a part has come from another phone is not cancelled', async () => {
  const house = await tenantWithBills()
  app = house
  pay(house, { invoiceIds: [house.bills[0]!] })
  const { id: paidBill } = house.db.selectOne<{ id: string }>('SELECT id FROM sales')!
  // The sale keeps its line for the bill, but the row that ties it to the bill is gone, as if it
  // had not come yet.
  house.db.execute('DELETE FROM bill_payments')
  const { saleId } = sell(house)
  // Without these rows the booked money falls short of what the sale says was paid.
  house.db.execute('DELETE FROM account_transactions WHERE ref_id = ?', [saleId])
  // Nothing was paid here, so the booked money can't fall short; once its receivable is deleted,
  // the missing debt alone has to stop the void.
  const { saleId: owed } = sell(house, {
    customerId: house.customerId,
    payments: [],
    allowPartial: true,
  })
  house.db.execute('DELETE FROM receivables')
  // Each of the three lacks something else, and all must end in the same refusal with the sale
  // untouched.
  for (const id of [paidBill, saleId, owed]) {
    await expect(cancel(id)).rejects.toThrow('belum sampai di HP ini')
    expect(saleRow(id).status).toBe('COMPLETED')
  }
})
