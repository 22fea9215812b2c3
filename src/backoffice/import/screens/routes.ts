/*
 * Ties the import paths to screens whose code is loaded when a route is matched.
 */
import type { RouteObject } from 'react-router'

export const dataImportRoutes: RouteObject[] = [
  { path: 'impor', lazy: () => import('./ImportScreen') },
  { path: 'impor/panduan/:kind', lazy: () => import('./ImportGuideScreen') },
  { path: 'impor/pindah', lazy: () => import('./ImportMigrationScreen') },
]
