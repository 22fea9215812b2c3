/*
 * Creates or changes a product that has a single variant. The input is first cleaned and checked
 * by itself, then checked against the database and written within one transaction. New and stored
 * products take separate paths, which both return the ids and the cost that an opening stock
 * movement needs. Changes go to the audit log along with the rows.
 */
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow, insertRow, requireRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { writeAudit } from '../../store/audit'
import { resolveCurrentLocationId } from '../../store/locations'
import type { StoreService } from '../../store/store-service'
import { AppError, notFound } from '../../values/app-error'
import { postStockMovement } from '../stock/stock-movements'
import { defaultVariant, hasStockHistory } from './default-variant'

/** Money in whole rupiah, quantities in thousandths of the product's unit. */
export interface ProductInput {
  /** null: a new product. */
  itemId: string | null
  name: string
  itemType: 'STOCKED_GOOD'
  categoryId: string | null
  unitId: string | null
  /**
   * Blank text is stored as null, which means that the product has no such code; the same goes for
   * the barcode.
   */
  sku: string | null
  barcode: string | null
  sellPrice: number
  costPrice: number
  /**
   * In thousandths: 1500 is 1.5 units and needs a fractional unit.
   */
  minStockMilli: number
  /** 0: no opening stock. */
  initialStockMilli: number
  taxable: boolean
  favorite: boolean
}

const invalid = (message: string) => new AppError('INVALID', message)

/** Goods with one variant, as a shop keeps them on its shelf; gives the item's id. */
export function saveProduct(store: StoreService, typed: ProductInput): string {
  store.requirePermission('catalog.manage')
  const product = checkedProduct(typed)
  // Some refusals come after the item row has been written, so the checks and writes have to stay
  // in one transaction.
  return store.db.transaction(() => writeSingleVariantProduct(store, product))
}

/**
 * Checks only what can be judged without the database, and gives back a copy with trimmed texts.
 * The first failing rule decides the message.
 */
function checkedProduct(typed: ProductInput): ProductInput {
  const name = typed.name.trim()
  if (!name) throw invalid('Nama produk wajib diisi')
  if (name.length > 120) throw invalid('Nama produk terlalu panjang')
  if (typed.itemType !== 'STOCKED_GOOD') throw invalid('Jenis produk tidak valid')
  if (typed.sellPrice < 0) throw invalid('Harga jual tidak boleh negatif')
  if (typed.costPrice < 0) throw invalid('Harga modal tidak boleh negatif')
  if (typed.minStockMilli < 0 || typed.initialStockMilli < 0) {
    throw invalid('Jumlah stok tidak boleh negatif')
  }
  // The || also turns an empty text into null, so blank codes skip the uniqueness check and don't
  // clash with each other.
  const sku = typed.sku?.trim() || null
  const barcode = typed.barcode?.trim() || null
  if ((sku?.length ?? 0) > 40 || (barcode?.length ?? 0) > 40) {
    throw invalid('SKU / barcode maksimal 40 karakter')
  }
  return { ...typed, name, sku, barcode }
}

function writeSingleVariantProduct(store: StoreService, product: ProductInput): string {
  const { db } = store
  const { itemId, name, categoryId, unitId, minStockMilli, initialStockMilli } = product
  const unit = unitId === null ? undefined : findRow(db, 'units', unitId)
  if (unitId !== null && !unit) throw notFound('Satuan')
  if (categoryId !== null && !findRow(db, 'categories', categoryId)) throw notFound('Kategori')
  // Without a unit or with a non-fractional one, only whole amounts pass: 2000 % 1000 is 0, but
  // 1500 % 1000 leaves 500.
  const isAllowed = (milli: number) => unit?.fractional === 1 || milli % 1000 === 0
  if (!isAllowed(minStockMilli)) {
    throw invalid('Stok minimum harus bilangan bulat untuk satuan ini')
  }
  if (!isAllowed(initialStockMilli)) {
    throw invalid('Stok awal harus bilangan bulat untuk satuan ini')
  }
  const item = itemId === null ? undefined : requireRow(db, 'items', itemId, 'Produk')
  const variant = item && defaultVariant(db, item.id)
  // Runs before any write. The product's own variant is left out, or saving it with unchanged
  // codes would be refused.
  checkCodesUnused(db, product, variant?.id)
  const locationId = resolveCurrentLocationId(db)

  const columns = {
    name,
    item_type: product.itemType,
    category_id: categoryId,
    unit_id: unitId,
    taxable: Number(product.taxable),
    min_stock_milli: minStockMilli,
    favorite: Number(product.favorite),
  }
  const saved = item
    ? changeProduct(store, product, { item, variant, columns })
    : addProduct(store, product, columns)
  // Comes after the variant is written, because the movement refers to its id. A stored product
  // gets here with an amount above 0 only if it has no stock history, as changeProduct refuses the
  // rest.
  if (initialStockMilli > 0) {
    postStockMovement(db, {
      variantId: saved.variantId,
      locationId,
      type: 'INITIAL',
      qtyMilli: initialStockMilli,
      unitCost: saved.costPrice,
      refType: 'item',
      refId: saved.itemId,
      reason: 'Stok awal',
      userId: store.session.userId,
    })
  }
  return saved.itemId
}

type ItemColumns = Pick<
  Row<'items'>,
  'name' | 'item_type' | 'category_id' | 'unit_id' | 'taxable' | 'min_stock_milli' | 'favorite'
>

/**
 * The form in which an item enters the audit log, with 0/1 columns as booleans. A new item has
 * only the typed columns, so its description and image become null.
 */
