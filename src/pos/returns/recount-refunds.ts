/*
 * Raises the refunded sums of sales and sale items to what their refund rows add up to. Two
 * queries pick the rows that stand too low, and one transaction corrects them together. Run again
 * with no new refunds, it finds nothing and writes nothing.
 */
import { laterThan } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { updateRow } from '../../db/rows'

/** Two phones may have taken goods of one sale back, each counting only what it knew of. */
export function recountRefunds(db: LocalDb) {
  // With a stored 30,000 and refunds of 30,000 and 20,000, the sale is picked and set to 50,000. A
  // stored sum that is equal or higher is left alone, so this never lowers one.
  const sales = db.select<{ id: string; updated_at: string; total: number }>(
    `SELECT s.id, s.updated_at, r.total
     FROM (SELECT sale_id, sum(total) AS total FROM refunds GROUP BY sale_id) r
     JOIN sales s ON s.id = r.sale_id WHERE s.refunded_total < r.total`,
  )
  const items = db.select<{ id: string; qty: number }>(
    `SELECT i.id, r.qty
     FROM (SELECT sale_item_id, sum(qty_milli) AS qty FROM refund_items GROUP BY sale_item_id) r
     JOIN sale_items i ON i.id = r.sale_item_id WHERE i.refunded_qty_milli < r.qty`,
  )
  if (sales.length + items.length === 0) return
  db.transaction(() => {
    for (const { id, updated_at, total } of sales) {
      const changes = { refunded_total: total, updated_at: laterThan(updated_at) }
      updateRow(db, 'sales', changes, 'id = ?', [id])
    }
    for (const { id, qty } of items) {
      updateRow(db, 'sale_items', { refunded_qty_milli: qty }, 'id = ?', [id])
    }
  })
}
