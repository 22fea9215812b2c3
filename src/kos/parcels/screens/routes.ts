/*
 * Ties the four parcel addresses to their screens, each loaded only when first visited; the router
 * prefers the fixed paket/baru over paket/:id.
 */
import type { RouteObject } from 'react-router'

export const parcelRoutes: RouteObject[] = [
  { path: 'paket', lazy: () => import('./ParcelListScreen') },
  { path: 'paket/baru', lazy: () => import('./ParcelIntakeScreen') },
  { path: 'paket/:id', lazy: () => import('./ParcelScreen') },
  { path: 'pengaturan/paket', lazy: () => import('./ParcelSettingsScreen') },
]
