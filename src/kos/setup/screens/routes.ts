/*
 * Adds the setup page at atur-kos, loaded on demand.
 */
import type { RouteObject } from 'react-router'

export const setupRoutes: RouteObject[] = [
  { path: 'atur-kos', lazy: () => import('./KosSetupWizardScreen') },
]
