/*
 * Takes bills from draft to issued, and records that one was checked or sent. Issuing one bill or
 * many ends in the same inner step, which expects bills that passed requireIssuable and runs
 * inside the caller's transaction. It writes the issue data first, then settles the planned lines,
 * recomputes amounts and status, and leaves an audit entry for each bill. Bills that aren't ready
 * are skipped when many are issued, while issuing a single one doesn't ask for the checks at all.
 */
import { laterThan, nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { changeRowInPlace, updateRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { syncDeviceCode } from '../../store/sync-settings'
import { AppError } from '../../values/app-error'
import { daysBetween } from '../../values/days'
import { requireBillingPermission } from '../billing-apps'
import {
  type BillInvoice,
  type InvoiceLine,
  linesByInvoice,
  loadBillInvoice,
  loadBillInvoices,
} from './invoice-rows'
import { isIssuedStatus, recomputeInvoiceStatuses } from './invoice-status'
import { editedDevices, invoiceChecks } from './invoice-view'

/** Whoever issues a bill by itself has seen what there was to check. */
export function issueInvoice(store: StoreService, id: string) {
  store.db.transaction(() => issue(store, [unissuedInvoice(store, id)]))
}

/** All or none of those that are ready; returns their ids. */
export const issueInvoices = (store: StoreService, ids: readonly string[]) =>
  issueReady(store, ids, 'services.manage')

/** Money for a bill that is ready sends it on its way, whoever takes it. */
export const issueWithPayment = (store: StoreService, ids: readonly string[]) =>
  issueReady(store, ids, 'sales.checkout')

type MayIssue = 'services.manage' | 'sales.checkout'

function issueReady(store: StoreService, ids: readonly string[], permission: MayIssue): string[] {
  const { db } = store
  return db.transaction(() => {
    // loadBillInvoices gives back a row for each id asked for, so a repeated id would be issued
    // and audited twice. An id that isn't found throws.
    const invoices = loadBillInvoices(db, [...new Set(ids)])
    // Bills issued earlier are dropped here, because requireIssuable would throw on them and stop
    // the others.
    const unissued = invoices.filter(({ status }) => !isIssuedStatus(status))
    const lines = linesByInvoice(db, idsOf(unissued))
    const ready = unissued.filter(
      (invoice) => invoiceChecks(invoice, lines.get(invoice.id) ?? []).length === 0,
    )
    // All are tested before the first is written. A bill still stored as WAITING_METER whose lines
    // give no check gets this far and makes the whole call fail.
    for (const invoice of ready) requireIssuable(store, invoice, permission)
    issue(store, ready)
    return idsOf(ready)
  })
}

const idsOf = (invoices: readonly BillInvoice[]) => invoices.map(({ id }) => id)

function issue(store: StoreService, invoices: readonly BillInvoice[]) {
  const { db, session } = store
  const issued = { status: 'ISSUED', issued_at: nowIso(), issued_by: session.userId }
  const today = businessToday(db)
  for (const invoice of invoices) {
    const { due_on, grace_days } = invoice
    // Nobody can pay a bill before they have it.
    const late = Math.max(0, daysBetween(due_on, today))
    // The days lost before issuing are added to the grace period: due on the 10th with 2 days of
    // grace and issued on the 13th, a bill gets 3 + 2 = 5. Issued before the due date it adds 0,
    // so the grace never shrinks.
    const changes = { ...issued, grace_days: (grace_days ?? 0) + late }
    changeRowInPlace(db, 'bill_invoices', invoice, changes)
  }
  if (syncDeviceCode(db)) settlePlannedLines(db, idsOf(invoices))
  // Must follow the status change, since invoiceTotals leaves an unissued status as it is. A bill
  // with nothing due turns from ISSUED to PAID at once, and payments already on it count as well.
  recomputeInvoiceStatuses(db, idsOf(invoices))
  for (const { id, number } of invoices) {
    writeAudit(store, 'BILL_ISSUE', 'bill_invoices', id, { number })
  }
}

/**
 * Their version tells other phones that the tenant has these lines: one that still holds the draft may
 * plan others, and send them later.
 */
function settlePlannedLines(db: LocalDb, ids: readonly string[]) {
  // Only planned lines are touched. There is no filter on deleted_at, so removed ones get a new
  // version too.
  const lines = db.select<InvoiceLine>(
    `SELECT * FROM bill_invoice_lines
     WHERE source = 'AUTO' AND invoice_id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(ids)],
  )
  for (const { id, version, updated_at } of lines) {
    // A missing version counts as 1, so such a line goes to 2.
    const settled = { version: (version ?? 1) + 1, updated_at: laterThan(updated_at) }
    updateRow(db, 'bill_invoice_lines', settled, 'id = ?', [id])
  }
}

/**
 * Makes a draft READY, after which invoiceChecks reports only waiting lines. A bill that waits for
 * its meter or was issued already is refused by unissuedInvoice.
 */
export function markInvoiceChecked(store: StoreService, id: string) {
  const { db } = store
  db.transaction(() => {
    const invoice = unissuedInvoice(store, id)
    changeRowInPlace(db, 'bill_invoices', invoice, { status: 'READY', edited_devices_json: null })
    // The column has been cleared by now, so the devices are read from the row loaded above and
    // kept in the audit entry.
    const before = { devices: editedDevices(invoice) }
    writeAudit(store, 'BILL_CHECKED', 'bill_invoices', id, null, { before })
  })
}

function unissuedInvoice(store: StoreService, id: string): BillInvoice {
  const invoice = loadBillInvoice(store.db, id)
  requireIssuable(store, invoice)
  return invoice
}

/**
 * The permission is tested before the status, and an app that isn't registered throws first of
 * all. WAITING_METER needs its own test because isIssuedStatus counts it as unissued; a VOID bill
 * counts as issued and is refused too.
 */
function requireIssuable(
  store: StoreService,
  { app, status }: BillInvoice,
  permission: MayIssue = 'services.manage',
) {
  requireBillingPermission(store, app, permission)
  if (status === 'WAITING_METER') {
    throw new AppError('INVALID', 'Isi angka meteran dulu sebelum tagihan diterbitkan')
  }
  if (isIssuedStatus(status)) throw new AppError('INVALID', 'Tagihan ini sudah terbit')
}

/** After the chat was opened; sent once more, the later time counts. */
export function markInvoiceSent(store: StoreService, id: string) {
  const { db } = store
  // The status isn't tested here: the sent time is stored for any bill, but shows only while its
  // status is ISSUED.
  const invoice = loadBillInvoice(db, id)
  requireBillingPermission(store, invoice.app, 'services.operate')
  const sent = { sent_at: nowIso(), sent_by_device: syncDeviceCode(db) ?? '' }
  changeRowInPlace(db, 'bill_invoices', invoice, sent)
}
