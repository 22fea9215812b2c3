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

const [loadFrame, loadToday] = [() => import('./KosHomeScreen'), () => import('./TodayTab')]

/** While somebody fills in the form from which they go there. */
export function loadHome() {
  for (const load of [loadFrame, loadToday]) load().catch(() => {}) // told when it shows
}

export const homeRoutes: RouteObject[] = [
  {
    lazy: onceThereIsAStore(loadFrame),
    children: [
      { index: true, lazy: onceThereIsAStore(loadToday) },
      { path: homeTabs.rooms, lazy: () => import('./RoomsTab') },
      { path: homeTabs.bills, lazy: () => import('./BillsTab') },
      { path: homeTabs.more, lazy: () => import('./MoreTab') },
    ],
  },
  { path: 'masih-berjalan', lazy: () => import('./RunningItemsScreen') },
]
