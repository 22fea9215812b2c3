import type { LocalDb } from '../../db/local-db'
import { requireRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { notFound } from '../../values/app-error'

export type BillInvoice = Row<'bill_invoices'>
export type InvoiceLine = Row<'bill_invoice_lines'>
export type BillPayment = Row<'bill_payments'>

export const loadBillInvoice = (db: LocalDb, id: string): BillInvoice =>
  requireRow(db, 'bill_invoices', id, 'Tagihan')

/** All of them in one query, in the order in which they are asked for. */
export function loadBillInvoices(db: LocalDb, ids: readonly string[]): BillInvoice[] {
  const rows = db.select<BillInvoice>(
    `SELECT * FROM bill_invoices
     WHERE id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL`,
    [JSON.stringify(ids)],
  )
  const byId = new Map(rows.map((row) => [row.id, row]))
  return ids.map((id) => {
    const invoice = byId.get(id)
    if (!invoice) throw notFound('Tagihan')
    return invoice
  })
}

export const listInvoiceLines = (db: LocalDb, invoiceId: string): InvoiceLine[] =>
  linesByInvoice(db, [invoiceId]).get(invoiceId) ?? []

export const listBillPayments = (db: LocalDb, invoiceId: string): BillPayment[] =>
  paymentsByInvoice(db, [invoiceId]).get(invoiceId) ?? []

/** The lines of many bills in one query, in the order in which they are shown. */
export const linesByInvoice = (db: LocalDb, invoiceIds: readonly string[]) =>
  byInvoice(
    db.select<InvoiceLine>(
      `SELECT * FROM bill_invoice_lines
       WHERE invoice_id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL
       ORDER BY sort, created_at, id`,
      [JSON.stringify(invoiceIds)],
    ),
  )

/** What bills come to without their late fees, by bill: a late fee counts from that. */
export function amountsBeforeLateFee(
  db: LocalDb,
  invoiceIds: readonly string[],
): ReadonlyMap<string, number> {
  const rows = db.select<{ id: string; amountIdr: number }>(
    `SELECT invoice_id AS id, sum(amount_idr) AS amountIdr FROM bill_invoice_lines
     WHERE invoice_id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL
       AND kind <> 'LATE_FEE' GROUP BY invoice_id`,
    [JSON.stringify(invoiceIds)],
  )
  return new Map(rows.map(({ id, amountIdr }) => [id, amountIdr]))
}

/** The payments and corrections of many bills in one query, oldest first. */
export const paymentsByInvoice = (db: LocalDb, invoiceIds: readonly string[]) =>
  byInvoice(
    db.select<BillPayment>(
      `SELECT * FROM bill_payments
       WHERE invoice_id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL
       ORDER BY at, id`,
      [JSON.stringify(invoiceIds)],
    ),
  )

export function byInvoice<R extends { invoice_id: string }>(
  rows: readonly R[],
): ReadonlyMap<string, R[]> {
  const groups = new Map<string, R[]>()
  for (const row of rows) {
    const group = groups.get(row.invoice_id)
    if (group) group.push(row)
    else groups.set(row.invoice_id, [row])
  }
  return groups
}
