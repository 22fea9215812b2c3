/*
 * Loads the fee list on demand, through its exported `Component`.
 */
import type { RouteObject } from 'react-router'

export const feeRoutes: RouteObject[] = [
  { path: 'biaya-lain', lazy: () => import('./FeeListScreen') },
]
