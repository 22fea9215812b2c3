/*
 * Maps the paths of requests and transfer proofs to screens that load on demand.
 */
import type { RouteObject } from 'react-router'

export const linkRoutes: RouteObject[] = [
  { path: 'permintaan', lazy: () => import('./LinkInboxScreen') },
  { path: 'bukti-transfer', lazy: () => import('./TransferProofListScreen') },
  { path: 'bukti-transfer/:id', lazy: () => import('./TransferProofScreen') },
]
