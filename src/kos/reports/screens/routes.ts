/*
 * Gives each report screen its path and loads its code only when the path is opened.
 */
import type { RouteObject } from 'react-router'

export const reportRoutes: RouteObject[] = [
  { path: 'laporan', lazy: () => import('./KosReportScreen') },
  { path: 'deposit', lazy: () => import('./HeldDepositsScreen') },
  { path: 'daftar-rt', lazy: () => import('./RtResidentsScreen') },
]
