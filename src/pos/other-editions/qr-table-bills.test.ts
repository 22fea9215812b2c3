/*
 * Checks the open bill of a table, its service charge and the copy of the bill that a web order
 * keeps. Before each test a new store gets one table order, `meja`, with three dishes at 10,000,
 * 20,000 and 55,000 and a service charge of 10 percent. The tests change rows by SQL, and then
 * price the bill again or sell part of it. In the last test the web order is linked to the dishes
 * before the first sale, because the copy is written as an effect of selling.
 */
import { beforeEach, expect, test } from 'vitest'
import { addRow, addTables } from '../../../test/other-editions'
import { addService, sell } from '../../../test/sales'
import { type TestApp, testStore } from '../../../test/store'
import { readSettingObject, writeSetting } from '../../store/settings'
import { priceSaleLines } from '../checkout/price-sale-lines'
import { fnbBillLines } from './restaurant-bill'
import { ensureServiceChargeVariant, readFnbSettings } from './restaurant-settings'

let app: TestApp & { ownerId: string }
let dishes: string[]

beforeEach(async () => {
  app = await testStore()
  await addTables(
    app.db,
    ...(['modifier_options', 'fnb_orders', 'fnb_order_items'] as const),
    ...(['online_orders', 'online_order_items'] as const),
  )
  dishes = [10_000, 20_000, 55_000].map((price) => addService(app, `Menu ${price}`, price))
  addRow(app.db, 'fnb_orders', { id: 'meja', service_charge_bps: 1000 })
  // The bill sorts its lines by created_at and then id, so these rising values fix the order that
  // the first test expects.
  dishes.forEach((variant_id, index) => {
    addRow(app.db, 'fnb_order_items', {
      id: `item-${index}`,
      order_id: 'meja',
      variant_id,
      created_at: `${index}`,
    })
  })
})

/**
 * Reads the bill anew on each call, so a change made by SQL shows in the next result.
 */
const priced = () => {
  const store = app.app.store()
  return priceSaleLines(store, fnbBillLines(store, 'meja').cart)
}

test('the open bill of a table sells what is unpaid, with its service charge', () => {
  // The charge comes last: 10 percent of 85,000 is 8500.
  expect(priced().lines.map(({ key, total }) => [key, total])).toEqual([
    ['item-0', 10_000],
    ['item-1', 20_000],
    ['item-2', 55_000],
    ['fnb-service-charge', 8500],
  ])
  // Voided dishes also leave the base of the charge: 20,000 + 2000 = 22,000.
  app.db.execute("UPDATE fnb_order_items SET status = 'VOID' WHERE id <> 'item-1'")
  expect(priced().grandTotal).toBe(22_000)
  // An empty bill and an unknown order are both errors, each with its own message.
  app.db.execute("UPDATE fnb_order_items SET sale_id = 'paid'")
  expect(() => priced()).toThrow('Tidak ada item yang belum dibayar pada bill ini')
  expect(() => fnbBillLines(app.app.store(), 'none')).toThrow('Pesanan tidak ditemukan')
})

test('an option costs what it does today, or what it did when it is gone', () => {
  // Without the charge, the totals below hold nothing but dishes and options.
  app.db.execute('UPDATE fnb_orders SET service_charge_bps = 0')
  app.db.execute('UPDATE fnb_order_items SET modifiers_json = ?', [
    JSON.stringify([{ optionId: 'telur', name: 'Telur', priceDelta: 3000 }]),
  ])
  // The option now costs 4000, which wins over the 3000 noted on the lines: 85,000 + 12,000 =
  // 97,000.
  addRow(app.db, 'modifier_options', { id: 'telur', price_delta: 4000 })
  expect(priced().grandTotal).toBe(85_000 + 3 * 4000)
  // A deleted_at that is not null is enough to make the option gone, so the noted price counts
  // again: 85,000 + 9000 = 94,000.
  app.db.execute("UPDATE modifier_options SET deleted_at = 'x'")
  expect(priced().grandTotal).toBe(85_000 + 3 * 3000)
})

