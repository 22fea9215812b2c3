/*
 * Drives the product import from a picked sheet to the stored rows, with a fresh store for each
 * test. The tests pick a sheet made of a fixed header and a few rows, look at the errors, warnings
 * and action that the check gives each row, and in the first test also save and read the tables
 * back. The order of the rows matters, since messages about repeats name the row that came first.
 * The header is row 1, so the first row of goods is row 2.
 */
import { beforeEach, expect, test } from 'vitest'
import { pickImport, type Rows } from '../../../test/data-import'
import { activityLog, type TestApp, testStore } from '../../../test/store'
import { newRow } from '../../db/ids'
import { insertRow, updateRow } from '../../db/rows'
import { type ProductInput, saveProduct } from '../catalog/save-product'

let app: TestApp
beforeEach(async () => {
  app = await testStore()
})

const header = ['nama', 'kategori', 'satuan', 'harga_jual', 'harga_modal', 'sku', 'barcode']
/**
 * Rows must keep to the order of the header, with the two stock columns last; an empty string
 * stands for a blank cell.
 */
const pick = (...rows: Rows) =>
  pickImport(app, { kind: 'products', file: [[...header, 'stok_awal', 'stok_minimum'], ...rows] })

/**
 * The stored product that the matching tests start from. Its codes, TB350 and 899, are what the
 * rows refer to.
 */
const tea: ProductInput = {
  itemId: null,
  name: 'Teh botol',
  itemType: 'STOCKED_GOOD',
  categoryId: null,
  unitId: null,
  sku: 'TB350',
  barcode: '899',
  sellPrice: 5000,
  costPrice: 3500,
  minStockMilli: 0,
  initialStockMilli: 0,
  taxable: true,
  favorite: true,
}
const add = (changes: Partial<ProductInput> = {}) =>
  saveProduct(app.app.store(), { ...tea, ...changes })

/**
 * Stock levels are joined from the left, so goods that never had stock are listed too, with null
 * as their amount. Sorting by creation keeps a product in its place after it has been renamed.
 */
const products = () =>
  app.db.select(
    `SELECT i.name, c.name AS category, u.code AS unit, v.sell_price, v.cost_price, v.sku, v.barcode,
       i.min_stock_milli, l.on_hand_milli
     FROM items i JOIN item_variants v ON v.item_id = i.id
     LEFT JOIN categories c ON c.id = i.category_id LEFT JOIN units u ON u.id = i.unit_id
     LEFT JOIN stock_levels l ON l.variant_id = v.id
     WHERE i.item_type = 'STOCKED_GOOD' ORDER BY i.created_at, i.id`,
  )

test('goods come in with their stock, and units and categories that are new', async () => {
  // With the existing units marked as deleted, even "kg" has to be created, which the warnings
  // below depend on.
  app.db.execute("UPDATE units SET deleted_at = '2026-01-01'")
  const rice = ['Beras', 'Sembako', 'Kilo', 'Rp 12.500', '10.000', '', '', '2,5', '1']
  const { rows, save } = await pick(
    rice,
    ['Gula', 'sembako', 'kg', 15000, '', 'GL', '8991234567891', '', ''],
    ['Gas', '', 'tabung', 20000, '', '', '', 3, ''],
  )
  // Beras and Gula both announce the category and the unit as new, because checking a row creates
  // nothing. That they share them shows only after saving.
  expect(rows.map(({ warnings }) => warnings)).toEqual([
    [
      'kategori baru "Sembako" dibuat',
      'satuan baru "kg" dibuat',
      'stok awal 2,5 masuk sebagai "Stok awal"',
    ],
    ['kategori baru "sembako" dibuat', 'satuan baru "kg" dibuat'],
    ['satuan baru "tabung" dibuat', 'stok awal 3 masuk sebagai "Stok awal"'],
  ])
  expect(save()).toMatchObject({ created: 3, openingBalances: 0 })
  // "Sembako" and "sembako" end up as one category, in the spelling of the row saved first; "Kilo"
  // and "kg" end up as one unit.
  const shelf = { category: 'Sembako', unit: 'kg' }
  expect(products()).toMatchObject([
    { ...shelf, name: 'Beras', sell_price: 12_500, cost_price: 10_000, on_hand_milli: 2500 },
    { ...shelf, name: 'Gula', sku: 'GL', barcode: '8991234567891', on_hand_milli: null },
    { name: 'Gas', category: null, unit: 'tabung', on_hand_milli: 3000 },
  ])

  // Stock and cost follow from what has moved since.
  const again = await pick(
    ['beras', '', '', '', '9.000', 'BR', '', '10', ''],
    [...rice.with(0, 'Gas')],
  )
  // "beras" finds "Beras" by name whatever the case, but the new spelling still counts as a
  // change. The blank cells for category, unit and price are not listed.
  expect(again.rows[0]).toMatchObject({
    action: 'update',
    warnings: [
      'stok awal diabaikan (barang sudah punya riwayat stok; ubah lewat Stok opname)',
      'harga modal diabaikan (mengikuti rata-rata stok Rp10.000)',
      'diubah: nama, SKU',
    ],
  })
  again.save()
  expect(products()[0]).toMatchObject({ name: 'beras', sku: 'BR', cost_price: 10_000 })
  // Just one entry: Gas went from 20 000 to 12 500, while the blank price of "beras" left its
  // price alone.
  expect(activityLog(app, { action: 'PRICE_CHANGE' })).toMatchObject([
    { before: { sellPrice: 20_000 }, after: { sellPrice: 12_500 } },
  ])
})

