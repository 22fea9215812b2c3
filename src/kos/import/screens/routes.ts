/*
 * Gives the router the import screen, loaded when its path is opened.
 */
import type { RouteObject } from 'react-router'

export const importRoutes: RouteObject[] = [
  { path: 'pengaturan/impor', lazy: () => import('./KosImportScreen') },
]
