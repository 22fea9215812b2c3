/*
 * Maps the guardian paths to screens loaded on first visit; the router renders each module's
 * exported Component.
 */
import type { RouteObject } from 'react-router'

export const guardianRoutes: RouteObject[] = [
  { path: 'wali/:occupantId', lazy: () => import('./GuardianListScreen') },
  { path: 'wali/:occupantId/baru', lazy: () => import('./GuardianFormScreen') },
  { path: 'wali/:occupantId/persetujuan/:id', lazy: () => import('./GuardianConsentScreen') },
]
