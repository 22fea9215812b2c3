/*
 * Maps the addresses below `pos-jaga` to their screens, as children of one parent route. Modules
 * load when their route is visited, and must export what the router reads from a lazy route, such
 * as `Component`.
 */
import type { RouteObject } from 'react-router'

/** Under one frame, which keeps the look of the night and hears the scanner. */
export const guardPostRoutes: RouteObject[] = [
  {
    path: 'pos-jaga',
    lazy: () => import('./PostFrame'),
    children: [
      { index: true, lazy: () => import('./GuardPostScreen') },
      { path: 'riwayat', lazy: () => import('../../gate-log/screens/GateDayLogScreen') },
      { path: 'tugas', lazy: () => import('../../guardians/screens/GuardTasksScreen') },
      { path: 'tamu', lazy: () => import('../../gate-pages/screens/GuestVisitsScreen') },
      { path: 'tamu/masuk', lazy: () => import('../../gate-pages/screens/GuestEntryScreen') },
      { path: 'terlewat', lazy: () => import('../../gate-pages/screens/LateEntryScreen') },
    ],
  },
]
