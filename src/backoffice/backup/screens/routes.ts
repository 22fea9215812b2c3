import type { RouteObject } from 'react-router'

export const backupRoutes: RouteObject[] = [
  // A version that is too old still gives the data out.
  { path: 'cadangan', handle: { at: ['home', 'update'] }, lazy: () => import('./BackupScreen') },
]
