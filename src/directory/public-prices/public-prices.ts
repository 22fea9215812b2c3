import { appClock, isoUtc } from '../../db/clock'
import { changeRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { writeAudit } from '../../store/audit'
import { DAY } from '../../store/periodic-work'
import type { StoreService } from '../../store/store-service'
import { MOST_PRICES } from '../push/price-text'
import { markPublicProfileDue } from '../push/push-state'

/** Something sold, whose price may stand on the public page. */
export interface PublicPriceCandidate {
  itemId: string
  name: string
  /** "kg"; null: it is sold by the piece. */
  unit: string | null
  price: number
  isPublic: boolean
}

/** Those that are public first, in the owner's order; the others by name. */
export function publicPriceCandidates(store: StoreService): PublicPriceCandidate[] {
  store.requirePermission('catalog.view')
  return store.db
    .select<{ id: string; name: string; unit: string | null; pp: number; price: number | null }>(
      `SELECT i.id, i.name, u.code AS unit, i.public_price AS pp, v.sell_price AS price
       FROM items i
       JOIN item_variants v ON v.item_id = i.id AND v.is_default = 1 AND v.deleted_at IS NULL
       LEFT JOIN units u ON u.id = i.unit_id
       WHERE i.deleted_at IS NULL AND i.archived = 0
       ORDER BY i.public_price DESC, coalesce(i.public_sort, 1000000), i.name COLLATE NOCASE, i.id`,
    )
    .map(({ id, name, unit, pp, price }) => ({
      itemId: id,
      name,
      unit: unit || null,
      price: price ?? 0,
      isPublic: pp === 1,
    }))
}

/** Stores the whole choice in its order, for all buildings, and says how many were taken. */
export function setPublicPriceItems(store: StoreService, itemIds: readonly string[]): number {
  store.requirePermission('catalog.manage')
  const { db } = store
  const items = [...new Set(itemIds)].slice(0, MOST_PRICES)
  db.transaction(() => {
    const rows = db.select<Row<'items'>>(
      `SELECT * FROM items WHERE deleted_at IS NULL
         AND (public_price = 1 OR id IN (SELECT value FROM json_each(?)))`,
      [JSON.stringify(items)],
    )
    for (const row of rows) {
      const place = items.indexOf(row.id)
      const isPublic = place >= 0
      changeRow(db, 'items', row, {
        public_price: Number(isPublic),
        public_sort: isPublic ? place : null,
      })
    }
    writeAudit(store, 'UPDATE', 'items', 'public_price', { items })
    markPublicProfileDue(db)
  })
  return items.length
}

const TOP_SELLERS = 5

/** What most buyers of the last 30 days took; without any sale, the first of the list. */
export function topSellingItemIds(store: StoreService): string[] {
  store.requirePermission('catalog.view')
  const since = isoUtc(new Date(appClock().getTime() - 30 * DAY))
  // Joined across, so that SQLite starts from the sales of these days.
  const sold = store.db.select<{ item_id: string }>(
    `SELECT v.item_id, COUNT(DISTINCT l.sale_id) AS sales
     FROM sales s CROSS JOIN sale_items l ON l.sale_id = s.id
     JOIN item_variants v ON v.id = l.variant_id JOIN items i ON i.id = v.item_id
     WHERE s.status = 'COMPLETED' AND s.at >= ? AND i.deleted_at IS NULL AND i.archived = 0
     GROUP BY v.item_id ORDER BY sales DESC, i.name COLLATE NOCASE, i.id LIMIT ?`,
    [since, TOP_SELLERS],
  )
  if (sold.length > 0) return sold.map(({ item_id }) => item_id)
  return publicPriceCandidates(store)
    .slice(0, TOP_SELLERS)
    .map(({ itemId }) => itemId)
}
