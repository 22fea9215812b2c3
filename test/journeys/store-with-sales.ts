/*
 * Builds a sales history by copying one sale 5,000 times, and adds a paid bill, a part-paid sale
 * and a plain sale after it.
 */
import { createCustomer } from '../../src/backoffice/customers/customers'
import { issueBills, pay } from '../bills'
import { addBilledLease } from '../leases'
import { copySale } from '../many-sales'
import { addRoom } from '../rooms'
import { sell } from '../sales'
import type { TestApp } from '../store'

/** Some sales of today, one of them for a tenant's bill, and many older ones. */
export function storeWithSales(store: TestApp) {
  const customerId = createCustomer(store.app.store(), { name: 'Rina Amelia', phone: null })
  const { saleId } = sell(store, { prices: [12_000, 8000] })
  copySale(store.db, saleId, 5000)
  const { scheduleId } = addBilledLease(store, addRoom(store), { start_on: '2026-01-01' })
  // Only the first of the issued bills is paid.
  pay(store, { invoiceIds: issueBills(store, scheduleId).slice(0, 1) })
  // The goods cost 75,000 and 65,000 is paid in two ways. The customer still owes 10,000, which is
  // why allowPartial is needed.
  sell(store, {
    customerId,
    prices: [50_000, 25_000],
    payments: [
      { method: 'CASH', amount: 25_000 },
      { method: 'TRANSFER', amount: 40_000 },
    ],
    allowPartial: true,
  })
  sell(store, { prices: [35_000] })
}
