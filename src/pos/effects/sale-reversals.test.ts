import { beforeEach, expect, test } from 'vitest'
import { addRow, addTables } from '../../../test/other-editions'
import { sell } from '../../../test/sales'
import { activityLog, type TestApp, testStore } from '../../../test/store'
import { insertAccountTransaction } from '../../backoffice/accounts/account-transactions'
import { postStockMovement } from '../../backoffice/stock/stock-movements'
import { newId } from '../../db/ids'
import { currentOpenShift } from '../cash/open-shifts'
import { shiftSummary } from '../cash/shift-summary'
import { unreturnedLines } from '../returns/refund-plan'
import { parseModifierChoices } from './modifier-choices'
import { saleEffectHandlers, saleEffectsOf } from './sale-effects'

let app: TestApp & { ownerId: string }

beforeEach(async () => {
  app = await testStore()
})

const cancel = (saleId: string) => app.core.voids.cancelSale({ saleId, reason: 'Salah input' })

const giveBack = (saleId: string, qtyMilli: number, restock = true) =>
  app.core.returns.refund({
    saleId,
    method: 'CASH',
    reason: 'Salah catat',
    idempotencyKey: newId(),
    lines: [{ ...unreturnedLines(app.db, saleId, { restock })[0]!, qtyMilli }],
  })

const rows = (query: string) => app.db.select(query)

/** A sale of some units of one article, which took it from stock. */
function sellGoods(qtyMilli: number) {
  const { saleId, number } = sell(app)
  const item = app.db.selectOne<{ id: string }>('SELECT id FROM sale_items WHERE sale_id = ?', [
    saleId,
  ])!
  app.db.execute('UPDATE sale_items SET qty_milli = ? WHERE id = ?', [qtyMilli, item.id])
  const { id: locationId } = app.db.selectOne<{ id: string }>('SELECT id FROM locations')!
  const stock = { locationId, type: 'SALE', refType: 'sale', refId: saleId } as const
  postStockMovement(app.db, { ...stock, variantId: 'nasi', qtyMilli: -qtyMilli })
  return { saleId, number, itemId: item.id, locationId }
}

test('a boarding house loads nothing of other businesses', () => {
  expect(saleEffectsOf(app.db)).toEqual(saleEffectHandlers)
})

test('what was chosen beside the goods goes back to stock with them', async () => {
  const choices = [
    { optionId: 'telur', name: 'Telur', componentVariantId: 'telur', componentQtyMilli: 250 },
    { optionId: 'pedas', name: 'Pedas' },
  ]
  const sold = [sellGoods(3000), sellGoods(3000), sellGoods(1000)]
  app.db.execute('UPDATE sale_items SET modifiers_json = ?', [JSON.stringify(choices)])
  await giveBack(sold[0]!.saleId, 2000)
  await giveBack(sold[0]!.saleId, 1000, false)
  await cancel(sold[1]!.saleId)
  app.db.execute("DELETE FROM stock_movements WHERE type = 'SALE'")
  await cancel(sold[2]!.saleId)
  expect(
    rows(`SELECT type, qty_milli, reason FROM stock_movements WHERE variant_id = 'telur'
      ORDER BY id`),
  ).toEqual([
    { type: 'REFUND', qty_milli: 500, reason: 'Modifier: Telur' },
    { type: 'VOID', qty_milli: 750, reason: 'Modifier: Telur' },
  ])
})

test.each([null, '', '{', '{"optionId":"a"}', '[{"name":"Telur"}]', '[{"optionId":"a"},3]'])(
  'choices that read %s are none',
  (json) => expect(parseModifierChoices(json)).toEqual([]),
)

test('lots get back what was taken from them, the first one first', async () => {
  await addTables(app.db, 'stock_lots', 'sale_item_lots')
  const { saleId, itemId } = sellGoods(5000)
  for (const [id, qty_milli] of [
    ['a', 2000],
    ['b', 3000],
  ] as const) {
    addRow(app.db, 'stock_lots', { id, qty_milli: 0 })
    addRow(app.db, 'sale_item_lots', {
      id,
      sale_item_id: itemId,
      lot_id: id,
      qty_milli,
      created_at: id,
    })
  }
  const lots = () => rows('SELECT id, qty_milli, version FROM stock_lots ORDER BY id')
  await giveBack(saleId, 4000)
  expect(lots()).toEqual([
    { id: 'a', qty_milli: 2000, version: 2 },
    { id: 'b', qty_milli: 2000, version: 2 },
  ])
  await giveBack(saleId, 1000)
  expect(lots()).toMatchObject([{ qty_milli: 2000 }, { qty_milli: 3000 }])
})

