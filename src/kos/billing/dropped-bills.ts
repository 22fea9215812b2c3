import {
  type BillInvoice,
  type InvoiceLine,
  linesByInvoice,
} from '../../billing/invoices/invoice-rows'
import { nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { changeRow, changeRowInPlace } from '../../db/rows'
import type { Day } from '../../values/days'

/** Takes back the bills that nobody issued yet for periods after a day. */
export function dropInvoicesAfter(db: LocalDb, scheduleId: string | null, day: Day) {
  const invoices = db.select<BillInvoice>(
    `SELECT * FROM bill_invoices WHERE schedule_id = ? AND deleted_at IS NULL AND period_from > ?
       AND status IN ('DRAFT', 'WAITING_METER', 'READY')`,
    [scheduleId, day],
  )
  if (invoices.length === 0) return
  db.transaction(() => {
    for (const invoice of invoices) {
      const deleted_at = nowIso()
      dropLines(db, invoice.id, deleted_at)
      changeRow(db, 'bill_invoices', invoice, { deleted_at })
    }
  })
}

function dropLines(db: LocalDb, invoiceId: string, deleted_at: string) {
  const lines = linesByInvoice(db, [invoiceId]).get(invoiceId) ?? []
  for (const line of lines) changeRowInPlace(db, 'bill_invoice_lines', line, { deleted_at })
}

/**
 * What people wrote on bills that were taken back, for those that begin until a day: planning brings
 * back only its own lines.
 */
export function restoreWrittenLines(db: LocalDb, scheduleId: string | null, until = '9999-12-31') {
  const lines = db.select<InvoiceLine>(
    `SELECT l.* FROM bill_invoices i
     JOIN bill_invoice_lines l ON l.invoice_id = i.id AND l.deleted_at = i.deleted_at
     WHERE i.schedule_id = ? AND i.period_from <= ? AND l.source <> 'AUTO'`,
    [scheduleId, until],
  )
  for (const line of lines) changeRowInPlace(db, 'bill_invoice_lines', line, { deleted_at: null })
}
