/*
 * Registers the gate settings page, whose code loads when it is opened.
 */
import type { RouteObject } from 'react-router'

export const gateRoutes: RouteObject[] = [
  { path: 'pengaturan/buku-keluar-masuk', lazy: () => import('./GateSettingsScreen') },
]
