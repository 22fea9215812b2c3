/*
 * Exports no routes: spreading this list adds nothing.
 */
import type { RouteObject } from 'react-router'

export const profileRoutes: RouteObject[] = []