test('a product is known by its codes, then by its name', async () => {
  add()
  add({ name: 'Kopi', sku: 'KP', barcode: null })
  const errorsOf = async (...rows: Rows) =>
    (await pick(...rows)).rows.flatMap(({ errors }) => errors)
  const row = (name: string, sku: string, barcode: string, ...others: (string | number)[]) => [
    name,
    '',
    '',
    5000,
    '',
    sku,
    barcode,
    ...others,
  ]
  // The SKU outweighs the differing name, so this is a rename and not a new product. The price
  // equals the stored 5000 and therefore isn't listed.
  expect((await pick(row('Teh Botol 350 ml', 'TB350', ''))).rows[0]!.warnings).toEqual([
    'diubah: nama',
  ])
  expect((await pick(row('TEH BOTOL', '', '899'))).rows[0]!.action).toBe('update')
  expect((await pick(row('Teh botol', '', ''))).rows[0]!.action).toBe('unchanged')
  expect(await errorsOf(row('X', 'KP', '899'))).toEqual([
    'SKU "KP" milik "Kopi" tetapi barcode "899" milik "Teh botol"',
  ])
  expect(await errorsOf(row('Teh botol', 'TB500', ''))).toEqual([
    'nama sama dengan produk "Teh botol" yang SKU-nya TB350 — samakan SKU atau ganti nama',
  ])
  expect(await errorsOf(row('Teh', 'TB500', '899'))).toEqual([
    'barcode "899" sudah dipakai produk "Teh botol" (SKU TB350) — samakan SKU atau ganti barcode',
  ])
  // These rows share neither a code nor a name, yet the first finds the tea by its SKU and the
  // second by its barcode.
  expect(await errorsOf(row('Teh', 'TB350', ''), row('Lain', '', '899'))).toEqual([
    'produk yang sama dengan baris 2',
  ])
  expect(await errorsOf(row('Roti', 'A', ''), row('roti', '', ''), row('Susu', 'A', ''))).toEqual([
    'nama barang "roti" sama dengan baris 2',
    'SKU "A" sama dengan baris 2',
  ])
  // A row stops at the stage where its errors turn up. The first "Baru" fails on its barcode, so
  // its missing price goes unreported and its name isn't noted; the second "Baru" is thus no
  // repeat, and gets its price and both stock errors together.
  expect(
    await errorsOf(
      ['Baru', '', 'pcs', '', '', '', '8,99E+12', '2,5', ''],
      ['Baru', '', 'pcs', '', '', '', '', '2,5', '-1'],
      ['Lama', '', 'sebelas huruf', 1, '', '', '', '', ''],
      ['', '', '', 1, '', '', '', '', ''],
    ),
  ).toEqual([
    'barcode rusak oleh Excel ("8,99E+12" — angka terpotong). Ubah kolom barcode ke format Teks lalu ketik ulang',
    'harga jual wajib diisi untuk barang baru',
    'stok awal harus bilangan bulat: "2,5" (satuan pcs tidak boleh desimal)',
    'stok minimum tidak boleh minus',
    'satuan "sebelas huruf" belum ada dan kodenya terlalu panjang (maks. 10 huruf) — pakai singkatan, mis. "pcs"',
    'nama wajib diisi',
  ])
})

test('packages, services, system items and products with variants are left alone', async () => {
  // Saves ordinary goods first and then sets the type directly in the table.
  const change = (name: string, sku: string, item_type: string) => {
    const id = add({ name, sku, barcode: null })
    updateRow(app.db, 'items', { item_type }, 'id = ?', [id])
    return id
  }
  change('Paket hemat', 'PH', 'COMPOSITE')
  change('Cuci', 'CC', 'SERVICE')
  change('Biaya', 'SYS-FEE', 'SERVICE')
  const shirt = add({ name: 'Kaos', sku: 'KS', barcode: null })
  // A second live variant is what turns the shirt into a product with variants.
  insertRow(app.db, 'item_variants', { ...newRow(), item_id: shirt, name: 'L', sku: 'KS-L' })
  const row = (name: string, sku = '') => [name, '', '', 1, '', sku, '', '', '']
  const { rows } = await pick(
    row('a', 'PH'),
    ...[row('b', 'CC'), row('c', 'SYS-FEE'), row('d', 'KS-L'), row('Paket hemat'), row('Kaos')],
    row('Cuci'),
  )
  // Shows the first error of a row, or its action if it has none. "Cuci" gives 'create' because a
  // service of that name doesn't stand in the way of goods, whereas its SKU does.
  expect(rows.map(({ errors, action }) => errors[0] ?? action)).toEqual([
    'SKU "PH" milik paket barang "Paket hemat" — paket barang diubah lewat menu Produk',
    'SKU "CC" sudah dipakai jasa / menu "Cuci"',
    'SKU "SYS-FEE" sudah dipakai item sistem',
    'SKU "KS-L" milik produk bervarian "Kaos" — ubah lewat menu Produk',
    '"Paket hemat" adalah paket barang — paket barang diubah lewat menu Produk',
    '"Kaos" punya beberapa varian — ubah lewat menu Produk',
    'create',
  ])
})
