/*
 * Checks sales from the outside: the tests sell through a helper or call saleFromLines, then read
 * the tables back. A fresh store with an open shift is made before each test. Where a sale must be
 * refused, repeated or undone, a snapshot of the affected tables is taken before and compared
 * after. The array of effect handlers is shared by the whole module, so handlers pushed by a test
 * are cut off again when it ends.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { addShift, sell } from '../../../test/sales'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import {
  customerCreditBalance,
  postCustomerCredit,
} from '../../backoffice/customers/customer-credit'
import { newRow } from '../../db/ids'
import { LocalDb } from '../../db/local-db'
import { insertRow } from '../../db/rows'
import type { NewRow, Row } from '../../db/schema/tables'
import { writeSetting } from '../../store/settings'
import { AppError } from '../../values/app-error'
import { type SaleEffectHandler, saleEffectHandlers } from '../effects/sale-effects'
import { type SaleRequest, saleFromLines } from './sale-from-lines'
import { ensureServiceVariantBySku } from './service-variants'

let app: TestApp

beforeEach(async () => {
  app = await testStore()
  // newSale asks for an open shift, so without this the sales below would be refused.
  addShift(app)
})

/**
 * This is the very array that the sale code loops over, not a copy; the cast lets tests push into
 * it.
 */
const handlers = saleEffectHandlers as SaleEffectHandler[]
/**
 * Taken at load, before any test pushes, so splicing from here removes just what tests added.
 */
const own = handlers.length
afterEach(() => void handlers.splice(own))

/**
 * Fields passed in win over the defaults; merged_into and deleted_at are set this way.
 */
function addCustomer(customer: Partial<NewRow<'customers'>> = {}) {
  const row = newRow()
  insertRow(app.db, 'customers', { ...row, name: 'Sari', ...customer })
  return row.id
}

const addCredit = (customerId: string, amount: number) =>
  postCustomerCredit(app.app.store(), { customerId, amount, kind: 'TOPUP', note: null })

/**
 * Has neither lines nor payments, so it shows how far a request gets: a known key returns its
 * sale, an unknown one stops at the shift.
 */
const emptySale = { customerId: null, idempotencyKey: 'empty', lines: [], note: null, payments: [] }

/**
 * For tests that make a single sale; the query has nothing to tell two apart.
 */
const onlySale = () => app.db.selectOne<Row<'sales'>>('SELECT * FROM sales')!

/** Every row that a sale could leave behind, its numbers included. */
const everything = () =>
  [
    ...['sales', 'sale_items', 'payments', 'account_transactions', 'customer_credits'],
    ...['receivables', 'audit_logs', 'counters', 'items', 'item_variants', 'cash_accounts'],
  ].map((table) => app.db.select(`SELECT * FROM ${table}`))

test('a sale holds its lines, its payment and who took it', () => {
  // No payments are passed, yet the sale ends as PAID: the helper covers the total, here 75_000 +
  // 1_250_300 = 1_325_300.
  const { saleId, number } = sell(app, { prices: [75_000, 1_250_300], note: 'Paket' })
  const { userId } = app.app.store().session
  expect(onlySale()).toMatchObject({
    id: saleId,
    number,
    user_id: userId,
    payment_status: 'PAID',
    subtotal: 1_325_300,
    grand_total: 1_325_300,
    cost_total: 0,
    note: 'Paket',
  })
  // Sorting by id is part of the check: receipts rely on ids that rise in the order of the lines.
  expect(app.db.select('SELECT * FROM sale_items ORDER BY id')).toMatchObject([
    { sale_id: saleId, name_snapshot: 'Layanan 1', sku: 'TEST-0', unit_price: 75_000 },
    { sale_id: saleId, name_snapshot: 'Layanan 2', sku: 'TEST-1', total: 1_250_300 },
  ])
  expect(activityLog(app, { entity: 'sales' })).toMatchObject([
    { action: 'CREATE', entity_id: saleId, after: { number, grandTotal: 1_325_300, due: 0 } },
  ])
})

const cash = (amount: number) => ({ method: 'CASH', amount })
const transfer = (amount: number) => ({ method: 'TRANSFER', amount })

