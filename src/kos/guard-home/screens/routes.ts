/*
 * Loads the plate screen's code when its path is opened.
 */
import type { RouteObject } from 'react-router'

export const guardHomeRoutes: RouteObject[] = [
  { path: 'cari-plat', lazy: () => import('./PlateAndGuestsScreen') },
]
