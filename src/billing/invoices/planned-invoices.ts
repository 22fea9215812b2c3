import { nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { changeRowInPlace, insertRow } from '../../db/rows'
import { sharedIds } from '../../db/shared-ids'
import type { InvoiceLineDraft, RentPeriod } from '../plan/rent-plan-types'
import type { BillSchedule } from '../terms/schedules'
import {
  type BillInvoice,
  type BillPayment,
  byInvoice,
  type InvoiceLine,
  paymentsByInvoice,
} from './invoice-rows'
import { invoiceTotals, outranks } from './invoice-status'

export interface StoredInvoice {
  id: string
  invoice: BillInvoice | undefined
  /** Also deleted ones: a line that is planned again comes back as the same row. */
  lines: readonly InvoiceLine[]
  payments: readonly BillPayment[]
}

/** What is there of many bills, in three queries. */
export function loadStoredInvoices(db: LocalDb, ids: readonly string[]) {
  const parameters = [JSON.stringify(ids)]
  const invoices = db.select<BillInvoice>(
    'SELECT * FROM bill_invoices WHERE id IN (SELECT value FROM json_each(?))',
    parameters,
  )
  const lines = byInvoice(
    db.select<InvoiceLine>(
      'SELECT * FROM bill_invoice_lines WHERE invoice_id IN (SELECT value FROM json_each(?))',
      parameters,
    ),
  )
  const payments = paymentsByInvoice(db, ids)
  const byId = new Map(invoices.map((invoice) => [invoice.id, invoice]))
  return (id: string): StoredInvoice => ({
    id,
    invoice: byId.get(id),
    lines: lines.get(id) ?? [],
    payments: payments.get(id) ?? [],
  })
}

const draft = { status: 'DRAFT', deleted_at: null }

/** What was used is still to be read. */
export const isWaitingLine = ({ detail }: Pick<InvoiceLineDraft, 'detail'>) =>
  detail?.waiting === true

/** Makes the bill of a period, or brings it in line with the plan; says whether the plan may. */
export function upsertPeriodInvoice(
  db: LocalDb,
  schedule: BillSchedule,
  period: RentPeriod,
  { id, invoice, lines, payments }: StoredInvoice,
) {
  if (invoice && outranks(invoice, draft)) return false
  const live = mergeInvoiceLines(db, id, lines, period.lines)
  const isWaiting = period.lines.some(isWaitingLine)
  const status = unissuedStatus(invoice?.deleted_at ? undefined : invoice?.status, isWaiting)
  const values = {
    period_from: period.from,
    period_to: period.to,
    number: period.number,
    due_on: period.dueOn,
    grace_days: period.graceDays,
    late_rule_json: JSON.stringify(period.lateRule),
    deleted_at: null,
    ...invoiceTotals(status, live, payments),
  }
  if (invoice) changeRowInPlace(db, 'bill_invoices', invoice, values)
  else {
    const now = nowIso()
    insertRow(db, 'bill_invoices', {
      id,
      schedule_id: schedule.id,
      app: schedule.app,
      customer_id: schedule.customer_id,
      location_id: schedule.location_id,
      period: period.period,
      ...values,
      created_at: now,
      updated_at: now,
    })
  }
  return true
}

/** A bill that somebody has looked at stays ready as long as nothing waits. */
function unissuedStatus(before = 'DRAFT', isWaiting: boolean) {
  if (isWaiting) return 'WAITING_METER'
  return before === 'WAITING_METER' ? 'DRAFT' : before
}

/**
 * Takes the planned lines off a bill whose period is no longer planned: its only charge was cancelled,
 * or the tenant leaves earlier. What people added by hand keeps it.
 */
export function clearUnplannedInvoice(db: LocalDb, { invoice, lines, payments }: StoredInvoice) {
  if (!invoice || outranks(invoice, draft)) return
  const live = mergeInvoiceLines(db, invoice.id, lines, [])
  const changes =
    live.length > 0
      ? invoiceTotals(unissuedStatus(invoice.status, false), live, payments)
      : { deleted_at: nowIso() }
  changeRowInPlace(db, 'bill_invoices', invoice, changes)
}

type LineAmount = { kind: string; amount_idr: number }

/**
 * Makes the planned lines of a bill those of the plan and returns all that now count. Lines that
 * people added stay as they are.
 */
export function mergeInvoiceLines(
  db: LocalDb,
  invoiceId: string,
  stored: readonly InvoiceLine[],
  planned: readonly InvoiceLineDraft[],
): LineAmount[] {
  const rows = new Map(stored.map((line) => [line.id, line]))
  const counts = new Map<string, number>()
  const now = nowIso()
  const live: LineAmount[] = planned.map((line, sort) => {
    const count = (counts.get(line.code) ?? 0) + 1
    counts.set(line.code, count)
    const id = sharedIds.invoiceLine(invoiceId, line.code, count)
    const row = rows.get(id)
    const values = { ...lineValues(line), invoice_id: invoiceId, sort, deleted_at: null }
    rows.delete(id)
    if (row) changeRowInPlace(db, 'bill_invoice_lines', row, values)
    else insertRow(db, 'bill_invoice_lines', { id, ...values, created_at: now, updated_at: now })
    return values
  })
  for (const row of rows.values()) {
    if (row.deleted_at) continue
    if (row.source === 'AUTO') changeRowInPlace(db, 'bill_invoice_lines', row, { deleted_at: now })
    else live.push(row)
  }
  return live
}

const lineValues = (line: InvoiceLineDraft) => ({
  kind: line.kind,
  code: line.code,
  label: line.label,
  qty_milli: line.qtyMilli,
  unit_price_idr: line.unitPriceIdr,
  fixed_idr: line.fixedIdr,
  amount_idr: line.amountIdr,
  source: 'AUTO',
  ref_type: line.refType,
  ref_id: line.refId,
  detail_json: line.detail && JSON.stringify(line.detail),
})
