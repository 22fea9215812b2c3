/*
 * Holds the one list of columns that a product sheet may have, each with its key, the header
 * spellings it goes by, and the texts that explain it to people. The rest is derived from that
 * list: the union of keys, the headers that stand for a cost, and the type of the reader that
 * fetches cells by key. A new entry therefore widens the key type and the reader along with it,
 * with nothing else to change here. The literal types survive because the list is declared `as
 * const`, while `satisfies` still checks the shape of each entry.
 */
import type { rowReader } from '../../data_io/row-reader'
import { type KnownColumn, names } from './known-column'

/** In the order of the template. */
export const productColumns = [
  {
    key: 'nama',
    label: 'Nama produk',
    aliases: names(
      'name, nama_produk, produk, nama_barang, barang, item, nama_layanan, layanan, nama_menu, menu, jasa',
    ),
    otherPrograms: names(
      'item_name, product_name, nama_item, nama_produk_jasa, items, product, products, nama_artikel',
    ),
    required: true,
    formatHint: 'Teks, maks. 120 huruf',
    example: 'Teh botol 350 ml',
    note: 'Nama yang sama = data itu diperbarui',
  },
  {
    key: 'kategori',
    label: 'Kategori',
    aliases: names('category, kategori_produk, grup_produk'),
    otherPrograms: names(
      'category_name, nama_kategori, kategori_item, item_category, product_category, kelompok_barang, golongan_barang',
    ),
    formatHint: 'Teks, maks. 60 huruf',
    example: 'Minuman',
    note: 'Kategori yang belum ada dibuat otomatis. Kosong = tanpa kategori / tidak diubah',
  },
  {
    key: 'satuan',
    label: 'Satuan',
    aliases: names('unit, uom'),
    otherPrograms: names(
      'unit_name, nama_satuan, satuan_dasar, base_unit, uom_name, unit_of_measure',
    ),
    formatHint: 'kg / pcs / pak / box / botol / liter …',
    example: 'botol',
    note: 'kilo = kg, buah = pcs. Satuan yang belum ada dibuat otomatis',
  },
  {
    key: 'harga_jual',
    label: 'Harga jual',
    aliases: names('sell_price, harga, price, harga_satuan'),
    otherPrograms: names(
      'selling_price, sale_price, base_price, harga_jual_satuan, retail_price, unit_price, harga_eceran, harga_ecer, price_per_item',
    ),
    required: true,
    formatHint: 'Angka tanpa Rp, boleh 15.000',
    example: '5000',
  },
  {
    key: 'harga_modal',
    label: 'Harga modal',
    aliases: names('cost_price, hpp, modal, harga_beli'),
    otherPrograms: names(
      'cost, capital_price, purchase_price, buying_price, harga_pokok, harga_dasar, cogs, average_cost, harga_beli_satuan',
    ),
    formatHint: 'Angka tanpa Rp, boleh 12.000',
    example: '3500',
    note: 'Kosong = 0 / tidak diubah. Barang yang sudah punya riwayat stok memakai rata-rata stok',
  },
  {
    key: 'sku',
    label: 'SKU',
    aliases: names('kode, kode_barang, kode_produk, plu'),
    otherPrograms: names(
      'sku_code, kode_sku, item_code, product_code, kode_item, kode_artikel, item_sku',
    ),
    formatHint: 'Teks, maks. 40 huruf',
    example: 'TB350',
    note: 'Harus unik. SKU yang sudah ada = produk itu diperbarui',
    isText: true,
  },
  {
    key: 'barcode',
    label: 'Barcode',
    aliases: names('kode_batang, ean, upc'),
    otherPrograms: names('barcode_number, no_barcode, nomor_barcode, kode_barcode, gtin'),
    formatHint: 'Teks, maks. 40 huruf',
    example: '8991234567891',
    note: 'Harus unik',
    isText: true,
  },
  {
    key: 'stok_awal',
    label: 'Stok awal',
    aliases: names('stock, stok, qty, jumlah_stok'),
    otherPrograms: names(
      'in_stock, stock_qty, quantity, current_stock, stok_tersedia, sisa_stok, stock_on_hand, on_hand, stok_akhir, available_stock, jumlah',
    ),
    formatHint: 'Angka (koma untuk kg: 2,5)',
    example: '24',
    note: 'Hanya untuk barang baru / belum punya riwayat stok; masuk sebagai "Stok awal" di cabang HP ini',
  },
  {
    key: 'stok_minimum',
    label: 'Stok minimum',
    aliases: names('min_stock, stok_min, minimum_stok'),
    otherPrograms: names(
      'minimum_stock, stock_alert, low_stock_alert, reorder_point, stok_minimal, batas_stok',
    ),
    formatHint: 'Angka',
    example: '5',
    note: 'Batas peringatan stok menipis',
  },
] as const satisfies readonly KnownColumn[]

/**
 * Comes out as 'nama' | 'kategori' | 'satuan' and so on. If the list lost its `as const`, the keys
 * would widen to plain string, and a misspelt key handed to a reader would compile.
 */
export type ProductColumnKey = (typeof productColumns)[number]['key']

/**
 * Runs once, when the module loads. The `!` holds only while an entry with this key is in the
 * list; without one, the destructuring would throw on import and take down whatever loads this
 * module.
 */
const { key, aliases, otherPrograms } = productColumns.find(
  (column) => column.key === 'harga_modal',
)!

/** Under which files tell what goods cost. */
export const costHeaders: readonly string[] = [key, ...aliases, ...otherPrograms]

/**
 * What `rowReader` returns once its keys are narrowed to those of the list, so asking it for an
 * unknown column is a type error. The function is imported as a type only, so this module doesn't
 * load the row reader at run time.
 */
export type ProductReader = ReturnType<typeof rowReader<ProductColumnKey>>
