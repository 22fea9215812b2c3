import type { LocalDb } from '../../db/local-db'
import type { StoreService } from '../../store/store-service'
import { invoiceCard, invoiceReviewItemOf } from '../billing/invoice-review-item'
import { type KosInvoiceRow, listKosInvoices, openFineOf } from '../billing/kos-invoices'

/** Newest first. */
export const listLeaseInvoices = (store: StoreService, leaseId: string): KosInvoiceRow[] =>
  listKosInvoices(store, { leaseId }).sort((a, b) => (a.invoice.period < b.invoice.period ? 1 : -1))

/** The newest bills of a lease, ready for the page of the lease or its room. */
export const leaseBillCards = (store: StoreService, leaseId: string, max = 6) =>
  billCardsOf(store.db, listLeaseInvoices(store, leaseId).slice(0, max))

export const billCardsOf = (db: LocalDb, invoices: readonly KosInvoiceRow[]) =>
  invoices.map((row) => invoiceCard(invoiceReviewItemOf(db, row), { withPeriod: true }))

/** The oldest open one of bills that come newest first, mere fines last; null: none, or not for this person to take. */
export function payableBillId(store: StoreService, invoices: readonly KosInvoiceRow[]) {
  const open = invoices.filter(
    ({ invoice: { status } }) => status === 'ISSUED' || status === 'PART',
  )
  const bill = open.findLast((row) => !openFineOf(row)) ?? open.at(-1)
  return (store.hasPermission('sales.checkout') && bill?.invoice.id) || null
}
