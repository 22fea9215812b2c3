import type { BillInvoice } from '../../billing/invoices/invoice-rows'
import { isIssuedStatus, recomputeInvoiceStatus } from '../../billing/invoices/invoice-status'
import { sinceAllHeard } from '../../billing/payments/counted-drawers'
import { lowerLateFeeLine } from '../../billing/payments/late-fee-line'
import { nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { insertRow } from '../../db/rows'
import { sharedIds } from '../../db/shared-ids'
import type { Day } from '../../values/days'
import { dayOfYearText } from '../charges/period-range-text'
import { dropInvoicesAfter } from './refresh-invoices'

/** Of the line that takes off a bill what it asks for the time after the last day. */
export const AFTER_LEAVING = 'AFTER_LEAVING'

type LaterBill = BillInvoice & { leftOn: Day; askedIdr: number }

/**
 * A phone that had not heard that somebody left may have planned the next rent, sent it or taken money for
 * it, and the settlement knew nothing of that. Nobody owes it, and the home tells of what was paid.
 */
export function takeBackBillsAfterLeaving(db: LocalDb, today: Day) {
  const bills = db.select<LaterBill>(
    `SELECT i.*, l.move_out_on AS leftOn, (SELECT sum(amount_idr) FROM bill_invoice_lines
         WHERE invoice_id = i.id AND kind <> 'LATE_FEE' AND deleted_at IS NULL) AS askedIdr
     FROM bill_invoices i JOIN kos_leases l ON l.schedule_id = i.schedule_id
     WHERE i.period_from > l.move_out_on AND i.period_from >= ? AND l.status = 'SELESAI'
       AND i.deleted_at IS NULL AND i.status <> 'VOID'
       AND EXISTS (SELECT 1 FROM bill_invoice_lines
         WHERE invoice_id = i.id AND kind = 'RENT' AND deleted_at IS NULL)
       AND NOT EXISTS (SELECT 1 FROM bill_invoice_lines
         WHERE invoice_id = i.id AND code LIKE '${AFTER_LEAVING}%')`,
    [sinceAllHeard()],
  )
  if (bills.length === 0) return
  db.transaction(() => {
    for (const bill of bills) {
      if (!isIssuedStatus(bill.status)) dropInvoicesAfter(db, bill.schedule_id, bill.leftOn)
      else if (bill.askedIdr > 0) takeOff(db, bill, today)
    }
  })
}

/** The same line on every phone: all that was used until the last day is in the settlement. */
function takeOff(db: LocalDb, bill: LaterBill, today: Day) {
  const { id, leftOn, askedIdr } = bill
  const now = nowIso()
  insertRow(db, 'bill_invoice_lines', {
    id: sharedIds.invoiceLine(id, AFTER_LEAVING, 1),
    invoice_id: id,
    kind: 'CORRECTION',
    code: AFTER_LEAVING,
    label: `Tidak ditagih: sewa sesudah ${dayOfYearText(leftOn)}`,
    unit_price_idr: -askedIdr,
    amount_idr: -askedIdr,
    source: 'MANUAL',
    sort: 800,
    created_at: now,
    updated_at: now,
  })
  lowerLateFeeLine(db, bill, today)
  recomputeInvoiceStatus(db, id)
}
