import type { RouteObject } from 'react-router'
import { homeTabs } from './home-tabs'

export const homeRoutes: RouteObject[] = [
  {
    lazy: () => import('./KosHomeScreen'),
    children: [
      { index: true, lazy: () => import('./TodayTab') },
      { path: homeTabs.rooms, lazy: () => import('./RoomsTab') },
      { path: homeTabs.bills, lazy: () => import('./BillsTab') },
      { path: homeTabs.more, lazy: () => import('./MoreTab') },
    ],
  },
  { path: 'masih-berjalan', lazy: () => import('./RunningItemsScreen') },
]
