/*
 * Sums what is still unpaid on open receivables whose sale note starts with a fixed text, per
 * customer, with a merged customer counted under the one they were merged into.
 */
import type { LocalDb } from '../../db/local-db'

export interface LeftOwing {
  /**
   * The receivable's own customer id where no customer row is found.
   */
  customerId: string
  name: string
  owedIdr: number
}

/** What the deposits of those who left did not cover, by name. */
export const leftOwing = (db: LocalDb): LeftOwing[] =>
  db.select<LeftOwing>(
    `SELECT coalesce(c.id, r.customer_id) AS customerId, coalesce(c.name, '-') AS name,
       sum(r.amount - r.paid_amount) AS owedIdr
     FROM receivables r CROSS JOIN sales s ON s.id = r.sale_id
       LEFT JOIN customers payer ON payer.id = r.customer_id
       LEFT JOIN customers c ON c.id = coalesce(payer.merged_into, payer.id)
     WHERE r.status = 'OPEN' AND s.note LIKE 'Hitung keluar %'
     GROUP BY 1 HAVING owedIdr > 0 ORDER BY 2, 1`,
  )
