/*
 * Loads the room-type screens on demand; 'baru' wins over ':id' because React Router ranks fixed
 * segments above parameters.
 */
import type { RouteObject } from 'react-router'

export const typeRoutes: RouteObject[] = [
  { path: 'jenis-kamar', lazy: () => import('./UnitTypesScreen') },
  { path: 'jenis-kamar/baru', lazy: () => import('./UnitTypeFormScreen') },
  { path: 'jenis-kamar/:id', lazy: () => import('./UnitTypeFormScreen') },
]
