/*
 * Ties the path to the vendor screen, whose code is loaded only when needed.
 */
import type { RouteObject } from 'react-router'

export const vendorRoutes: RouteObject[] = [
  { path: 'teknisi', lazy: () => import('./VendorListScreen') },
]
