/*
 * React Router needs the lazily loaded screen's export named Component.
 */
import type { RouteObject } from 'react-router'

export const staffJobRoutes: RouteObject[] = [
  { path: 'jabatan-petugas', lazy: () => import('./StaffJobsScreen') },
]
