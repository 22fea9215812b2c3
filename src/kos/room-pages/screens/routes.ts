/*
 * Ties the addresses of the room pages to their screens, each imported when first visited; React
 * Router renders the Component that the module exports.
 */
import type { RouteObject } from 'react-router'

/**
 * Order does not matter here: React Router ranks a fixed segment such as "tambah" above ":id".
 */
export const roomRoutes: RouteObject[] = [
  { path: 'kamar', lazy: () => import('./RoomBoardScreen') },
  { path: 'kamar/tambah', lazy: () => import('./AddRoomsScreen') },
  { path: 'kamar/lini-waktu', lazy: () => import('./RoomTimelineScreen') },
  { path: 'kamar/:id', lazy: () => import('./RoomDetailScreen') },
  { path: 'kamar/:id/ubah', lazy: () => import('./RoomFormScreen') },
]
