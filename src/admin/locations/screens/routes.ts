/*
 * Loads the location screens on demand; a new and an existing location share one form.
 */
import type { RouteObject } from 'react-router'

export const locationRoutes: RouteObject[] = [
  { path: 'cabang', lazy: () => import('./LocationListScreen') },
  { path: 'cabang/baru', lazy: () => import('./LocationFormScreen') },
  { path: 'cabang/:id', lazy: () => import('./LocationFormScreen') },
]
