/*
 * Ties the ticket addresses to their screens, each fetched when its route is first visited; React
 * Router takes the export named Component from the module.
 */
import type { RouteObject } from 'react-router'

/**
 * The order does not matter: a fixed segment ranks above a parameter, so gangguan/lapor is not
 * taken for a ticket id.
 */
export const ticketRoutes: RouteObject[] = [
  { path: 'gangguan', lazy: () => import('./TicketListScreen') },
  { path: 'gangguan/lapor', lazy: () => import('./TicketReportScreen') },
  { path: 'pengaturan/gangguan', lazy: () => import('./TicketSettingsScreen') },
  { path: 'gangguan/:id', lazy: () => import('./TicketDetailScreen') },
]
