/*
 * Loads each screen on its first visit; React Router renders the module's exported `Component`.
 */
import type { RouteObject } from 'react-router'

export const facilityRoutes: RouteObject[] = [
  { path: 'fasilitas', lazy: () => import('./FacilityListScreen') },
  { path: 'fasilitas/:id', lazy: () => import('./FacilityDetailScreen') },
]
