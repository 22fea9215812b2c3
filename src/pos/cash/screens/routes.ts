/*
 * Registers the path `kas`; its module is imported only when visited.
 */
import type { RouteObject } from 'react-router'

export const cashRoutes: RouteObject[] = [{ path: 'kas', lazy: () => import('./ShiftScreen') }]
