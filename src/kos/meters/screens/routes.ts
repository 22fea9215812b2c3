/*
 * Maps paths to screens loaded on demand; their modules must export Component, the name React
 * Router expects.
 */
import type { RouteObject } from 'react-router'

export const meterRoutes: RouteObject[] = [
  { path: 'meteran', lazy: () => import('./MeterRoundScreen') },
  { path: 'kamar/:id/meteran/:meter', lazy: () => import('./RoomMeterScreen') },
  { path: 'kontrak/:id/ganti-cara', lazy: () => import('./UtilityModeChangeScreen') },
]
