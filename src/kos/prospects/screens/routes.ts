/*
 * Loads the prospect screens when they are first visited; adding and changing share one form, told
 * apart by :id.
 */
import type { RouteObject } from 'react-router'

export const prospectRoutes: RouteObject[] = [
  { path: 'calon', lazy: () => import('./ProspectListScreen') },
  { path: 'calon/baru', lazy: () => import('./ProspectFormScreen') },
  { path: 'calon/:id/ubah', lazy: () => import('./ProspectFormScreen') },
]
