import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'

/** Which of an item's variants stands for it; on every phone the same. */
export const defaultVariantFirst = 'is_default DESC, created_at, id'

export const defaultVariant = (db: LocalDb, itemId: string) =>
  db.selectOne<Row<'item_variants'>>(
    `SELECT * FROM item_variants WHERE item_id = ? AND deleted_at IS NULL
     ORDER BY ${defaultVariantFirst} LIMIT 1`,
    [itemId],
  )

/** Once stock has moved, the cost of a variant follows from it and can't be typed any more. */
export const hasStockHistory = (db: LocalDb, variantId: string) =>
  db.selectOne('SELECT 1 FROM stock_movements WHERE variant_id = ? LIMIT 1', [variantId]) !==
  undefined
