/*
 * Turns a list of bill ids into rows for the sending queue, in the order of the ids, and counts
 * those that no longer exist.
 */
import type { StoreService } from '../../store/store-service'
import { rupiahText } from '../../values/money'
import { invoiceReviewItemOf } from './invoice-review-item'
import { listKosInvoices } from './kos-invoices'

export interface BillToSend {
  id: string
  number: string
  title: string
  details: string
  isSent: boolean
}

/** Bills on their way to their tenants. One that was deleted meanwhile holds up no other. */
export function billsToSend(store: StoreService, ids: readonly string[]) {
  store.requirePermission('services.operate')
  // Looked up by id, so the order in which the store lists the bills doesn't matter.
  const rows = new Map(listKosInvoices(store, { ids }).map((row) => [row.invoice.id, row]))
  const bills = ids.flatMap((id): BillToSend[] => {
    // An id without a row is dropped here and only shows up in the count: 5 ids of which 4 are
    // found give `missing` 1.
    const row = rows.get(id)
    if (!row) return []
    const { number, who, sentText, subtotalIdr } = invoiceReviewItemOf(store.db, row)
    return [
      {
        id,
        number,
        title: who,
        details: sentText ?? `${number} · ${rupiahText(subtotalIdr)}`,
        isSent: sentText !== null,
      },
    ]
  })
  return { bills, missing: ids.length - bills.length }
}
