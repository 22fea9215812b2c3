/*
 * An empty list of routes, typed for the router.
 */
import type { RouteObject } from 'react-router'

export const staffRoutes: RouteObject[] = []
