import { nowIso } from '../../db/clock'
import { newId } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { changeRowInPlace, insertRow, requireRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { syncDeviceCode } from '../../store/sync-settings'
import { AppError } from '../../values/app-error'
import { readJsonList } from '../../values/json'
import { rupiahText } from '../../values/money'
import { requireBillingPermission } from '../billing-apps'
import { billingConfig } from '../billing-settings'
import { type BillInvoice, loadBillInvoice } from '../invoices/invoice-rows'
import { isIssuedStatus, recomputeInvoiceStatus } from '../invoices/invoice-status'
import { parseAllocJson } from '../invoices/payment-record'
import { lowerLateFeeLine } from './late-fee-line'
import { creditOverpaid } from './overpaid-bill'

export interface NewInvoiceLine {
  invoiceId: string
  /** Below 0 for DISCOUNT and CORRECTION, above it for all others. */
  amountIdr: number
  kind: string
  label: string
  /** Left out: the kind. */
  code?: string
  note?: string
}

/** A line that the plan doesn't know; returns its id. */
export function addInvoiceLine(store: StoreService, line: NewInvoiceLine): string {
  return store.db.transaction(() => {
    const invoice = invoiceToChange(store, line.invoiceId, 'services.manage')
    requireOpen(invoice)
    requireCovered(invoice, line)
    const id = writeInvoiceLine(store, invoice, line)
    settleChange(store, invoice)
    return id
  })
}

/**
 * The same on any bill, also one that was paid. Who calls it brings the bill in line afterwards, and gives
 * the id where another phone may write the same line.
 */
export function writeInvoiceLine(
  store: StoreService,
  invoice: BillInvoice,
  line: NewInvoiceLine,
  id: string = newId(),
) {
  const { db } = store
  const { kind, code = kind, amountIdr: amount, note = null } = line
  const label = line.label.trim()
  checkLine({ kind, label, amount })
  const now = nowIso()
  insertRow(db, 'bill_invoice_lines', {
    id,
    invoice_id: invoice.id,
    kind,
    code,
    label,
    unit_price_idr: amount,
    amount_idr: amount,
    source: 'MANUAL',
    sort: nextSort(db, invoice.id),
    created_at: now,
    updated_at: now,
  })
  markInvoiceEdited(db, invoice)
  const after = { kind, label, amount }
  writeAudit(store, 'BILL_LINE_ADD', 'bill_invoices', invoice.id, after, { note })
  return id
}

const lineKinds = new Map<string, number>(
  billingConfig.lineKinds.map((kind) => [kind.code, kind.allocOrder]),
)

function checkLine({ kind, label, amount }: { kind: string; label: string; amount: number }) {
  const order = lineKinds.get(kind)
  const isReducing = order !== undefined && order < 0
  const problem =
    (order === undefined && 'Jenis baris tidak dikenal') ||
    ((!Number.isSafeInteger(amount) || amount === 0 || amount < 0 !== isReducing) &&
      'Nominal baris tidak valid') ||
    ((!label || label.length > 120) && 'Nama baris wajib diisi (maksimal 120 huruf)')
  if (problem) throw new AppError('INVALID', problem)
}

/** Deleted lines count: no place is given twice. */
const nextSort = (db: LocalDb, invoiceId: string) =>
  db.selectOne<{ next: number }>(
    'SELECT coalesce(max(sort), 0) + 1 AS next FROM bill_invoice_lines WHERE invoice_id = ?',
    [invoiceId],
  )!.next

export function removeInvoiceLine(store: StoreService, lineId: string, reason: string) {
  const { db } = store
  db.transaction(() => {
    const line = requireRow(db, 'bill_invoice_lines', lineId, 'Baris tagihan')
    const invoice = invoiceToChange(store, line.invoice_id, 'services.manage')
    if (line.source !== 'MANUAL') {
      throw new AppError(
        'INVALID',
        'Baris ini dihitung otomatis. Ubah kontrak atau angka meterannya.',
      )
    }
    // A discount of the whole bill makes it paid, though nobody has paid anything.
    if (invoice.status !== 'PAID' || invoice.paid_idr > 0) requireOpen(invoice)
    if (line.amount_idr > Math.max(0, invoice.subtotal_idr)) {
      throw new AppError('INVALID', 'Hapus dulu potongannya: tagihan ini jadi di bawah nol')
    }
    changeRowInPlace(db, 'bill_invoice_lines', line, { deleted_at: nowIso() })
    markInvoiceEdited(db, invoice)
    settleChange(store, invoice)
    const before = { kind: line.kind, label: line.label, amount: line.amount_idr }
    const note = reason.trim() || null
    writeAudit(store, 'BILL_LINE_REMOVE', 'bill_invoices', invoice.id, null, { before, note })
  })
}

/** Takes an amount off the late fee, also where the fee stands on the bill or was paid already. */
export function waiveLateFee(
  store: StoreService,
  invoiceId: string,
  amount: number,
  typed: string,
) {
  const { db, session } = store
  db.transaction(() => {
    const invoice = invoiceToChange(store, invoiceId, 'settings.manage')
    const reason = typed.trim()
    if (!Number.isSafeInteger(amount) || amount < 1) {
      throw new AppError('INVALID', 'Nominal tidak valid')
    }
    if (!reason) throw new AppError('INVALID', 'Alasan wajib diisi')
    const waived = readJsonList(
      invoice.late_fee_waived_json,
      'bill_invoices.late_fee_waived_json',
    ).concat({ amount, reason, by: session.userId, at: nowIso() })
    changeRowInPlace(db, 'bill_invoices', invoice, {
      late_fee_waived_json: JSON.stringify(waived),
    })
    lowerLateFeeLine(db, invoice, businessToday(db))
    settleMoney(store, invoice)
    writeAudit(store, 'BILL_LATE_WAIVE', 'bill_invoices', invoiceId, { amount }, { note: reason })
  })
}

/** Two payments that look like one are two: what the bill needs no more becomes credit. */
export function keepBothPayments(store: StoreService, paymentId: string) {
  const { db } = store
  db.transaction(() => {
    const payment = requireRow(db, 'bill_payments', paymentId, 'Pembayaran')
    const invoice = invoiceToChange(store, payment.invoice_id, 'services.manage')
    changeRowInPlace(db, 'bill_payments', payment, {
      alloc_json: JSON.stringify({ ...parseAllocJson(payment), keptTwice: true }),
    })
    settleMoney(store, invoice)
    const after = { payment: payment.number }
    writeAudit(store, 'BILL_PAY_KEEP_TWICE', 'bill_invoices', invoice.id, after)
  })
}

function invoiceToChange(
  store: StoreService,
  id: string,
  permission: 'services.manage' | 'settings.manage',
) {
  const invoice = loadBillInvoice(store.db, id)
  requireBillingPermission(store, invoice.app, permission)
  return invoice
}

function requireOpen({ status }: BillInvoice) {
  if (status === 'VOID' || status === 'PAID') {
    throw new AppError('INVALID', 'Tagihan ini sudah lunas atau dibatalkan')
  }
}

/** A bill asks for money or for nothing; it never promises any. */
function requireCovered({ subtotal_idr }: BillInvoice, { amountIdr }: NewInvoiceLine) {
  if (amountIdr < 0 && -amountIdr > subtotal_idr) {
    const total = rupiahText(Math.max(0, subtotal_idr))
    throw new AppError('INVALID', `Potongan lebih besar dari tagihannya (${total})`)
  }
}

/** Notes which phone changed a bill, so that two that did it apart are noticed. */
function markInvoiceEdited(db: LocalDb, invoice: BillInvoice) {
  const devices = readJsonList(invoice.edited_devices_json, 'bill_invoices.edited_devices_json')
  const edited = [...new Set([...devices, syncDeviceCode(db) ?? ''])].sort()
  changeRowInPlace(db, 'bill_invoices', invoice, {
    edited_devices_json: JSON.stringify(edited),
    ...(isIssuedStatus(invoice.status) && { rev: (invoice.rev ?? 0) + 1 }),
  })
}

function settleChange(store: StoreService, invoice: BillInvoice) {
  // The fee may follow what the bill comes to, or when that was covered.
  lowerLateFeeLine(store.db, invoice, businessToday(store.db))
  settleMoney(store, invoice)
}

/** What was paid too much is credit. */
function settleMoney(store: StoreService, invoice: BillInvoice) {
  creditOverpaid(store, invoice)
  recomputeInvoiceStatus(store.db, invoice.id)
}
