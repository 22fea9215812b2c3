/*
 * Exercises refundSale and refundPreview against a fresh test store, from the splitting of amounts
 * to debt, approval and stock. Sales are rung up through the shared helpers, then bent into the
 * needed state by plain SQL, such as a quantity, a closed shift or a merged customer. Returns go
 * through giveBack, which fills in a valid cash request that each test overrides in part. The
 * outcome is read back from the tables, because a refused or repeated return must leave no rows
 * behind.
 */
import { beforeEach, expect, test } from 'vitest'
import { addShift, sell } from '../../../test/sales'
import {
  activityLog,
  addLocation,
  addStaff,
  ownerPin,
  signInAs,
  type TestApp,
  testStore,
} from '../../../test/store'
import { customerCreditBalance } from '../../backoffice/customers/customer-credit'
import { createCustomer } from '../../backoffice/customers/customers'
import { postStockMovement } from '../../backoffice/stock/stock-movements'
import { newId } from '../../db/ids'
import { insertRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { hashPin } from '../../store/pin'
import { changeSetting } from '../../store/settings'
import { currentOpenShift } from '../cash/open-shifts'
import { shiftSummary } from '../cash/shift-summary'
import type { SaleRequest } from '../checkout/sale-from-lines'
import { type RefundRequestLine, unreturnedLines } from './refund-plan'
import { type RefundRequest, refundPreview, refundSale } from './refund-sale'
import type { SupervisorApproval } from './supervisor-approval'

/**
 * Replaced before each test; the helpers below read it when they are called, so they see the
 * current store.
 */
let app: TestApp & { ownerId: string }

beforeEach(async () => {
  app = await testStore()
})

/**
 * Reads what is left at the moment of the call, so after a partial return it gives only the rest,
 * and after a full one an empty list. Lines ask for restocking unless a test changes that.
 */
const linesOf = (saleId: string) => unreturnedLines(app.db, saleId, { restock: true })

/**
 * Each call gets a new key and so counts as a new return, unless the test passes its own. The
 * spaces around the reason are there to show that it is stored trimmed.
 */
const giveBack = (
  saleId: string,
  request: Partial<RefundRequest & { approval: SupervisorApproval }> = {},
) =>
  refundSale(app.app.store(), {
    saleId,
    lines: linesOf(saleId),
    method: 'CASH',
    reason: ' Salah catat ',
    idempotencyKey: newId(),
    ...request,
  })

const saleRow = (id: string) =>
  app.db.selectOne<Row<'sales'>>('SELECT * FROM sales WHERE id = ?', [id])!

const rows = (table: string) => app.db.select(`SELECT * FROM ${table} ORDER BY 1`)

/** Sells one service in a quantity, at a price that comes to that total. */
function sellQuantity(qtyMilli: number, total: number, request: Partial<SaleRequest> = {}) {
  // The price is the total of the line. Only the quantity is rewritten afterwards, so 3000
  // thousandths at 10,000 stay 10,000 in all.
  const { saleId } = sell(app, { prices: [total], ...request })
  app.db.execute('UPDATE sale_items SET qty_milli = ? WHERE sale_id = ?', [qtyMilli, saleId])
  return saleId
}

// Columns: quantity sold, total paid, quantities returned in turn, amounts expected. A part gets
// its rounded share, and the last one gets whatever is left: 3333 twice leaves 3334. For 4 pieces
// at 2, each share is 0.5 and rounds to 1, so two returns use up the money and the other two give
// 0.
test.each([
  [3000, 10_000, [1000, 1000, 1000], [3333, 3333, 3334]],
  [3000, 10_000, [1500, 1500], [5000, 5000]],
  [8000, 4004, [1000, 7000], [501, 3503]], // halves round up
  [4000, 2, [1000, 1000, 1000, 1000], [1, 1, 0, 0]], // never more than was paid
])('%i thousandths for %i come back as parts of it', async (qty, total, pieces, amounts) => {
  const saleId = sellQuantity(qty, total)
  const given: number[] = []
  for (const qtyMilli of pieces) {
    // Read again in each round, because the line changes with every return.
    const [line] = linesOf(saleId)
    given.push((await giveBack(saleId, { lines: [{ ...line!, qtyMilli }] })).total)
  }
  expect(given).toEqual(amounts)
  // Nothing is left, so linesOf is empty and the request is refused for having no lines.
  await expect(giveBack(saleId)).rejects.toThrow('Pilih barang yang dikembalikan')
})

test('a cash return comes out of the drawer of who gives it, and is told once', async () => {
  const { saleId, number } = sell(app, { prices: [60_000, 40_000] })
  const [first] = linesOf(saleId)
  const request = { lines: [first!], idempotencyKey: 'refund-1' }
  const result = await giveBack(saleId, request)
  expect(result).toMatchObject({ total: 60_000, receivableCredit: 0, payout: 60_000 })

  // A snapshot of the four tables that a cash return writes to; comparing two of them shows that
  // the repeated request added and changed nothing.
  const written = () => ['refunds', 'refund_items', 'account_transactions', 'audit_logs'].map(rows)
  const after = written()
  // Same key and same sale: the stored return is answered with an equal result.
  expect(await giveBack(saleId, request)).toEqual(result)
  expect(written()).toEqual(after)
  // The key belongs to the first sale, so using it for another one is an error and not a repeat.
  const other = sell(app).saleId
  await expect(giveBack(other, request)).rejects.toThrow('Kunci retur sudah dipakai')

  const shift = currentOpenShift(app.app.store())!
  // Two sales of 100,000 went into the drawer and 60,000 came out, which leaves 140,000.
  expect(shiftSummary(app.db, shift)).toMatchObject({ cashRefunds: 60_000, expectedCash: 140_000 })
  expect(saleRow(saleId)).toMatchObject({ status: 'COMPLETED', refunded_total: 60_000 })
  expect(
    app.db.select("SELECT * FROM account_transactions WHERE category = 'REFUND'"),
  ).toMatchObject([
    {
      direction: 'OUT',
      amount: 60_000,
      ref_type: 'refund',
      ref_id: result.refundId,
      note: `${result.number} retur ${number}`,
    },
  ])
  // The owner gave no approval and is recorded as their own approver. The lines asked for
  // restocking, but the log holds what was really done.
  expect(activityLog(app, { action: 'REFUND' })).toMatchObject([
    {
      entity_id: saleId,
      note: 'Salah catat',
      after: {
        ...result,
        method: 'CASH',
        approvedBy: app.ownerId,
        // Services took nothing from stock.
        lines: [{ saleItemId: first!.saleItemId, qtyMilli: 1000, restock: false, amount: 60_000 }],
      },
    },
  ])
})

test('cash is given back as it is taken: in a shift that opens by itself, or by hand', async () => {
  const { saleId } = sell(app, { prices: [50_000, 20_000] })
  // Closes the shift that the sale was made in, so that no drawer is open.
  app.db.execute("UPDATE shifts SET status = 'CLOSED'")
  const [first, second] = linesOf(saleId)
  // With autoCash off no shift opens by itself, so a cash return has to fail.
  changeSetting(app.db, 'kos', { autoCash: false })
  await expect(giveBack(saleId)).rejects.toMatchObject({
    code: 'SHIFT_REQUIRED',
    message: 'Refund tunai memerlukan shift yang terbuka',
  })
  expect(rows('refunds')).toEqual([])
  // A transfer takes nothing from a drawer and goes through with no shift at all.
  await giveBack(saleId, { lines: [first!], method: 'TRANSFER' })

  // Now the cash return opens the shift that it needs, and is recorded under it.
  changeSetting(app.db, 'kos', { autoCash: true })
  await giveBack(saleId, { lines: [second!] })
  const shift = currentOpenShift(app.app.store())!
  expect(app.db.select('SELECT method, shift_id FROM refunds ORDER BY id')).toEqual([
    { method: 'TRANSFER', shift_id: null },
    { method: 'CASH', shift_id: shift.id },
  ])
})

test('what was never paid is taken off the debt before any money goes back', async () => {
  const customerId = createCustomer(app.app.store(), { name: 'Rina', phone: null })
  // Sold for 50,000 with 20,000 paid, so 30,000 is owed. The two returns take 10,000 and then
  // 20,000 off that debt, and only the last 20,000 is paid out, which is exactly what the customer
  // had paid.
  const { saleId } = sell(app, {
    customerId,
    prices: [10_000, 40_000],
    payments: [{ method: 'CASH', amount: 20_000 }],
    allowPartial: true,
  })
  // No shift is open and none can open by itself, which proves that the first return does without
  // one.
  app.db.execute("UPDATE shifts SET status = 'CLOSED'")
  changeSetting(app.db, 'kos', { autoCash: false })
  const [small, large] = linesOf(saleId)
  const debt = () =>
    app.db.selectOne('SELECT amount, status FROM receivables WHERE sale_id = ?', [saleId])

  // Nothing is paid out, so it needs no shift.
  const first = await giveBack(saleId, { lines: [small!] })
  expect(first).toMatchObject({ receivableCredit: 10_000, payout: 0 })
  expect(debt()).toEqual({ amount: 20_000, status: 'OPEN' })
  expect(saleRow(saleId)).toMatchObject({ due_amount: 20_000, payment_status: 'PARTIAL' })
  expect(rows('receivable_notes')).toMatchObject([
    { note: `Dikurangi retur ${first.number} sebesar 10000` },
  ])

  // The second return pays out cash, so from here on a shift is needed.
  addShift(app)
  // The preview must name the same split that the return then makes.
  const preview = refundPreview(app.app.store(), saleId, [large!])
  expect(preview).toEqual({
    amounts: [40_000],
    total: 40_000,
    receivableCredit: 20_000,
    payout: 20_000,
  })
  expect(await giveBack(saleId, { lines: [large!] })).toMatchObject({ payout: 20_000 })
  // A debt brought down to 0 is closed as paid, on the receivable as well as on the sale.
  expect(debt()).toEqual({ amount: 0, status: 'PAID' })
  expect(saleRow(saleId)).toMatchObject({ due_amount: 0, payment_status: 'PAID' })
})

test('credit goes to who the customer is now', async () => {
  const store = app.app.store()
  const [old, current] = ['Rina', 'Rina S.'].map((name) =>
    createCustomer(store, { name, phone: null }),
  )
  const { saleId } = sell(app, { customerId: old! })
  // The sale still names the old customer; only the merge points on to the current one, who must
  // get the credit.
  app.db.execute('UPDATE customers SET merged_into = ? WHERE id = ?', [current!, old!])
  await giveBack(saleId, { method: 'STORE_CREDIT' })
  expect(customerCreditBalance(app.db, current!)).toBe(100_000)
  expect(rows('customer_credits')).toMatchObject([{ customer_id: current, kind: 'REFUND' }])
  // This sale has no customer, so there is no balance that could take the credit.
  await expect(giveBack(sell(app).saleId, { method: 'STORE_CREDIT' })).rejects.toThrow(
    'hanya untuk transaksi yang memiliki pelanggan',
  )
})

test('a cashier needs a supervisor beside them, whose guesses are counted', async () => {
  // One hash for all three, so their PIN is right and a refusal must come from the role or from
  // the inactive account.
  const pin_hash = await hashPin('4321')
  const supervisor = addStaff(app, 'SUPERVISOR', { username: 'budi', pin_hash })
  addStaff(app, 'CASHIER', { username: 'ani', pin_hash })
  addStaff(app, 'SUPERVISOR', { username: 'dedi', pin_hash, active: false })
  const { saleId } = sell(app)
  // A cashier is signed in from here on, who can't approve a return alone.
  signInAs(app, addStaff(app, 'CASHIER'))
  const approvedBy = (username: string, pin = '4321') =>
    giveBack(saleId, { approval: { username, pin } })

  await expect(giveBack(saleId)).rejects.toMatchObject({ code: 'APPROVAL_REQUIRED' })
  // Right PIN, but a cashier can't approve for another cashier, which has its own error code.
  await expect(approvedBy('ani')).rejects.toMatchObject({ code: 'FORBIDDEN' })
  // An unknown name, an inactive supervisor and a wrong PIN get the same answer, so it doesn't
  // tell which of them it was. Where no PIN is listed, the default 4321 is used.
  for (const [username, pin] of [['nobody'], ['dedi'], ['sari', '0000']] as const) {
    await expect(approvedBy(username, pin)).rejects.toMatchObject({
      code: 'APPROVAL_INVALID',
      message: 'Username atau PIN supervisor salah',
    })
  }
  // The name is matched without regard to capitals or surrounding spaces.
  await approvedBy(' Budi ')
  expect(rows('refunds')).toMatchObject([{ approved_by: supervisor }])

  const { saleId: next } = sell(app)
  const guess = (pin: string) => giveBack(next, { approval: { username: 'sari', pin } })
  // Four wrong guesses here and the one for sari above make five, counted across different sales.
  // After them even the right PIN is refused.
  for (let wrong = 1; wrong < 5; wrong++) await expect(guess('0000')).rejects.toThrow('salah')
  await expect(guess(ownerPin)).rejects.toMatchObject({ code: 'LOGIN_LOCKED' })
  expect(rows('refunds')).toHaveLength(1)
})

test('what another phone did meanwhile counts', async () => {
  const saleId = sellQuantity(3000, 30_000)
  const [line] = linesOf(saleId)
  // Takes back 2 of 3, so 1 is left whatever the rows are made to say below.
  await giveBack(saleId, { lines: [{ ...line!, qtyMilli: 2000 }] })
  // The other phone's rows of sale and line knew nothing of this return.
  app.db.execute('UPDATE sale_items SET refunded_qty_milli = 1000')
  // Both rows now claim that only 1 piece for 10,000 came back, as if the other phone's version
  // had overwritten them.
  app.db.execute('UPDATE sales SET refunded_total = 10000')
  // 1500 would fit the 2000 that the row seems to leave. It is refused because the recorded
  // returns leave only 1000.
  await expect(giveBack(saleId, { lines: [{ ...line!, qtyMilli: 1500 }] })).rejects.toThrow(
    'Jumlah retur Layanan 1 melebihi sisa (1)',
  )
  expect(await giveBack(saleId)).toMatchObject({ total: 10_000 })
  // 20,000 from before and 10,000 now. Adding to the stale 10,000 would have given 20,000.
  expect(saleRow(saleId).refunded_total).toBe(30_000)

  const { saleId: voided } = sell(app)
  app.db.execute("UPDATE sales SET status = 'VOIDED' WHERE id = ?", [voided])
  await expect(giveBack(voided)).rejects.toThrow('Transaksi yang di-void tidak bisa diretur')
})

test('a sale of another location stays with its people', async () => {
  const { saleId } = sell(app)
  const own = addLocation(app, { name: 'Cimahi' })
  // The manager's access covers only the new location, not the one where the sale was made.
  signInAs(app, addStaff(app, 'MANAGER', { location_ids_json: JSON.stringify([own]) }))
  await expect(giveBack(saleId)).rejects.toMatchObject({ code: 'OTHER_OUTLET' })
  // The preview is closed to them too, and access is checked before the empty list of lines could
  // matter.
  expect(() => refundPreview(app.app.store(), saleId, [])).toThrow('di luar akses Anda')
})

test('refuses what makes no sense, and writes nothing', async () => {
  const { saleId } = sell(app)
  const [line] = linesOf(saleId)
  // Makes one line for each change, all from the same sold line; two changes therefore list that
  // line twice.
  const withLines = (...changes: Partial<RefundRequestLine>[]) => ({
    lines: changes.map((change) => ({ ...line!, ...change })),
  })
  // Each case spoils one thing in a request that is otherwise valid, and names the message
  // expected. The reason ' ab ' has only two characters once trimmed, one too few.
  const cases: [Partial<RefundRequest>, string][] = [
    [{ reason: ' ab ' }, 'Alasan retur wajib diisi'],
    [{ method: 'QRIS' as 'CASH' }, 'Cara pengembalian uang tidak valid'],
    [{ idempotencyKey: 'short' }, 'Kunci retur tidak valid'],
    [{ saleId: 'none' }, 'Transaksi tidak ditemukan'],
    [withLines({ qtyMilli: 0 }), 'Jumlah retur harus lebih dari 0'],
    [withLines({ qtyMilli: 1 }, { qtyMilli: 1 }), 'Barang retur tercantum lebih dari sekali'],
    [withLines({ saleItemId: 'other' }), 'Barang transaksi tidak ditemukan'],
  ]
  for (const [request, message] of cases) {
    await expect(giveBack(saleId, request)).rejects.toThrow(message)
  }
  expect(rows('refunds')).toEqual([])
})

test('goods go back to stock when the sale took them from there', async () => {
  const store = app.app.store()
  const saleId = sellQuantity(3000, 30_000)
  const { location_id } = saleRow(saleId)
  // Each whole piece sold used 333 thousandths of this part, so all three pieces used 999, and the
  // returns together must bring back 999.
  const components = [{ variantId: 'sabun', qtyMilli: 333, unitCost: 2000 }]
  // Has no condition, so it must run before the second line is inserted, or that one would become
  // composite too.
  app.db.execute("UPDATE sale_items SET item_type = 'COMPOSITE', components_json = ?", [
    JSON.stringify(components),
  ])
  insertRow(app.db, 'sale_items', {
    id: newId(),
    sale_id: saleId,
    variant_id: 'galon',
    item_type: 'STOCKED_GOOD',
    name_snapshot: 'Galon',
    qty_milli: 2000,
    cost_snapshot: 5000,
  })
  // Recorded as a movement of the sale itself. Without one the sale counts as having taken nothing
  // from stock, and its returns restock nothing.
  const sold = { locationId: location_id!, type: 'SALE', refType: 'sale', refId: saleId } as const
  postStockMovement(app.db, { ...sold, variantId: 'galon', qtyMilli: -2000 })
  const [parts, bottle] = linesOf(saleId)
  // Half of the composite line now and the other half in the next return, to show how the rounding
  // carries over from one to the other.
  await giveBack(saleId, { lines: [{ ...parts!, qtyMilli: 1500 }] })
  await giveBack(saleId, {
    lines: [
      { ...parts!, qtyMilli: 1500 },
      { ...bottle!, qtyMilli: 1000 },
    ],
  })
  // The second bottle is returned but kept out of stock, so it has no movement among those
  // expected below.
  await giveBack(saleId, { lines: [{ ...bottle!, qtyMilli: 1000, restock: false }] })
  expect(
    app.db.select(
      `SELECT variant_id, qty_milli, unit_cost, user_id FROM stock_movements
       WHERE type = 'REFUND' ORDER BY id`,
    ),
  ).toEqual(
    [
      ['sabun', 500, 2000], // half a thousandth more than its share, which the next return makes up
      ['sabun', 499, 2000],
      ['galon', 1000, 5000],
    ].map(([variant_id, qty_milli, unit_cost]) => ({
      variant_id,
      qty_milli,
      unit_cost,
      user_id: store.session.userId,
    })),
  )
})
