import { loadBillInvoices } from '../../billing/invoices/invoice-rows'
import { issueInvoice, issueInvoices } from '../../billing/invoices/issue-invoices'
import { payFromCredit } from '../../billing/payments/pay-from-credit'
import type { StoreService } from '../../store/store-service'
import { KOS } from './kos-billing-app'

/** Sends bills on their way, paid already as far as their tenants have credit. */
export const issueBills = (store: StoreService, ids: readonly string[]): string[] =>
  store.db.transaction(() => paidFromCredit(store, issueInvoices(store, ids)))

/** One that somebody has looked at. */
export function issueBill(store: StoreService, id: string) {
  store.db.transaction(() => {
    issueInvoice(store, id)
    paidFromCredit(store, [id])
  })
}

function paidFromCredit(store: StoreService, ids: string[]) {
  const tenants = loadBillInvoices(store.db, ids).map(({ customer_id }) => customer_id)
  payFromCredit(store, KOS, tenants)
  return ids
}
