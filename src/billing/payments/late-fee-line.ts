import { nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { changeRowInPlace, findRow, insertRow } from '../../db/rows'
import { sharedIds } from '../../db/shared-ids'
import { businessToday, businessZone } from '../../store/business-zone'
import type { Day } from '../../values/days'
import { isText, readJsonObject } from '../../values/json'
import { lineKindLabel } from '../billing-settings'
import { amountsBeforeLateFee, type BillInvoice, listBillPayments } from '../invoices/invoice-rows'
import { computeLateFee, lateFeeQuote } from '../invoices/late-fee'
import type { AllocJson } from '../invoices/payment-record'

const LATE_FEE = 'LATE_FEE'

const lateFeeLineId = (invoiceId: string) => sharedIds.invoiceLine(invoiceId, LATE_FEE, 1)

/** What the bill holds already of its late fee. */
export function frozenLateFee(db: LocalDb, invoiceId: string) {
  const line = findRow(db, 'bill_invoice_lines', lateFeeLineId(invoiceId))
  return line && !line.deleted_at ? line.amount_idr : 0
}

/** Up to when the late fee counts with a payment: to the day on which money sent earlier covers the bill. */
export function lateFeeDay(
  db: LocalDb,
  invoice: BillInvoice,
  { amountIdr, day, sentOn }: { amountIdr: number; day: Day; sentOn?: Day | undefined },
): Day {
  if (!sentOn) return day
  const row = { id: '', amount_idr: amountIdr, method: 'TRANSFER' as const, at: nowIso() }
  const alloc_json = JSON.stringify({ sentOn } satisfies AllocJson)
  const baseIdr = amountsBeforeLateFee(db, [invoice.id]).get(invoice.id) ?? 0
  const { coveredOn, amountIdr: feeIdr } = lateFeeQuote(invoice, {
    baseIdr,
    payments: [...listBillPayments(db, invoice.id), { ...row, alloc_json }],
    asOf: day,
    zone: businessZone(db),
  })
  // Where others paid the bill in the meantime, the money must still find something to pay.
  const isPaid = invoice.paid_idr >= baseIdr + feeIdr
  return (!isPaid && coveredOn) || day
}

/** Makes the late fee up to a day a line of the bill, which a payment can cover. */
export function freezeLateFeeLine(
  db: LocalDb,
  { id: invoice_id }: Pick<BillInvoice, 'id'>,
  day: Day,
) {
  const id = lateFeeLineId(invoice_id)
  const { amountIdr, days, startsOn, coveredOn } = computeLateFee(db, invoice_id, day)
  const line = findRow(db, 'bill_invoice_lines', id)
  if (amountIdr === 0) {
    if (line && !line.deleted_at) {
      changeRowInPlace(db, 'bill_invoice_lines', line, { deleted_at: nowIso() })
    }
    return
  }
  const values = {
    invoice_id,
    kind: LATE_FEE,
    code: LATE_FEE,
    label: lineKindLabel(LATE_FEE),
    qty_milli: 1000,
    unit_price_idr: amountIdr,
    fixed_idr: 0,
    amount_idr: amountIdr,
    source: 'AUTO',
    sort: 900,
    detail_json: JSON.stringify({
      days,
      startsOn,
      frozenOn: coveredOn && coveredOn < day ? coveredOn : day,
    }),
    deleted_at: null,
  }
  const now = nowIso()
  if (line) changeRowInPlace(db, 'bill_invoice_lines', line, values)
  else insertRow(db, 'bill_invoice_lines', { id, ...values, created_at: now, updated_at: now })
}

/**
 * Takes off the bill what its late fee has become smaller by. A fee that has grown since stays as it
 * is: the rest is added with the next payment.
 */
export function lowerLateFeeLine(
  db: LocalDb,
  invoice: Pick<BillInvoice, 'id' | 'status'>,
  today: Day,
) {
  const line = findRow(db, 'bill_invoice_lines', lateFeeLineId(invoice.id))
  if (!line || line.deleted_at) return
  const { frozenOn } = readJsonObject(line.detail_json, 'bill_invoice_lines.detail_json')
  // A tenant who left has paid the fee up to their last day, however late the money came.
  const isSettled = invoice.status === 'PAID' && isText(frozenOn) && frozenOn < today
  const day = isSettled ? frozenOn : today
  if (computeLateFee(db, invoice.id, day).amountIdr < line.amount_idr) {
    freezeLateFeeLine(db, invoice, day)
  }
}

/** The same for those of many bills that hold any late fee. */
export function lowerLateFeeLines(db: LocalDb, invoiceIds: readonly string[]) {
  const fined = db.select<BillInvoice>(
    `SELECT i.* FROM bill_invoices i JOIN bill_invoice_lines l ON l.invoice_id = i.id
     WHERE i.id IN (SELECT value FROM json_each(?)) AND l.kind = ? AND l.deleted_at IS NULL
       AND i.deleted_at IS NULL`,
    [JSON.stringify(invoiceIds), LATE_FEE],
  )
  const today = businessToday(db)
  for (const invoice of fined) lowerLateFeeLine(db, invoice, today)
}
