/*
 * Loads the settlement screen only when its route is opened.
 */
import type { RouteObject } from 'react-router'

export const moveOutRoutes: RouteObject[] = [
  { path: 'kontrak/:id/keluar', lazy: () => import('./MoveOutSettlementScreen') },
]