test('a visit that was paid is in service again, without its tip and materials', async () => {
  await addTables(app.db, 'appointments', 'sale_tips')
  const { saleId, number, itemId, locationId } = sellGoods(1000)
  addRow(app.db, 'appointments', { id: 'visit', status: 'DONE', sale_id: saleId, done_at: 'x' })
  addRow(app.db, 'sale_tips', { id: 'tip', sale_id: saleId, amount: 5000, method: 'CASH' })
  const account = app.db.selectOne<{ id: string }>('SELECT id FROM cash_accounts')!
  const tip = { category: 'OTHER_IN', note: null, refType: 'sale_tip', refId: 'tip', userId: null }
  insertAccountTransaction(app.db, {
    ...tip,
    accountId: account.id,
    amount: 5000,
    at: '2026-01-01',
    direction: 'IN',
  })
  const usage = { type: 'USAGE', refType: 'sale_usage', refId: itemId, locationId } as const
  postStockMovement(app.db, { ...usage, variantId: 'sampo', qtyMilli: -20, unitCost: 90 })

  await cancel(saleId)
  expect(rows('SELECT status, sale_id, done_at FROM appointments')).toEqual([
    { status: 'IN_SERVICE', sale_id: null, done_at: null },
  ])
  expect(activityLog(app, { entity: 'appointments' })).toMatchObject([
    { before: { status: 'DONE', saleId }, after: { status: 'IN_SERVICE', saleId: null } },
  ])
  expect(shiftSummary(app.db, currentOpenShift(app.app.store())!).cashOut).toBe(5000)
  expect(
    rows(
      "SELECT direction, amount, note FROM account_transactions WHERE ref_type = 'sale_tip_void'",
    ),
  ).toEqual([{ direction: 'OUT', amount: 5000, note: `Void tip · ${number}` }])
  expect(
    rows("SELECT qty_milli, unit_cost FROM stock_movements WHERE ref_type = 'sale_usage_void'"),
  ).toEqual([{ qty_milli: 20, unit_cost: 90 }])
})

test('an order paid in advance waits for the sale with which it was picked up', async () => {
  await addTables(app.db, 'service_orders', 'service_order_events', 'laundry_quota_txns')
  const [prepaid, pickup] = [sell(app), sell(app)]
  addRow(app.db, 'service_orders', {
    id: 'order',
    number: 'L-1',
    status: 'PICKED_UP',
    picked_up_at: 'x',
    paid_full_at: 'x',
    sale_id: pickup.saleId,
    prepaid_sale_id: prepaid.saleId,
  })
  await expect(cancel(prepaid.saleId)).rejects.toThrow(
    `Batalkan (void) dulu transaksi pengambilan ${pickup.number} order L-1`,
  )
  expect(rows("SELECT id FROM sales WHERE status = 'VOIDED'")).toEqual([])
  await cancel(pickup.saleId)
  await cancel(prepaid.saleId)
  expect(rows('SELECT * FROM service_orders')).toMatchObject([
    ...[{ status: 'READY', sale_id: null, picked_up_at: null, prepaid_sale_id: null }],
  ])
  expect(rows('SELECT status, note FROM service_order_events ORDER BY id')).toEqual([
    { status: 'READY', note: 'Penjualan di-void — order kembali ke Siap Diambil' },
    { status: null, note: 'Pembayaran lunas di-void — order belum dibayar' },
  ])
})

test('a package loses what was not used of it, and gets back what was', async () => {
  await addTables(app.db, 'laundry_quota_txns')
  const [granting, using] = [sell(app).saleId, sell(app).saleId]
  const txn = { customer_id: 'rina', package_id: 'cuci', ref_type: 'sale' }
  addRow(app.db, 'laundry_quota_txns', {
    ...txn,
    id: 'grant',
    kind: 'GRANT',
    qty_milli: 10_000,
    ref_id: granting,
  })
  addRow(app.db, 'laundry_quota_txns', {
    ...txn,
    id: 'use',
    kind: 'USE',
    qty_milli: -3000,
    ref_id: using,
    grant_id: 'grant',
  })
  await cancel(granting)
  await cancel(using)
  expect(
    rows(`SELECT qty_milli, grant_id, ref_type, note FROM laundry_quota_txns
      WHERE kind = 'REVERSAL' ORDER BY id`),
  ).toEqual([
    { qty_milli: -7000, grant_id: 'grant', ref_type: 'sale_void', note: 'Void penjualan paket' },
    { qty_milli: 3000, grant_id: 'grant', ref_type: 'sale_void', note: 'Void pengambilan' },
  ])
})
