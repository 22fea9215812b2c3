/*
 * Ties the guest screens to their paths and loads each on its first visit; the router renders the
 * export named Component, so the screens must keep that name.
 */
import type { RouteObject } from 'react-router'

export const guestRoutes: RouteObject[] = [
  { path: 'kontrak/:id/tamu', lazy: () => import('./GuestStayFormScreen') },
  { path: 'tamu-tautan', lazy: () => import('./LinkGuestsScreen') },
]
