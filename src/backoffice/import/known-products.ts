/*
 * Reads items, variants, categories and units once and arranges them for lookup by SKU, barcode or
 * name. Variants are joined to their items first; the lookup by name is built afterwards, because
 * it needs to know which items are the app's own. The result is a snapshot that does not follow
 * later writes to the database.
 */
import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import { defaultVariantFirst } from '../catalog/default-variant'
import { unitBarcodes } from '../catalog/save-product'

export type Variant = Row<'item_variants'>

export interface KnownProduct {
  item: Row<'items'>
  /** That stands for the item; undefined for one without any. */
  variant: Variant | undefined
  /** How many of its variants are still sold. */
  liveVariants: number
}

export type KnownProducts = ReturnType<typeof knownProducts>

/**
 * Both storing and looking up go through this key, so " Gula " and "gula" meet.
 */
const nameKey = (name: string) => name.trim().toLowerCase()

/** What the store sells, by all that a file may name it by. */
export function knownProducts(db: LocalDb) {
  const items = db.select<Row<'items'>>('SELECT * FROM items WHERE deleted_at IS NULL')
  const byId = new Map(
    items.map((item): [string, KnownProduct] => [
      item.id,
      { item, variant: undefined, liveVariants: 0 },
    ]),
  )
  // The order matters below: the first variant met for an item becomes the one that stands for it.
  // Variants of deleted items are dropped, which makes the lookup by item_id certain to succeed.
  const variants = db
    .select<Variant>(
      `SELECT * FROM item_variants WHERE deleted_at IS NULL ORDER BY ${defaultVariantFirst}`,
    )
    .filter(({ item_id }) => byId.has(item_id))
  const bySku = new Map<string, Variant>()
  const byBarcode = new Map<string, Variant>()
  /** The app's own, such as the fees on a bill. */
  const systemItems = new Set<string>()
  for (const variant of variants) {
    const product = byId.get(variant.item_id)!
    product.variant ??= variant
    // An archived variant is not counted as live, but it can still stand for its item and be found
    // by SKU or barcode.
    if (variant.archived !== 1) product.liveVariants++
    if (variant.sku) bySku.set(variant.sku, variant)
    if (variant.barcode) byBarcode.set(variant.barcode, variant)
    if (variant.sku?.startsWith('SYS-')) systemItems.add(variant.item_id)
  }
  const goods = new Map<string, KnownProduct[]>()
  for (const product of byId.values()) {
    const { id, item_type, name } = product.item
    // Names lead only to goods. System items and other types can still be reached by SKU or
    // barcode, so isSystem lets a caller tell them apart.
    if (systemItems.has(id) || !['STOCKED_GOOD', 'COMPOSITE'].includes(item_type)) continue
    // Several items may share a name; all are kept, and the caller has to deal with more than one.
    const sameName = goods.get(nameKey(name))
    if (sameName) sameName.push(product)
    else goods.set(nameKey(name), [product])
  }
  const categories = db.select<{ id: string; name: string }>(
    'SELECT id, name FROM categories WHERE deleted_at IS NULL ORDER BY created_at, id',
  )
  return {
    bySku,
    byBarcode,
    unitBarcodes: new Map(unitBarcodes(db).map((unit) => [unit.barcode, unit])),
    productOf: (variant: Variant) => byId.get(variant.item_id)!,
    isSystem: ({ item }: KnownProduct) => systemItems.has(item.id),
    goodsNamed: (name: string) => goods.get(nameKey(name)) ?? [],
    categories: new Map(categories.map(({ id, name }) => [nameKey(name), id])),
    units: db.select<Row<'units'>>(
      'SELECT * FROM units WHERE deleted_at IS NULL ORDER BY created_at, id',
    ),
  }
}