// booked holds the account movements in the order of their ids. In the second case 110_000 is
// given for 80_000, so 30_000 goes back and the first cash payment of 50_000 books only 20_000. A
// payment with nothing left after the change, or of 0, makes no movement.
test.each([
  { total: 75_000, payments: [cash(100_000)], change: 25_000, booked: [75_000] },
  // The change comes off the first cash payment.
  {
    total: 80_000,
    payments: [cash(50_000), cash(40_000), transfer(20_000)],
    change: 30_000,
    booked: [20_000, 40_000, 20_000],
  },
  {
    total: 30_000,
    payments: [cash(30_000), cash(20_000)],
    change: 20_000,
    booked: [10_000, 20_000],
  },
  { total: 10_000, payments: [cash(0), transfer(10_000)], change: 0, booked: [10_000] },
  { total: 0, payments: [], change: 0, booked: [] },
  { total: 0, payments: [cash(5_000)], change: 5_000, booked: [] },
])('$total paid with $payments', ({ total, payments, change, booked }) => {
  // A total of 0 means a sale without any line.
  sell(app, { prices: total ? [total] : [], payments })
  expect(onlySale()).toMatchObject({
    payment_status: 'PAID',
    paid_total: total,
    change_amount: change,
    due_amount: 0,
  })
  const movements = app.db.select<Row<'account_transactions'>>(
    'SELECT * FROM account_transactions ORDER BY id',
  )
  expect(movements.map(({ amount }) => amount)).toEqual(booked)
  // Change is no movement OUT; it only makes the amount that comes in smaller.
  expect(
    movements.every(({ direction, ref_id }) => direction === 'IN' && ref_id === onlySale().id),
  ).toBe(true)
})

test('money that is no cash waits for a check unless the cashier sees it arrive', () => {
  const states = () =>
    app.db.select('SELECT method, verification_status, verified_by FROM payments ORDER BY id')
  sell(app, { prices: [30_000], payments: [cash(10_000), transfer(20_000)] })
  // Switched between the two sales, while the states are read after both: the first transfer
  // staying PENDING shows that the setting does not reach back to payments already taken.
  writeSetting(app.db, 'payments', { requireVerification: false })
  sell(app, { prices: [20_000], payments: [transfer(20_000)] })
  expect(states()).toEqual([
    { method: 'CASH', verification_status: null, verified_by: null },
    { method: 'TRANSFER', verification_status: 'PENDING', verified_by: null },
    {
      method: 'TRANSFER',
      verification_status: 'VERIFIED',
      verified_by: app.app.store().session.userId,
    },
  ])
})

test('a key makes one sale, whatever is asked with it and also after the shift was closed', () => {
  const first = sell(app, { idempotencyKey: 'kos-cod|1' })
  // With the shift closed a new sale would throw, so getting an answer below proves that the key
  // is looked up before the shift.
  app.db.execute("UPDATE shifts SET status = 'CLOSED'")
  const before = everything()
  // The request differs from the first one in lines and payments; only the key is compared.
  const again = saleFromLines(app.app.store(), { ...emptySale, idempotencyKey: 'kos-cod|1' })
  expect(again).toEqual({ ...first, replayed: true })
  expect(everything()).toEqual(before)
  // The counterpart: a key without a sale goes on to the shift check and fails there.
  expect(() => saleFromLines(app.app.store(), emptySale)).toThrow('Buka shift terlebih dahulu')
})

test('credit pays over all records of a merged customer, and no further', () => {
  const survivor = addCustomer()
  const merged = addCustomer({ merged_into: survivor })
  addCredit(survivor, 30_000)
  // Moves the first 30_000 to the merged record, so that the credit is spread over two records
  // before 20_000 more is posted for the survivor.
  app.db.execute('UPDATE customer_credits SET customer_id = ?', [merged])
  addCredit(survivor, 20_000)
  const credit = (amount: number) => ({ method: 'STORE_CREDIT', amount })
  const pay = (customerId: string, amount: number) =>
    sell(app, { customerId, prices: [amount], payments: [credit(amount)] })
  // One more than the 50_000 that both records hold together.
  expect(() => pay(merged, 50_001)).toThrow('Saldo pelanggan tidak cukup (sisa Rp 50.000)')
  // Paid under the merged record and read through the survivor: 50_000 - 45_000 leaves 5_000.
  pay(merged, 45_000)
  expect(customerCreditBalance(app.db, survivor)).toBe(5_000)
  // Paying with store credit moves no money in any account.
  expect(app.db.select('SELECT id FROM account_transactions')).toEqual([])
  // Two payments count together.
  const twice = { customerId: survivor, prices: [6_000], payments: [credit(3_000), credit(3_000)] }
  // Each 3_000 would fit into the 5_000 left and only the sum of 6_000 does not, so a check of
  // each payment by itself would let this pass.
  expect(() => sell(app, twice)).toThrow('sisa Rp 5.000')
})

