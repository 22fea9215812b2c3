/*
 * Adds the `printer` path, whose screen is loaded when first visited.
 */
import type { RouteObject } from 'react-router'

export const printerRoutes: RouteObject[] = [
  { path: 'printer', lazy: () => import('./PrinterScreen') },
]
