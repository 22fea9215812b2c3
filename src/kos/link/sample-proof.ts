import { hoursAgo } from '../../db/clock'
import type { StoreService } from '../../store/store-service'
import { listKosInvoices } from '../billing/kos-invoices'
import { addRequest } from './sample-requests'

/** A tenant says that the rent was sent, and somebody has to look at the bank account. */
export function seedSampleProof(store: StoreService, leaseId: string) {
  const [bill] = listKosInvoices(store, { leaseId, statuses: ['ISSUED'] })
  if (!bill) return
  const { invoice, balanceIdr: amount } = bill
  hoursAgo(2, () =>
    addRequest(store.db, leaseId, 'BUKTI', { invoiceId: invoice.id, amount, note: 'Dari BCA' }),
  )
}
