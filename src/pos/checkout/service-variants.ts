import { newRow, withIdsFrom } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow } from '../../db/rows'

/**
 * What rent, fees and the like are sold as. It is made on first use, and archived, so that no list
 * of goods shows it.
 */
export function ensureServiceVariantBySku(
  { db }: { db: LocalDb },
  sku: string,
  name: string,
): string {
  const present = db.selectOne<{ id: string }>(
    `SELECT v.id FROM item_variants v JOIN items i ON i.id = v.item_id
     WHERE v.sku = ? AND v.deleted_at IS NULL AND i.deleted_at IS NULL
     ORDER BY v.created_at, v.id LIMIT 1`,
    [sku],
  )
  if (present) return present.id
  const [item, variant] = withIdsFrom(null, () => [newRow(), newRow()] as const)
  return db.transaction(() => {
    insertRow(db, 'items', { ...item, name, item_type: 'SERVICE', archived: true, taxable: false })
    insertRow(db, 'item_variants', { ...variant, item_id: item.id, sku, is_default: true })
    return variant.id
  })
}
