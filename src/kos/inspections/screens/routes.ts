/*
 * Loads the screen of one check only when its path is visited.
 */
import type { RouteObject } from 'react-router'

export const inspectionRoutes: RouteObject[] = [
  { path: 'cek-kondisi/:id', lazy: () => import('./InspectionScreen') },
]
