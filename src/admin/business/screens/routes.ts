/*
 * Maps two paths to screens whose code is loaded on demand.
 */
import type { RouteObject } from 'react-router'

export const profileRoutes: RouteObject[] = [
  { path: 'profil', lazy: () => import('./BusinessProfileScreen') },
  { path: 'pembayaran', lazy: () => import('./PaymentSettingsScreen') },
]