test.each([
  { paid: 0, status: 'UNPAID' },
  { paid: 60_000, status: 'PARTIAL' },
])('of 100000 with $paid paid the rest stays owed by who the customer is now', (expected) => {
  const survivor = addCustomer()
  const customerId = addCustomer({ merged_into: survivor })
  // No prices are given, so the helper's own total of 100_000 applies; with 60_000 paid, 40_000
  // stays owed.
  const { saleId, number } = sell(app, {
    customerId,
    payments: [cash(expected.paid)],
    allowPartial: true,
    dueDate: '2027-01-31',
  })
  const due = 100_000 - expected.paid
  // The sale keeps the customer it was asked for, while the receivable below goes to the survivor.
  expect(onlySale()).toMatchObject({
    customer_id: customerId,
    payment_status: expected.status,
    paid_total: expected.paid,
    due_amount: due,
  })
  expect(app.db.select('SELECT * FROM receivables')).toMatchObject([
    {
      customer_id: survivor,
      sale_id: saleId,
      number: expect.stringMatching(/^AR-/),
      amount: due,
      paid_amount: 0,
      status: 'OPEN',
      due_date: '2027-01-31',
      note: `Penjualan ${number}`,
    },
  ])
})

/**
 * The variant does not exist, yet the cases with a bad quantity, price or key fail with their own
 * message, because lines are checked before goods are looked up.
 */
const line = { key: 'cod', variantId: 'unknown', qtyMilli: 1000, unitPriceOverride: 1000 }

// Requests are functions because the table is built before any store exists, and some cases write
// to the store first. Two cases are easy to misread: cash of -100_000 leaves 100.000 missing, not
// 200.000, and 99_999.5 with 0.5 is refused although the sum is whole.
test.each<[string, string, () => Partial<SaleRequest>]>([
  [
    'INVALID',
    'Pembayaran non-tunai tidak boleh melebihi',
    () => ({ payments: [transfer(100_001)] }),
  ],
  ['PAYMENT_INSUFFICIENT', 'Pembayaran kurang 99.999', () => ({ payments: [cash(1)] })],
  ['PAYMENT_INSUFFICIENT', 'Pembayaran kurang 100.000', () => ({ payments: [cash(-100_000)] })],
  ['INVALID', 'Nominal pembayaran', () => ({ payments: [cash(99_999.5), cash(0.5)] })],
  ['INVALID', 'Nominal pembayaran', () => ({ payments: [cash(Number.NaN)] })],
  ['INVALID', 'Pilih pelanggan untuk transaksi', () => ({ payments: [], allowPartial: true })],
  [
    'INVALID',
    'Pilih pelanggan untuk membayar',
    () => ({ payments: [{ method: 'STORE_CREDIT', amount: 1 }] }),
  ],
  ['INVALID', 'Modul keuangan', withModuleOff],
  [
    'NOT_FOUND',
    'Pelanggan tidak ditemukan',
    () => ({ customerId: addCustomer({ deleted_at: '2026-01-01' }) }),
  ],
  ['INVALID', 'Produk tidak ditemukan', () => ({ lines: [line] })],
  ['INVALID', 'lebih dari 0', () => ({ lines: [{ ...line, qtyMilli: 0 }] })],
  ['INVALID', 'Jumlah barang tidak valid', () => ({ lines: [{ ...line, qtyMilli: 1.5 }] })],
  ['INVALID', 'Harga barang', () => ({ lines: [{ ...line, unitPriceOverride: 10.5 }] })],
  ['INVALID', 'Harga barang', () => ({ lines: [{ ...line, unitPriceOverride: -10 }] })],
  ['INVALID', 'dua kali', () => ({ lines: [line, line] })],
  ['INVALID', 'Kunci', () => ({ idempotencyKey: '' })],
  ['SETUP_REQUIRED', 'Akun kas untuk metode TRANSFER', withoutBank],
])('refuses with %s "%s" and leaves nothing behind', (code, text, request) => {
  // An earlier sale fills the tables and counters, so a refused sale that changed them would show.
  sell(app)
  // Must run before the snapshot, since it may itself add a customer or switch off a module or
  // account.
  const refused = request()
  const before = everything()
  let error: unknown
  // The error is kept so that its class, code and text can all be checked; if nothing is thrown it
  // stays undefined and the test fails.
  try {
    sell(app, refused)
  } catch (thrown) {
    error = thrown
  }
  expect(error).toBeInstanceOf(AppError)
  expect(error).toMatchObject({ code, message: expect.stringContaining(text) })
  expect(everything()).toEqual(before)
})

/** It is missed only after most of the sale is written. */
function withoutBank(): Partial<SaleRequest> {
  // By then rows have been inserted, so an unchanged snapshot proves that the transaction rolls
  // back, not merely that a check came early.
  app.db.execute("UPDATE cash_accounts SET active = 0 WHERE type = 'BANK'")
  return { payments: [transfer(100_000)] }
}

function withModuleOff(): Partial<SaleRequest> {
  const { updated_at } = newRow()
  insertRow(app.db, 'module_flags', { key: 'kos', enabled: false, updated_at })
  // Customer and allowPartial are given so that the first two debt checks pass and the module is
  // what refuses.
  return { customerId: addCustomer(), payments: [], allowPartial: true, module: 'kos' }
}