const itemCopy = (item: ItemColumns & Partial<Row<'items'>>) => ({
  name: item.name,
  description: item.description ?? null,
  itemType: item.item_type,
  categoryId: item.category_id,
  unitId: item.unit_id,
  imagePath: item.image_path ?? null,
  taxable: item.taxable === 1,
  minStockMilli: item.min_stock_milli,
  favorite: item.favorite === 1,
})

function addProduct(store: StoreService, product: ProductInput, columns: ItemColumns) {
  const { sku, barcode, sellPrice, costPrice } = product
  const item = newRow()
  insertRow(store.db, 'items', { ...item, ...columns })
  writeAudit(store, 'CREATE', 'items', item.id, { ...itemCopy(columns), variants: 1 })
  const variant = newRow()
  const prices = { sell_price: sellPrice, cost_price: costPrice }
  insertRow(store.db, 'item_variants', {
    ...variant,
    item_id: item.id,
    sku,
    barcode,
    ...prices,
    is_default: 1,
  })
  return { itemId: item.id, variantId: variant.id, costPrice }
}

interface StoredProduct {
  item: Row<'items'>
  /**
   * Undefined when the item has no variant that isn't deleted; changeProduct then refuses the
   * save.
   */
  variant: Row<'item_variants'> | undefined
  columns: ItemColumns
}

function changeProduct(
  store: StoreService,
  product: ProductInput,
  { item, variant, columns }: StoredProduct,
) {
  const { db } = store
  // An edit can't turn an item of another type into a stocked good.
  if (item.item_type !== product.itemType) {
    throw invalid(
      item.item_type === 'COMPOSITE'
        ? 'Jenis produk (barang / paket) tidak bisa diubah dari HP'
        : 'Produk ini bukan barang berstok',
    )
  }
  if (!variant) throw notFound('Varian')
  changeRow(db, 'items', item, columns)
  writeAudit(store, 'UPDATE', 'items', item.id, itemCopy({ ...item, ...columns }), {
    before: itemCopy(item),
  })

  // Once stock has moved, the form must send the stored cost back unchanged: with 3500 stored,
  // 3500 passes and 3501 is refused.
  if (hasStockHistory(db, variant.id)) {
    if (product.costPrice !== variant.cost_price) {
      throw invalid(
        `Harga modal "${product.name}" mengikuti rata-rata stok dan tidak bisa diubah manual`,
      )
    }
    if (product.initialStockMilli > 0) {
      throw invalid('Stok awal hanya bisa diisi untuk barang yang belum punya riwayat stok')
    }
  }
  const { sku, barcode, sellPrice, costPrice } = product
  const prices = { sell_price: sellPrice, cost_price: costPrice }
  // Saving makes this variant the item's unnamed default and brings it back if it was archived.
  const alone = { name: '', is_default: 1, archived: 0 }
  changeRow(db, 'item_variants', variant, { ...alone, sku, barcode, ...prices })
  // Price changes get an audit entry of their own, with both prices before and after; saving with
  // the same prices adds none.
  if (variant.sell_price !== sellPrice || variant.cost_price !== costPrice) {
    const after = { sellPrice, costPrice }
    const before = { sellPrice: variant.sell_price, costPrice: variant.cost_price }
    writeAudit(store, 'PRICE_CHANGE', 'item_variants', variant.id, after, { before })
  }
  return { itemId: item.id, variantId: variant.id, costPrice }
}

/** A scanned code has to lead to one product. */
function checkCodesUnused(
  db: LocalDb,
  { sku, barcode }: ProductInput,
  variantId: string | undefined,
) {
  // The column name can only be one of the two literals, while the code is bound as a parameter.
  // IS NOT also works with null: for a new product each variant's id passes the test, whereas <>
  // would yield null and find no row.
  const ownerOf = (column: 'sku' | 'barcode', code: string) =>
    db.selectOne<{ name: string }>(
      `SELECT i.name FROM item_variants v JOIN items i ON i.id = v.item_id
       WHERE v.${column} = ? AND v.deleted_at IS NULL AND i.deleted_at IS NULL AND v.id IS NOT ?`,
      [code, variantId ?? null],
    )
  const ofSku = sku && ownerOf('sku', sku)
  if (ofSku) throw invalid(`SKU "${sku}" sudah dipakai oleh produk "${ofSku.name}"`)
  // Units carry barcodes but no SKU, so without a barcode there is nothing left to compare.
  if (!barcode) return
  const ofBarcode = ownerOf('barcode', barcode)
  if (ofBarcode) {
    throw invalid(`Barcode "${barcode}" sudah dipakai oleh produk "${ofBarcode.name}"`)
  }
  // A unit of the same variant may share the barcode, since the scan still leads to this product.
  const unit = unitBarcodes(db, barcode).find(({ variant_id }) => variant_id !== variantId)
  if (unit) {
    throw invalid(
      `Barcode "${barcode}" sudah dipakai satuan ${unit.unit_code} produk "${unit.item_name}"`,
    )
  }
}

/**
 * One row for each unit barcode whose unit row, variant and item aren't deleted. Without a barcode
 * argument the query gives all of them, otherwise just the matches.
 */
export interface UnitBarcode {
  barcode: string
  variant_id: string
  unit_code: string
  item_name: string
}

/** Boxes and packs have codes of their own. */
export const unitBarcodes = (db: LocalDb, barcode?: string) =>
  db.select<UnitBarcode>(
    `SELECT vu.barcode, vu.variant_id, u.code AS unit_code, i.name AS item_name
     FROM variant_units vu JOIN units u ON u.id = vu.unit_id
     JOIN item_variants v ON v.id = vu.variant_id JOIN items i ON i.id = v.item_id
     WHERE vu.barcode ${barcode === undefined ? 'IS NOT NULL' : '= ?'}
       AND vu.deleted_at IS NULL AND v.deleted_at IS NULL AND i.deleted_at IS NULL`,
    barcode === undefined ? [] : [barcode],
  )
