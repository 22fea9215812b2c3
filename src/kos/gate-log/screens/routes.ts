/*
 * Loads the report screen on demand; the router takes its exported Component.
 */
import type { RouteObject } from 'react-router'

export const gateLogRoutes: RouteObject[] = [
  { path: 'laporan/buku-keluar-masuk', lazy: () => import('./GateReportScreen') },
]
