/*
 * Registers the profile page, loaded on demand, under the path that links use.
 */
import type { RouteObject } from 'react-router'
import { directoryProfilePath } from './paths'

export const directoryRoutes: RouteObject[] = [
  { path: directoryProfilePath(':id'), lazy: () => import('./DirectoryProfileScreen') },
]
