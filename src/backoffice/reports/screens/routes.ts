/*
 * Loads the daily report page only when its path is opened.
 */
import type { RouteObject } from 'react-router'

export const dailyReportRoutes: RouteObject[] = [
  { path: 'pengaturan/laporan-harian', lazy: () => import('./DailyReportScreen') },
]
