/*
 * Loads the payment proof screen only when its route is opened.
 */
import type { RouteObject } from 'react-router'

export const paymentProofRoutes: RouteObject[] = [
  { path: 'bukti-bayar/:id', lazy: () => import('./PaymentProofScreen') },
]
