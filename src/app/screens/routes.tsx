import { createBrowserRouter, type RouteObject } from 'react-router'
import { branchRoutes } from '../../admin/screens/branch-routes'
import { profileRoutes } from '../../admin/screens/profile-routes'
import { staffRoutes } from '../../admin/screens/staff-routes'
import { roomRoutes } from '../../kos/rooms/screens/room-routes'
import { typeRoutes } from '../../kos/rooms/screens/type-routes'
import { FirstScreenGate, type PageHandle } from './FirstScreenGate'
import { PageErrorScreen } from './PageErrorScreen'

/** Every page loads when it is opened; after the first visit all of them are on the phone. */
const pages: RouteObject[] = [
  { index: true, lazy: () => import('../../kos/home/screens/KosHomeScreen') },
  {
    path: 'toko-baru',
    handle: { at: 'welcome' } satisfies PageHandle,
    lazy: () => import('../../admin/screens/StoreSetupScreen'),
  },
  ...staffRoutes,
  ...branchRoutes,
  ...profileRoutes,
  ...roomRoutes,
  ...typeRoutes,
  ...(import.meta.env.DEV
    ? [{ path: 'galeri', lazy: () => import('../../ui/gallery/Gallery') }]
    : []),
]

export const router = createBrowserRouter([
  {
    path: '/',
    Component: FirstScreenGate,
    ErrorBoundary: PageErrorScreen,
    HydrateFallback: () => null,
    children: pages,
  },
])
