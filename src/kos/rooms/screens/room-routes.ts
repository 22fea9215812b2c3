/*
 * Exports a list of routes that is empty.
 */
import type { RouteObject } from 'react-router'

export const roomRoutes: RouteObject[] = []
