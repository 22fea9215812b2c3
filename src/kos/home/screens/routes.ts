import { createElement, lazy } from 'react'
import type { RouteObject } from 'react-router'
import { isStoreNoted } from '../../../platform/store-traces'
import { firstScreenShown } from '../../../ui/first-screen-shown'
import { homeTabs } from './home-tabs'

type Load = () => Promise<{ Component: () => React.ReactNode }>

/**
 * A new phone is welcomed first: there the home is fetched only when it shows. On all others it loads
 * while somebody signs in.
 */
const onceThereIsAStore =
  (load: Load): Load =>
  async () => {
    if (isStoreNoted()) return firstScreenShown.then(load)
    const Later = lazy(async () => ({ default: (await load()).Component }))
    return { Component: () => createElement(Later) }
  }

export const homeRoutes: RouteObject[] = [
  {
    lazy: onceThereIsAStore(() => import('./KosHomeScreen')),
    children: [
      { index: true, lazy: onceThereIsAStore(() => import('./TodayTab')) },
      { path: homeTabs.rooms, lazy: () => import('./RoomsTab') },
      { path: homeTabs.bills, lazy: () => import('./BillsTab') },
      { path: homeTabs.more, lazy: () => import('./MoreTab') },
    ],
  },
  { path: 'masih-berjalan', lazy: () => import('./RunningItemsScreen') },
]
