/*
 * Holds an empty list of routes.
 */
import type { RouteObject } from 'react-router'

export const typeRoutes: RouteObject[] = []
