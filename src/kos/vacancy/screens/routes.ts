/*
 * Loads the code of the vacancy screen only when its path is opened.
 */
import type { RouteObject } from 'react-router'

export const vacancyRoutes: RouteObject[] = [
  { path: 'kamar-kosong', lazy: () => import('./VacancyPageScreen') },
]
