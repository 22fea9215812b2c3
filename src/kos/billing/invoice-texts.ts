import { billingPayInfo } from '../../billing/billing-settings'
import { listInvoiceLines } from '../../billing/invoices/invoice-rows'
import { invoiceDueDateText, invoicePeriodText } from '../../billing/invoices/invoice-view'
import type { LocalDb } from '../../db/local-db'
import type { StoreService } from '../../store/store-service'
import { rupiahText } from '../../values/money'
import { leaseTenantLink } from '../messages/tenant-link'
import { NO_ACCOUNT } from '../messages/wa-templates'
import type { KosInvoiceRow } from './kos-invoices'

/** What a bill fills into the chat texts about it. */
export function invoiceTemplateValues(store: StoreService, row: KosInvoiceRow) {
  const { db } = store
  const { invoice, balanceIdr, pendingLateFeeIdr } = row
  return {
    nama: row.tenantName,
    kamar: row.unitCode,
    periode: invoicePeriodText(invoice),
    rincian: invoiceLinesText(db, invoice.id),
    total: rupiahText(invoice.subtotal_idr),
    sisa: rupiahText(balanceIdr + pendingLateFeeIdr),
    jatuh_tempo: invoiceDueDateText(invoice.due_on),
    rekening: paymentAccountText(db),
    tautan: leaseTenantLink(store, row.leaseId),
  }
}

/** Of two payments that look like one; whoever brings two months on one day may mean both. */
export const sameAmountText = (isForNext: boolean) =>
  `pembayaran sama besar dalam 24 jam${isForNext ? ', satu untuk tagihan berikutnya' : ''}.`

/** "Sewa 1 bulan: Rp1.000.000", one line for each that costs or saves something. */
export const invoiceLinesText = (db: LocalDb, invoiceId: string) =>
  listInvoiceLines(db, invoiceId)
    .filter(({ amount_idr }) => amount_idr !== 0)
    .map(({ label, amount_idr }) => `${label}: ${rupiahText(amount_idr)}`)
    .join('\n')

/** "Bank Satu 1234567890 a.n. Sari Dewi · QRIS di meja jaga", or "-" */
export function paymentAccountText(db: LocalDb) {
  const { bank, account, holder, qris } = billingPayInfo(db)
  const transfer = [bank, account].filter(Boolean).join(' ')
  const toHolder = transfer && holder ? ` a.n. ${holder}` : ''
  return [transfer + toHolder, qris].filter(Boolean).join(' · ') || NO_ACCOUNT
}
