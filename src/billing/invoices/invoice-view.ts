/*
 * Turns a stored bill and its lines into what people see: doubts to settle before issuing, a
 * display status and the text of the period. The checks come first, because invoiceDisplayStatus
 * needs them to tell READY from CHECK; issueReady also uses them to leave bills out. Nothing here
 * reads or writes the database.
 */
import { monthNames, shortDateText } from '../../values/days'
import { isText, readJsonList, readJsonObject } from '../../values/json'
import { lineKindLabel } from '../billing-settings'
import type { BillInvoice, InvoiceLine } from './invoice-rows'

/** Something to look at before a bill is issued. */
export interface InvoiceCheck {
  /**
   * For a waiting line this is the reason kept in its detail, or MISSING if that is no text.
   */
  code: string
  text: string
}

export type InvoiceDisplayStatus =
  'READY' | 'CHECK' | 'WAITING' | 'ISSUED' | 'SENT' | 'PART' | 'PAID' | 'VOID'

export function invoiceDisplayStatus(
  { status, sent_at }: Pick<BillInvoice, 'status' | 'sent_at'>,
  checks: readonly InvoiceCheck[],
): InvoiceDisplayStatus {
  switch (status) {
    case 'WAITING_METER':
      return 'WAITING'
    case 'DRAFT':
    case 'READY':
      // A stored READY can still read CHECK: a line that waits for its reading is reported even
      // after somebody looked at the bill.
      return checks.length > 0 ? 'CHECK' : 'READY'
    case 'ISSUED':
      return sent_at ? 'SENT' : 'ISSUED'
    // PART, PAID and VOID are shown as stored. The cast isn't checked at run time, so a new stored
    // status needs a place in the type or a case of its own.
    default:
      return status as InvoiceDisplayStatus
  }
}

/** Money is still to come in. */
export const isOpenDisplayStatus = (status: InvoiceDisplayStatus) =>
  ['ISSUED', 'SENT', 'PART'].includes(status)

export const isBeforeIssueDisplayStatus = (status: InvoiceDisplayStatus) =>
  ['READY', 'WAITING', 'CHECK'].includes(status)

/** Of a bill that isn't issued yet. Once somebody has looked at it, only waiting lines hold it up. */
export function invoiceChecks(
  invoice: Pick<BillInvoice, 'status' | 'edited_devices_json'>,
  lines: readonly CheckedLine[],
): InvoiceCheck[] {
  // markInvoiceChecked stores READY, which silences the doubts a person can wave through.
  const wasLookedAt = invoice.status === 'READY'
  // Adds up all rent lines, since a bill may have several. Without any the sum is 0, and
  // lineChecks then skips the comparison with the rent.
  const rentIdr = lines.reduce(
    (sum, { kind, amount_idr }) => sum + (kind === 'RENT' ? amount_idr : 0),
    0,
  )
  const checks = lines.flatMap((line) => lineChecks(line, rentIdr, wasLookedAt))
  return wasLookedAt || !editedOnTwoPhones(invoice)
    ? checks
    : [...checks, { code: 'TWO_PHONES', text: 'Diubah di 2 HP (lihat riwayat)' }]
}

type CheckedLine = Pick<InvoiceLine, 'kind' | 'label' | 'amount_idr' | 'detail_json'>

function lineChecks(
  { kind, label, amount_idr, detail_json }: CheckedLine,
  rentIdr: number,
  wasLookedAt: boolean,
) {
  // The detail is free JSON, so each field is tested for its exact type or value before it counts.
  const { waiting, reason, spikeX10, replaced, rollover, toMilli } = readJsonObject(
    detail_json,
    'bill_invoice_lines.detail_json',
  )
  const checks: InvoiceCheck[] = []
  // Not tied to wasLookedAt: looking at a bill doesn't supply the missing number.
  if (waiting === true) checks.push({ code: isText(reason) ? reason : 'MISSING', text: label })
  if (!wasLookedAt && Number.isInteger(spikeX10)) {
    // The factor is kept in tenths and shown with a decimal comma: 25 gives "2,5" and 30 gives
    // "3".
    const times = String(Number(spikeX10) / 10).replace('.', ',')
    checks.push({ code: 'SPIKE', text: `${lineKindLabel(kind)} naik ${times}×, cek lagi?` })
  }
  // One digit too many, while there are no months yet to compare the use with.
  if (!wasLookedAt && toMilli !== undefined && rentIdr > 0 && amount_idr > rentIdr) {
    const text = `${lineKindLabel(kind)} lebih mahal dari sewa, cek lagi`
    checks.push({ code: 'ABOVE_RENT', text })
  }
  // A mistyped value that was explained away costs millions.
  if (!wasLookedAt && (replaced === true || rollover === true)) {
    // If both flags are set, the replaced meter is the one named.
    const what = replaced === true ? 'meteran diganti' : 'meteran berputar dari nol'
    checks.push({ code: 'NEW_METER', text: `${lineKindLabel(kind)}: ${what}, cek lagi` })
  }
  return checks
}

export const editedDevices = ({ edited_devices_json }: Pick<BillInvoice, 'edited_devices_json'>) =>
  readJsonList(edited_devices_json, 'bill_invoices.edited_devices_json').filter(isText)

/**
 * Counts entries without comparing them, so the list is expected to hold a device once.
 */
export const editedOnTwoPhones = (invoice: Pick<BillInvoice, 'edited_devices_json'>) =>
  editedDevices(invoice).length >= 2

/** "1 sampai 31 Mar 2025", "15 Mar sampai 14 Apr 2025" */
export function invoicePeriodText({
  period_from,
  period_to,
}: Pick<BillInvoice, 'period_from' | 'period_to'>) {
  // Going through a number drops the leading zero: "01" becomes 1.
  const day = Number(period_from.slice(8))
  const month = monthNames[Number(period_from.slice(5, 7)) - 1]
  // Compares year and month together. In one month the first day stands without its month; the
  // year always comes from the last day.
  const isOneMonth = period_from.slice(0, 7) === period_to.slice(0, 7)
  return `${isOneMonth ? day : `${day} ${month}`} sampai ${shortDateText(period_to)}`
}

export const invoiceDueDateText = shortDateText
