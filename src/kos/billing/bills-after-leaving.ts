import {
  type BillInvoice,
  type InvoiceLine,
  linesByInvoice,
} from '../../billing/invoices/invoice-rows'
import { isIssuedStatus, recomputeInvoiceStatus } from '../../billing/invoices/invoice-status'
import { sinceAllHeard } from '../../billing/payments/counted-drawers'
import { lowerLateFeeLine } from '../../billing/payments/late-fee-line'
import type { LocalDb } from '../../db/local-db'
import { insertRow } from '../../db/rows'
import { sharedIds } from '../../db/shared-ids'
import type { Day } from '../../values/days'
import { sumOf } from '../../values/sum-of'
import { dayOfYearText } from '../charges/period-range-text'
import { dropInvoicesAfter } from './dropped-bills'

/** Of the line that takes off a bill what it asks for the time after the last day. */
export const AFTER_LEAVING = 'AFTER_LEAVING'

/**
 * A phone that had not heard that somebody left may have planned the next rent, sent it or taken money for
 * it, and the settlement knew nothing of that. Nobody owes it, and the home tells of what was paid.
 */
export function takeBackBillsAfterLeaving(db: LocalDb, today: Day) {
  const bills = db.select<LaterBill>(
    `SELECT i.*, l.move_out_on AS leftOn, l.created_at AS leaseMadeAt
     FROM bill_invoices i JOIN kos_leases l ON l.schedule_id = i.schedule_id
     WHERE i.period_from > l.move_out_on AND i.period_from >= ? AND l.status = 'SELESAI'
       AND i.deleted_at IS NULL AND i.status <> 'VOID'
       AND EXISTS (SELECT 1 FROM bill_invoice_lines
         WHERE invoice_id = i.id AND kind = 'RENT' AND deleted_at IS NULL)
       AND NOT EXISTS (SELECT 1 FROM bill_invoice_lines
         WHERE invoice_id = i.id AND code LIKE '${AFTER_LEAVING}%')
       -- One that was renewed is over, too: it is settled with the lease that came last.
       AND EXISTS (WITH RECURSIVE later(id) AS (VALUES (l.id) UNION
           SELECT next.id FROM later JOIN kos_leases next ON next.prev_lease_id = later.id
           WHERE next.deleted_at IS NULL AND next.status <> 'BATAL')
         SELECT 1 FROM later JOIN kos_moveouts m ON m.lease_id = later.id
         WHERE m.status = 'SELESAI' AND m.deleted_at IS NULL)`,
    [sinceAllHeard()],
  )
  if (bills.length === 0) return
  const lines = linesByInvoice(
    db,
    bills.map(({ id }) => id),
  )
  db.transaction(() => {
    for (const bill of bills) {
      if (isIssuedStatus(bill.status)) takeOff(db, bill, lines.get(bill.id) ?? [], today)
      else dropInvoicesAfter(db, bill.schedule_id, bill.leftOn)
    }
  })
}

interface LaterBill extends BillInvoice {
  leftOn: Day
  leaseMadeAt: string
}

/** All that was used until the last day is in the settlement; what people wrote on the bill is only there. */
function takeOff(db: LocalDb, bill: LaterBill, lines: readonly InvoiceLine[], today: Day) {
  const { id, leftOn, leaseMadeAt } = bill
  const asked = lines.filter(({ kind }) => kind !== 'LATE_FEE')
  const written = asked.filter(({ source }) => source === 'MANUAL')
  const notOwedIdr = sumOf(asked, ({ amount_idr }) => amount_idr) - owedWithoutRent(written)
  if (notOwedIdr <= 0) return
  insertRow(db, 'bill_invoice_lines', {
    id: sharedIds.invoiceLine(id, AFTER_LEAVING, 1),
    invoice_id: id,
    kind: 'CORRECTION',
    code: AFTER_LEAVING,
    label: `Tidak ditagih: sewa sesudah ${dayOfYearText(leftOn)}`,
    unit_price_idr: -notOwedIdr,
    amount_idr: -notOwedIdr,
    source: 'MANUAL',
    sort: 800,
    // Where the line of the settlement itself is still on its way, that one is later and stands.
    created_at: leaseMadeAt,
    updated_at: leaseMadeAt,
  })
  lowerLateFeeLine(db, bill, today)
  recomputeInvoiceStatus(db, id)
}

/** What such lines come to on a bill whose rent nobody owes: a discount on that is no money for the tenant. */
export function owedWithoutRent(lines: readonly InvoiceLine[], lessIdr = 0) {
  const amountOf = ({ amount_idr }: InvoiceLine) => amount_idr
  const isDiscount = ({ kind }: InvoiceLine) => kind === 'DISCOUNT'
  const restIdr =
    sumOf(
      lines.filter((line) => !isDiscount(line)),
      amountOf,
    ) - lessIdr
  return restIdr > 0 ? Math.max(0, restIdr + sumOf(lines.filter(isDiscount), amountOf)) : restIdr
}
