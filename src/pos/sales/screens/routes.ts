/*
 * Gives the pages about sales their paths; the code of a page is loaded when it is visited.
 */
import type { RouteObject } from 'react-router'

export const saleRoutes: RouteObject[] = [
  { path: 'transaksi', lazy: () => import('./SalesHistoryScreen') },
  { path: 'transaksi/:id', lazy: () => import('./SaleDetailScreen') },
  { path: 'transaksi/:id/retur', lazy: () => import('../../returns/screens/SaleRefundScreen') },
]