test('the service charge has an article of its own, which is made again when it is gone', () => {
  const { db } = app
  // The choice to print tickets starts in the shared setting; saving the article must move it to
  // the setting of the device.
  writeSetting(db, 'fnb', { printTickets: false, serviceChargeBps: 500 })
  const first = ensureServiceChargeVariant(db)
  expect(ensureServiceChargeVariant(db)).toBe(first)
  expect(readSettingObject(db, 'fnb')).toEqual({
    serviceChargeBps: 500,
    serviceChargeVariantId: first,
  })
  expect(readSettingObject(db, 'fnb.device')).toEqual({ printTickets: false })
  // The setting still names the deleted article, so a stored id alone must not be taken as proof
  // that the article exists.
  db.execute('DELETE FROM item_variants WHERE id = ?', [first])
  const second = ensureServiceChargeVariant(db)
  expect(readFnbSettings(db)).toEqual({
    serviceChargeBps: 500,
    printTickets: false,
    serviceChargeVariantId: second,
    kitchenWarnMinutes: 10,
    kitchenLateMinutes: 20,
  })
  // With no article to find, the call has to save a new one, and saving compares the two kitchen
  // limits: a warning at 20 is not below the default of 20 for late.
  db.execute('DELETE FROM item_variants WHERE id = ?', [second])
  writeSetting(db, 'fnb', { kitchenWarnMinutes: 20 })
  expect(() => ensureServiceChargeVariant(db)).toThrow('Batas merah harus lebih lama')
})

test('a guest sees what is paid, what is open, and what was cancelled', async () => {
  const { db } = app
  addRow(db, 'online_orders', { id: 'order', number: 'W-7', fnb_order_id: 'meja' })
  // The third dish has no web line, so it may count in the sale but not in what this guest sees.
  for (const index of [0, 1]) {
    addRow(db, 'online_order_items', {
      id: `web-${index}`,
      order_id: 'order',
      fnb_item_id: `item-${index}`,
    })
  }
  // The cashier split a dish in two: the other half is still the guest's.
  addRow(db, 'fnb_order_items', {
    id: 'twin',
    order_id: 'meja',
    variant_id: dishes[1]!,
    note: 'QR W-7',
    created_at: '9',
  })
  const bill = () => {
    const { bill_json } = db.selectOne<{ bill_json: string }>('SELECT * FROM online_orders')!
    return JSON.parse(bill_json)
  }
  // The dishes get their sale_id only after the sale is posted. While the copy of the bill is
  // written, they still look unpaid in the table.
  const payFor = (...keys: string[]) => {
    const { cart } = fnbBillLines(app.app.store(), 'meja')
    const lines = cart.lines.filter(({ key }) => keys.includes(key))
    const sale = sell(app, { lines, payments: [{ method: 'CASH', amount: 1_000_000 }] })
    db.execute(
      'UPDATE fnb_order_items SET sale_id = ? WHERE id IN (SELECT value FROM json_each(?))',
      [sale.saleId, JSON.stringify(keys)],
    )
    return sale
  }

  sell(app) // Nobody's web order.
  expect(db.selectOne('SELECT bill_json FROM online_orders')).toEqual({ bill_json: null })

  // The guest's receipt holds 10,000 of the 65,000 paid. The twin has no row in online_order_items
  // but still counts towards web-1: 1000 + 1000 = 2000.
  const first = payFor('item-0', 'item-2')
  expect(bill()).toMatchObject({
    paid: false,
    receipts: [
      {
        saleId: first.saleId,
        number: first.number,
        total: 10_000,
        receiptTotal: 65_000,
        lineIds: ['web-0'],
      },
    ],
    // With its share of the service charge.
    open: { subtotal: 40_000, serviceCharge: 4000, total: 44_000 },
    lines: [
      { id: 'web-0', unitPrice: 10_000, qtyMilli: 1000, discount: 0, total: 10_000, paid: true },
      { id: 'web-1', unitPrice: 20_000, qtyMilli: 2000, discount: 0, total: 40_000 },
    ],
  })

  // The 40,000 left carry a charge of 4000, which makes 44,000, and 54,000 with the first receipt.
  const second = payFor('item-1', 'twin', 'fnb-service-charge')
  expect(bill()).toMatchObject({ paid: true, open: null, serviceCharge: 4000, total: 54_000 })

  await app.core.voids.cancelSale({ saleId: second.saleId, reason: 'Salah meja' })
  // toMatchObject compares the length of lists, so this also proves that the second receipt is
  // gone from the paid ones.
  expect(bill()).toMatchObject({
    total: 10_000,
    receipts: [{ saleId: first.saleId }],
    voidedReceipts: [{ saleId: second.saleId, number: second.number, total: 44_000 }],
  })
  const { history_json } = db.selectOne<{ history_json: string }>('SELECT * FROM online_orders')!
  expect(JSON.parse(history_json)).toMatchObject([
    { status: 'ACCEPTED', by: null, note: `Struk ${second.number} dibatalkan kasir` },
  ])
})
