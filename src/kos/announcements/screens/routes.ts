/*
 * Maps three paths to screens loaded on first visit; 'pengumuman/tulis' outranks 'pengumuman/:id'
 * in either order.
 */
import type { RouteObject } from 'react-router'

export const announcementRoutes: RouteObject[] = [
  { path: 'pengumuman', lazy: () => import('./AnnouncementListScreen') },
  { path: 'pengumuman/tulis', lazy: () => import('./AnnouncementFormScreen') },
  { path: 'pengumuman/:id', lazy: () => import('./AnnouncementDetailScreen') },
]
