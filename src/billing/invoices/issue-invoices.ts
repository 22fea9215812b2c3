import { nowIso } from '../../db/clock'
import { changeRowInPlace } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { syncDeviceCode } from '../../store/sync-settings'
import { AppError } from '../../values/app-error'
import { requireBillingPermission } from '../billing-apps'
import { type BillInvoice, listInvoiceLines, loadBillInvoice } from './invoice-rows'
import { isIssuedStatus, recomputeInvoiceStatus } from './invoice-status'
import { editedDevices, invoiceChecks } from './invoice-view'

/** Whoever issues a bill by itself has seen what there was to check. */
export function issueInvoice(store: StoreService, id: string) {
  const { db, session } = store
  db.transaction(() => {
    const invoice = unissuedInvoice(store, id)
    const issued = { status: 'ISSUED', issued_at: nowIso(), issued_by: session.userId }
    changeRowInPlace(db, 'bill_invoices', invoice, issued)
    recomputeInvoiceStatus(db, id)
    writeAudit(store, 'BILL_ISSUE', 'bill_invoices', id, { number: invoice.number })
  })
}

/** All or none of those that are ready; returns their ids. */
export function issueInvoices(store: StoreService, ids: readonly string[]): string[] {
  const { db } = store
  const isReady = (id: string) => {
    const invoice = loadBillInvoice(db, id)
    return (
      !isIssuedStatus(invoice.status) &&
      invoiceChecks(invoice, listInvoiceLines(db, id)).length === 0
    )
  }
  return db.transaction(() =>
    [...new Set(ids)].filter((id) => {
      if (!isReady(id)) return false
      issueInvoice(store, id)
      return true
    }),
  )
}

export function markInvoiceChecked(store: StoreService, id: string) {
  const { db } = store
  db.transaction(() => {
    const invoice = unissuedInvoice(store, id)
    changeRowInPlace(db, 'bill_invoices', invoice, { status: 'READY', edited_devices_json: null })
    const before = { devices: editedDevices(invoice) }
    writeAudit(store, 'BILL_CHECKED', 'bill_invoices', id, null, { before })
  })
}

function unissuedInvoice(store: StoreService, id: string): BillInvoice {
  const invoice = loadBillInvoice(store.db, id)
  requireBillingPermission(store, invoice.app, 'services.manage')
  if (invoice.status === 'WAITING_METER') {
    throw new AppError('INVALID', 'Isi angka meteran dulu sebelum tagihan diterbitkan')
  }
  if (isIssuedStatus(invoice.status)) throw new AppError('INVALID', 'Tagihan ini sudah terbit')
  return invoice
}

/** After the chat was opened; sent once more, the later time counts. */
export function markInvoiceSent(store: StoreService, id: string) {
  const { db } = store
  const invoice = loadBillInvoice(db, id)
  requireBillingPermission(store, invoice.app, 'services.operate')
  const sent = { sent_at: nowIso(), sent_by_device: syncDeviceCode(db) ?? '' }
  changeRowInPlace(db, 'bill_invoices', invoice, sent)
}
