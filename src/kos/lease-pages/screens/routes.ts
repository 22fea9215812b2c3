/*
 * Loads the lease screens on demand; the fixed paths outrank `:id` whatever their order.
 */
import type { RouteObject } from 'react-router'

export const leaseRoutes: RouteObject[] = [
  { path: 'kontrak/pesan', lazy: () => import('./BookRoomScreen') },
  { path: 'kontrak/baru', lazy: () => import('./NewLeaseScreen') },
  { path: 'kontrak/:id', lazy: () => import('./LeaseDetailScreen') },
]
