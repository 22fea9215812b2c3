import type { LocalDb } from '../../db/local-db'
import type { StoreService } from '../../store/store-service'
import { rupiahText } from '../../values/money'
import { invoiceTemplateValues } from '../messages/invoice-texts'
import { billingWaTemplate, fillWaTemplate } from '../messages/wa-templates'
import { invoiceReviewItemOf } from './invoice-review-item'
import { type KosInvoiceRow, kosInvoiceById, listKosInvoices } from './kos-invoices'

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
  const rows = new Map(listKosInvoices(store, { ids }).map((row) => [row.invoice.id, row]))
  const bills = ids.flatMap((id): BillToSend[] => {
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

/** What the tenant is written, with their number if this person may see it. */
export function billMessage(store: StoreService, id: string) {
  store.requirePermission('services.operate')
  const row = kosInvoiceById(store, id)
  return { phone: row.tenantPhone, text: invoiceWaText(store.db, row) }
}

/** Who got the bill before and meets other amounts on it now is told so. */
export function invoiceWaText(db: LocalDb, row: KosInvoiceRow) {
  const { rev, sent_at } = row.invoice
  const template = billingWaTemplate(db, sent_at && (rev ?? 0) >= 1 ? 'billUpdated' : 'bill')
  return fillWaTemplate(template, invoiceTemplateValues(db, row))
}
