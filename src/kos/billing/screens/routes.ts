/*
 * Maps the billing addresses to their screens, each loaded on its first visit.
 */
import type { RouteObject } from 'react-router'

/**
 * The router renders the export named `Component` of a lazily loaded module, so screens have to
 * keep that name. Fixed paths such as `tagihan/kirim` win over `tagihan/:id` whatever their order
 * here.
 */
export const billRoutes: RouteObject[] = [
  { path: 'tagihan', lazy: () => import('./BillsMonthScreen') },
  { path: 'tagihan/kirim', lazy: () => import('./SendBillsScreen') },
  { path: 'tagihan/belum-bayar', lazy: () => import('./UnpaidBillsScreen') },
  { path: 'tagihan/:id', lazy: () => import('./BillDetailScreen') },
  { path: 'tagihan/:id/bayar', lazy: () => import('./PayBillsScreen') },
  { path: 'kas', lazy: () => import('./KosShiftScreen') },
  { path: 'kelebihan-bayar', lazy: () => import('./OldOverpaymentsScreen') },
  { path: 'terima-bayar', lazy: () => import('./PayBillsScreen') },
]
