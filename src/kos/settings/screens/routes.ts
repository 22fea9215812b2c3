import type { RouteObject } from 'react-router'

export const settingsRoutes: RouteObject[] = [
  { path: 'pengaturan', lazy: () => import('./SettingsScreen') },
  { path: 'pengaturan/sewa', lazy: () => import('./RentRulesScreen') },
]
