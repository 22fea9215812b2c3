/*
 * Reads a sale together with its refunds. findSale gives undefined for an unknown id, while
 * requireSale throws and also checks the user's access to the outlet, which needs the sale's
 * location first.
 */
import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import { requireOutletAccess } from '../../store/location-access'
import type { StoreService } from '../../store/store-service'
import { notFound } from '../../values/app-error'

/** The sale as it stands, with what all phones took back of it. */
export function requireSale({ db, session }: StoreService, saleId: string): Row<'sales'> {
  const sale = findSale(db, saleId)
  if (!sale) throw notFound('Transaksi')
  requireOutletAccess(db, session.userId, sale.location_id)
  return sale
}

export function findSale(db: LocalDb, saleId: string): Row<'sales'> | undefined {
  const sale = db.selectOne<Row<'sales'>>('SELECT * FROM sales WHERE id = ?', [saleId])
  if (!sale) return undefined
  const returned = db.selectOne<{ total: number }>(
    'SELECT coalesce(sum(total), 0) AS total FROM refunds WHERE sale_id = ?',
    [saleId],
  )
  // The larger figure wins: 20000 on the sale against refunds of 35000 gives 35000.
  return { ...sale, refunded_total: Math.max(sale.refunded_total, returned?.total ?? 0) }
}