test('a service is made on first use, in no list of goods and free of tax', () => {
  const store = app.app.store()
  const id = ensureServiceVariantBySku(store, 'BILL-KOS-COD', 'Talangan COD')
  // Found by its SKU, so the other name changes nothing, as the row read below confirms.
  expect(ensureServiceVariantBySku(store, 'BILL-KOS-COD', 'Lain')).toBe(id)
  const find = 'SELECT i.* FROM items i JOIN item_variants v ON v.item_id = i.id WHERE v.id = ?'
  expect(app.db.selectOne(find, [id])).toMatchObject({
    name: 'Talangan COD',
    item_type: 'SERVICE',
    archived: 1,
    taxable: 0,
  })
  // A deleted variant is not taken up again; the same SKU then gets a new one.
  app.db.execute('UPDATE item_variants SET deleted_at = created_at WHERE id = ?', [id])
  expect(ensureServiceVariantBySku(store, 'BILL-KOS-COD', 'Lain')).not.toBe(id)
})

test('only who may sell can sell', () => {
  signInAs(app, addStaff(app, 'GUDANG'))
  expect(() => sell(app)).toThrow('tidak memiliki akses')
})

test('effect handlers act in order, and one that fails undoes the sale but not its caller', () => {
  const steps: string[] = []
  // Writes each call into steps, so the list shows both the phases and the order of handlers
  // within a phase.
  const handler = (name: string): SaleEffectHandler => ({
    beforeSale: (_store, _cart, { grandTotal }) => void steps.push(`${name} before ${grandTotal}`),
    saleLine: (_store, _sale, { key }) => void steps.push(`${name} ${key}`),
    afterSale: (_store, { number }) => void steps.push(`${name} after ${number.slice(-4)}`),
  })
  handlers.push(handler('a'), handler('b'))
  sell(app, { prices: [1_000] })
  expect(steps).toEqual([
    'a before 1000',
    'b before 1000',
    'a line-0',
    'b line-0',
    'a after 0001',
    'b after 0001',
  ])

  // Fails in the last phase, when the sale and its rows are already written.
  handlers.push({
    afterSale: () => {
      throw new Error('stopped')
    },
  })
  // The customers table is not in this snapshot, so the customer added below does not disturb the
  // comparison.
  const before = everything()
  // The sale runs inside a transaction of its caller. Its error is caught within, so the sale is
  // undone while the customer is kept.
  const customerId = app.db.transaction(() => {
    const id = addCustomer()
    expect(() => sell(app, { idempotencyKey: 'again', prices: [1_000] })).toThrow('stopped')
    return id
  })
  expect(everything()).toEqual(before)
  expect(app.db.select('SELECT id FROM customers WHERE id = ?', [customerId])).toHaveLength(1)

  handlers.pop()
  // The undone sale left neither its key nor its number behind: the same key makes a new sale, and
  // that one gets 0002.
  expect(sell(app, { idempotencyKey: 'again' })).toMatchObject({
    replayed: false,
    number: expect.stringMatching(/0002$/),
  })
})

test('a sale reads what grows with the years by index', () => {
  const { db } = app
  const customerId = addCustomer()
  addCredit(customerId, 1_000)
  const read = new Map<string, number>()
  // Calls the method on the prototype, as calling db.select here would enter the mock again
  // without end.
  const select = vi.spyOn(db, 'select').mockImplementation((sql, values = []) => {
    read.set(sql, values.length)
    return LocalDb.prototype.select.call(db, sql, values)
  })
  // Three methods and an unpaid rest, so that one sale runs the queries for cash, transfer, credit
  // and debt.
  const payments = [cash(1_000), transfer(1_000), { method: 'STORE_CREDIT', amount: 1_000 }]
  sell(app, { customerId, payments, allowPartial: true })
  select.mockRestore()
  // The statements are only explained, not run, so nulls will do as long as their number fits the
  // placeholders.
  const plans = [...read].flatMap(([sql, count]) =>
    db
      .select<{ detail: string }>(`EXPLAIN QUERY PLAN ${sql}`, Array(count).fill(null))
      .map(({ detail }) => detail),
  )
  // SQLite writes SCAN where it walks through a whole table and SEARCH where it looks rows up by a
  // key or index.
  const scanned = plans.flatMap((detail) => /^SCAN (\w+)/.exec(detail)?.[1] ?? [])
  // Guards against an empty result: without any recorded query the check below would pass as well.
  expect(plans.some((detail) => detail.startsWith('SEARCH sales'))).toBe(true)
  // Of these a store has a handful.
  const small = ['business_profile', 'locations', 'cash_accounts', 'json_each']
  expect(scanned.filter((table) => !small.includes(table))).toEqual([])
})
