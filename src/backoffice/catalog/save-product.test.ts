/*
 * Tests saving products and creating units and categories against a test store that is set up anew
 * for each test. A valid product serves as the base, and each case changes only the fields it is
 * about. Checked are the refusals, the rules once stock has moved, the uniqueness of codes and the
 * permission.
 */
import { beforeEach, expect, test } from 'vitest'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { newRow } from '../../db/ids'
import { insertRow, updateRow } from '../../db/rows'
import { type ProductInput, saveProduct } from './save-product'
import { createCategory, createUnit } from './units-and-categories'

let app: TestApp
beforeEach(async () => {
  app = await testStore()
})

/**
 * The spaces are deliberate: saving has to trim the name and the SKU, and a barcode of only spaces
 * has to become null.
 */
const tea: ProductInput = {
  itemId: null,
  name: ' Teh ',
  itemType: 'STOCKED_GOOD',
  categoryId: null,
  unitId: null,
  sku: ' A1 ',
  barcode: ' ',
  sellPrice: 5000,
  costPrice: 3500,
  minStockMilli: 0,
  initialStockMilli: 0,
  taxable: true,
  favorite: false,
}
/**
 * Reads app on each call, so it uses the store of the running test.
 */
const save = (changes: Partial<ProductInput> = {}) =>
  saveProduct(app.app.store(), { ...tea, ...changes })

const variantOf = (itemId: string) =>
  app.db.selectOne('SELECT * FROM item_variants WHERE item_id = ?', [itemId])!

// Without a unit, quantities have to be whole, so 1500 thousandths (1.5) is refused. With both
// prices negative, the selling price is reported, as it is checked first.
test.each<[Partial<ProductInput>, string]>([
  [{ name: '  ' }, 'Nama produk wajib diisi'],
  [{ name: 'x'.repeat(121) }, 'Nama produk terlalu panjang'],
  [{ sellPrice: -1, costPrice: -1 }, 'Harga jual tidak boleh negatif'],
  [{ initialStockMilli: -1 }, 'Jumlah stok tidak boleh negatif'],
  [{ sku: 'x'.repeat(41) }, 'SKU / barcode maksimal 40 karakter'],
  [{ unitId: 'x' }, 'Satuan tidak ditemukan'],
  [{ categoryId: 'x' }, 'Kategori tidak ditemukan'],
  [{ minStockMilli: 1500 }, 'Stok minimum harus bilangan bulat untuk satuan ini'],
  [{ initialStockMilli: 1500 }, 'Stok awal harus bilangan bulat untuk satuan ini'],
  [{ itemId: 'x' }, 'Produk tidak ditemukan'],
])('a product with %j is refused', (changes, message) => {
  expect(() => save(changes)).toThrow(message)
  // Looks only at stocked goods, so items of other types in the store don't matter.
  expect(app.db.select("SELECT id FROM items WHERE item_type = 'STOCKED_GOOD'")).toEqual([])
})

test('stock that has moved decides what a product costs', () => {
  const unitId = createUnit(app.app.store(), { code: ' ONS ', name: 'Ons', fractional: true })
  // The unit is fractional, so 2.5 as opening stock and 1.5 as minimum both pass.
  const itemId = save({ unitId, initialStockMilli: 2500, minStockMilli: 1500 })
  expect(variantOf(itemId)).toMatchObject({ sku: 'A1', barcode: null, cost_price: 3500 })
  expect(app.db.select('SELECT type, qty_milli, unit_cost, reason FROM stock_movements')).toEqual([
    { type: 'INITIAL', qty_milli: 2500, unit_cost: 3500, reason: 'Stok awal' },
  ])
  // The cost stays at 3500, so the edit is accepted despite the stock history; only the selling
  // price goes from 5000 to 6000, which logs one price change.
  save({ itemId, unitId, sellPrice: 6000 })
  expect(activityLog(app, { action: 'PRICE_CHANGE' })).toHaveLength(1)
  expect(() => save({ itemId, costPrice: 1 })).toThrow('Harga modal "Teh" mengikuti rata-rata stok')
  // 1000 is one whole unit, so the quantity check lets it through and the refusal comes from the
  // stock history.
  expect(() => save({ itemId, initialStockMilli: 1000 })).toThrow('Stok awal hanya bisa diisi')
})

test('a code leads to one product', () => {
  const first = save({ barcode: '899' })
  // A product may keep its own barcode when it is saved again.
  save({ itemId: first, barcode: '899' })
  // An archived variant still holds its codes; only a deleted one gives them up, as the end of
  // this test shows.
  updateRow(app.db, 'item_variants', { archived: 1 }, 'item_id = ?', [first])
  expect(() => save()).toThrow('SKU "A1" sudah dipakai oleh produk "Teh"')
  const unitId = createUnit(app.app.store(), { code: 'dus', name: 'Dus', fractional: false })
  const box = { variant_id: variantOf(first).id as string, unit_id: unitId, factor_milli: 12_000 }
  insertRow(app.db, 'variant_units', { id: newRow().id, ...box, barcode: '111' })
  expect(() => save({ sku: null, barcode: '111' })).toThrow(
    'Barcode "111" sudah dipakai satuan dus produk "Teh"',
  )
  // The barcode 111 belongs to a unit of this same product, so the product itself may use it.
  save({ itemId: first, barcode: '111' })
  updateRow(app.db, 'item_variants', { deleted_at: '2026-01-01' }, '1', [])
  save()
})

test('units and categories are there once, and only for who keeps the catalogue', () => {
  const store = app.app.store()
  createUnit(store, { code: 'Ons', name: 'Ons', fractional: true })
  expect(() => createUnit(store, { code: ' ONS', name: 'Ons', fractional: true })).toThrow(
    'Kode satuan sudah dipakai',
  )
  createCategory(store, 'Minuman')
  expect(() => createCategory(store, 'MINUMAN ')).toThrow('Nama kategori sudah dipakai')
  // A deleted category frees its name, whatever the case it was written in.
  app.db.execute("UPDATE categories SET deleted_at = '2026-01-01'")
  createCategory(store, 'minuman')
  signInAs(app, addStaff(app, 'CASHIER'))
  expect(() => createCategory(app.app.store(), 'Makanan')).toThrow('akses')
  // The empty name would be refused as well, so this shows that the permission is checked before
  // the input.
  expect(() => save({ name: '' })).toThrow('akses')
})
