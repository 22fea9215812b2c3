/*
 * Maps the paths of the gate pages to their screens, each loaded only when its route is visited.
 */
import type { RouteObject } from 'react-router'

export const gateRoutes: RouteObject[] = [
  { path: 'pengaturan/buku-keluar-masuk', lazy: () => import('./GateSettingsScreen') },
  { path: 'pos-jaga/tamu', lazy: () => import('./GuestVisitsScreen') },
  { path: 'pos-jaga/tamu/masuk', lazy: () => import('./GuestEntryScreen') },
  { path: 'pos-jaga/terlewat', lazy: () => import('./LateEntryScreen') },
]
