/*
 * Maps the settings paths to their screens, each loaded only when its route is first needed.
 */
import type { RouteObject } from 'react-router'

/**
 * React Router takes the export named Component from a lazily loaded module, which is why the
 * screens use that name.
 */
export const settingsRoutes: RouteObject[] = [
  { path: 'pengaturan', lazy: () => import('./SettingsScreen') },
  { path: 'pengaturan/sewa', lazy: () => import('./RentRulesScreen') },
  { path: 'pengaturan/tagihan', lazy: () => import('./BillingSettingsScreen') },
  { path: 'pengaturan/teks-wa', lazy: () => import('./WaTextsScreen') },
  { path: 'pengaturan/aturan-kos', lazy: () => import('./HouseRulesScreen') },
  { path: 'pengaturan/info-darurat', lazy: () => import('./EmergencyInfoScreen') },
]
