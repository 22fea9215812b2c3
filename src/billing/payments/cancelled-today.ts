import type { LocalDb } from '../../db/local-db'
import { startOfToday } from '../../store/business-zone'

/**
 * Bills on which the last that happened is that a payment was cancelled today. Whoever did it notes what
 * really was: until tomorrow no credit pays them, and nobody is reminded of them.
 */
export function cancelledToday(db: LocalDb): ReadonlySet<string> {
  const bills = db.select<{ id: string }>(
    `SELECT invoice_id AS id FROM bill_payments p
     WHERE at >= ? AND amount_idr < 0 AND deleted_at IS NULL AND NOT EXISTS (
       SELECT 1 FROM bill_payments l WHERE l.invoice_id = p.invoice_id AND l.amount_idr > 0
         AND l.deleted_at IS NULL AND (l.at, l.id) > (p.at, p.id))`,
    [startOfToday(db)],
  )
  return new Set(bills.map(({ id }) => id))
}
