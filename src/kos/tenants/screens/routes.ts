/*
 * Maps the tenant paths to screens loaded on first visit; adding and editing share one screen,
 * which tells them apart by the id.
 */
import type { RouteObject } from 'react-router'

export const tenantRoutes: RouteObject[] = [
  { path: 'penghuni', lazy: () => import('./TenantListScreen') },
  { path: 'penghuni/baru', lazy: () => import('./TenantFormScreen') },
  { path: 'penghuni/:id', lazy: () => import('./TenantDetailScreen') },
  { path: 'penghuni/:id/ubah', lazy: () => import('./TenantFormScreen') },
]
