/*
 * Holds an empty route list, so it adds no screens.
 */
import type { RouteObject } from 'react-router'

export const branchRoutes: RouteObject[] = []
