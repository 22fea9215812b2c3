/*
 * Maps the staff, role and activity paths to lazily imported screens; `baru` outranks `:id` in
 * react-router, so it isn't taken for an id.
 */
import type { RouteObject } from 'react-router'

export const staffRoutes: RouteObject[] = [
  { path: 'staf', lazy: () => import('./StaffListScreen') },
  { path: 'staf/baru', lazy: () => import('./StaffEditScreen') },
  { path: 'staf/:id', lazy: () => import('./StaffEditScreen') },
  { path: 'peran', lazy: () => import('./RoleListScreen') },
  { path: 'peran/baru', lazy: () => import('./RoleEditScreen') },
  { path: 'peran/:id', lazy: () => import('./RoleEditScreen') },
  { path: 'aktivitas', lazy: () => import('./AuditViewerScreen') },
]
