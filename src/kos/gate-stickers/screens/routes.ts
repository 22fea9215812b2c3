/*
 * Maps the address of the sticker page to its lazily loaded screen.
 */
import type { RouteObject } from 'react-router'

export const stickerRoutes: RouteObject[] = [
  { path: 'stiker-kendaraan', lazy: () => import('./StickerScreen') },
]
