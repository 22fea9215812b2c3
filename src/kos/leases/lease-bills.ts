import type { StoreService } from '../../store/store-service'
import { invoiceCard, invoiceReviewItemOf } from '../billing/invoice-review-item'
import { type KosInvoiceRow, listKosInvoices } from '../billing/kos-invoices'

/** Newest first. */
export const listLeaseInvoices = (store: StoreService, leaseId: string): KosInvoiceRow[] =>
  listKosInvoices(store, { leaseId }).sort((a, b) => (a.invoice.period < b.invoice.period ? 1 : -1))

/** The newest bills of a lease, ready for the page of the lease or its room. */
export const leaseBillCards = (store: StoreService, leaseId: string, max = 6) =>
  listLeaseInvoices(store, leaseId)
    .slice(0, max)
    .map((row) => invoiceCard(invoiceReviewItemOf(store.db, row), { withPeriod: true }))
