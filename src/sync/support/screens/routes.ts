/*
 * Maps the support paths to their screens, each imported when its route is needed, and takes the
 * paths from `supportPaths` so that links and routes agree.
 */
import type { RouteObject } from 'react-router'
import { supportPaths } from './support-paths'

export const supportRoutes: RouteObject[] = [
  { path: supportPaths.help, lazy: () => import('./HelpScreen') },
  {
    path: supportPaths.newReport,
    // Problems also come before anybody has signed in.
    handle: { at: ['welcome', 'branch', 'sign-in', 'home'] },
    lazy: () => import('./ReportFormScreen'),
  },
  { path: supportPaths.reports, lazy: () => import('./ReportListScreen') },
  { path: `${supportPaths.reports}/:key`, lazy: () => import('./ReportScreen') },
]
