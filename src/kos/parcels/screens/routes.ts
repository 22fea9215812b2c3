import type { RouteObject } from 'react-router'

export const parcelRoutes: RouteObject[] = [
  { path: 'paket', lazy: () => import('./ParcelListScreen') },
  { path: 'paket/baru', lazy: () => import('./ParcelIntakeScreen') },
  { path: 'pengaturan/paket', lazy: () => import('./ParcelSettingsScreen') },
]
