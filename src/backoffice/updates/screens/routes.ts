/*
 * Loads the update screen's module only when `pembaruan` is opened.
 */
import type { RouteObject } from 'react-router'

export const updateRoutes: RouteObject[] = [
  { path: 'pembaruan', handle: { at: ['home', 'update'] }, lazy: () => import('./UpdateScreen') },
]
