import type { LocalDb } from '../../db/local-db'
import { methodLabel } from '../../pos/cash/method-labels'
import type { StoreService } from '../../store/store-service'
import { type Period, type ReportScope, reportScope } from './report-scope'

/** Whole rupiah that stayed, without the change. */
export interface MethodPaymentTotals {
  method: string
  label: string
  amount: number
  /** Of payments; a sale may have several. */
  count: number
  saleCount: number
  /** What nobody has to check any more, cash among it. */
  verified: number
  pending: number
  mismatch: number
}

/** How the sales of a period were paid, the largest amount first. */
export function paymentsByMethod(store: StoreService, period: Period): MethodPaymentTotals[] {
  store.requirePermission('reports.view')
  return paymentsOf(store.db, reportScope(store, period))
}

export function paymentsOf(db: LocalDb, { sales, values }: ReportScope): MethodPaymentTotals[] {
  const completed = `${sales} AND s.status = 'COMPLETED'`
  const change =
    db.selectOne<{ sum: number | null }>(
      `SELECT sum(s.change_amount) AS sum FROM sales s WHERE ${completed}`,
      values,
    )?.sum ?? 0
  return db
    .select<Omit<MethodPaymentTotals, 'label' | 'verified'>>(
      `SELECT p.method, sum(p.amount) AS amount, count(*) AS count,
         count(DISTINCT p.sale_id) AS saleCount,
         sum(iif(p.verification_status = 'PENDING', p.amount, 0)) AS pending,
         sum(iif(p.verification_status = 'MISMATCH', p.amount, 0)) AS mismatch
       FROM sales s CROSS JOIN payments p ON p.sale_id = s.id
       WHERE ${completed} GROUP BY p.method ORDER BY min(p.at), p.method`,
      values,
    )
    .map((paid) => {
      const amount = paid.amount - (paid.method === 'CASH' ? change : 0)
      const verified = amount - paid.pending - paid.mismatch
      return { ...paid, label: methodLabel(paid.method), amount, verified }
    })
    .sort((a, b) => b.amount - a.amount)
}
