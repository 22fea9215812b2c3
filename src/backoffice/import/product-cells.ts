import {
  ImportCellError,
  parseImportNumberMilli,
  parseImportText,
  refuseCell,
} from '../../data_io/import-cells'
import type { ImportRowResult } from './import-row'
import type { KnownProducts } from './known-products'
import type { ProductReader } from './product-columns'
import { findUnit, newUnitOf } from './unit-words'

/** A unit or category; null: it is still to be added. */
interface Choice {
  id: string | null
  name: string
}

export interface UnitChoice extends Choice {
  code: string
  /** Its quantities may have decimals. */
  fractional: boolean | number
}

/** What a row says of a product; null: nothing, and all stays as it is. */
export interface ProductCells {
  name: string
  category: Choice | null
  unit: UnitChoice | null
  sku: string | null
  barcode: string | null
  sellPrice: number | null
  costPrice: number | null
}

/** Without a name nobody can tell what the row is about, and nothing more of it is read. */
export function readProduct(
  reader: ProductReader,
  known: KnownProducts,
  result: ImportRowResult,
): ProductCells | undefined {
  const { textOf, words, rupiah, read } = reader
  const name = words('nama', 'nama', 120)
  if (!textOf('nama')) result.errors.push('nama wajib diisi')
  if (!name) return undefined
  result.display = name
  return {
    name,
    category: readCategory(reader, known, result),
    sku: words('sku', 'sku', 40),
    barcode: read('barcode', parseBarcode),
    sellPrice: rupiah('harga_jual', 'harga jual'),
    costPrice: rupiah('harga_modal', 'harga modal'),
    unit: readUnit(reader, known, result),
  }
}

function readCategory({ words }: ProductReader, known: KnownProducts, result: ImportRowResult) {
  const name = words('kategori', 'kategori', 60)
  if (!name) return null
  const id = known.categories.get(name.toLowerCase()) ?? null
  if (!id) result.warnings.push(`kategori baru "${name}" dibuat`)
  return { id, name }
}

/** A spreadsheet program that takes a barcode for an amount keeps only its first digits. */
function parseBarcode(text: string) {
  if (/^\d+([.,]\d+)?e\+?\d+$/i.test(text)) {
    refuseCell(
      `barcode rusak oleh Excel ("${text}" — angka terpotong). Ubah kolom barcode ke format Teks lalu ketik ulang`,
    )
  }
  return parseImportText(text, 'barcode', { max: 40 })
}

const LONGEST_CODE = 10

function readUnit(
  { words }: ProductReader,
  { units }: KnownProducts,
  { errors, warnings }: ImportRowResult,
): UnitChoice | null {
  const text = words('satuan', 'satuan', 40)
  if (!text) return null
  const known = findUnit(units, text)
  if (known) return known
  const unit = newUnitOf(text)
  if (unit.code.length > LONGEST_CODE) {
    errors.push(
      `satuan "${text}" belum ada dan kodenya terlalu panjang (maks. ${LONGEST_CODE} huruf) — pakai singkatan, mis. "pcs"`,
    )
  } else warnings.push(`satuan baru "${unit.code}" dibuat`)
  return { id: null, ...unit }
}

/** In thousandths of the unit; null: the row says nothing. */
export interface StockCells {
  initialStockMilli: number | null
  minStockMilli: number | null
}

export function readStock({ read }: ProductReader, unit: UnitChoice | undefined): StockCells {
  const wholeOnly = !unit?.fractional
  return {
    initialStockMilli: read('stok_awal', (text, isNumber) => {
      try {
        return parseImportNumberMilli(text, 'stok awal', isNumber, { wholeOnly })
      } catch (error) {
        if (!(error instanceof ImportCellError) || !/bilangan bulat/.test(error.message))
          throw error
        const word = unit?.code ?? 'tanpa satuan'
        return refuseCell(`${error.message} (satuan ${word} tidak boleh desimal)`)
      }
    }),
    minStockMilli: read('stok_minimum', (text, isNumber) =>
      parseImportNumberMilli(text, 'stok minimum', isNumber, { wholeOnly }),
    ),
  }
}
