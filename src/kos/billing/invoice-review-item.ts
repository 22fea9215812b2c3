/*
 * Flattens a joined bill row into the plain values that lists need, then words those values for a
 * card. The item is built with the database at hand, which it needs for the time zone of the sent
 * text. The card is made from the item alone, so everything it shows has to be put on the item
 * first.
 */
import {
  type InvoiceCheck,
  type InvoiceDisplayStatus,
  invoiceDueDateText,
  isOpenDisplayStatus,
} from '../../billing/invoices/invoice-view'
import type { LocalDb } from '../../db/local-db'
import { businessZone, clockTextInZone, localDateInZone } from '../../store/business-zone'
import { type Day, monthYearText, shortDateText } from '../../values/days'
import { rupiahText } from '../../values/money'
import { invoiceStatusLabels } from './bill-status-labels'
import type { KosInvoiceRow } from './kos-invoices'

/** A bill as lists of bills show it. */
export interface InvoiceReviewItem {
  id: string
  number: string
  /** "A1 · Sari Wijaya" */
  who: string
  period: string
  status: InvoiceDisplayStatus
  dueOn: Day
  customerId: string
  checks: InvoiceCheck[]
  /**
   * What is paid is not taken off here, and pendingLateFeeIdr comes on top of it.
   */
  subtotalIdr: number
  paidIdr: number
  pendingLateFeeIdr: number
  daysLate: number
  revision: number
  /** null: none, or not for this person to see. */
  phone: string | null
  /** null: not sent yet. */
  sentText: string | null
}

export function invoiceReviewItemOf(db: LocalDb, row: KosInvoiceRow): InvoiceReviewItem {
  const { invoice } = row
  return {
    id: invoice.id,
    number: invoice.number,
    who: `${row.unitCode} · ${row.tenantName}`,
    period: invoice.period,
    status: row.displayStatus,
    dueOn: invoice.due_on,
    customerId: invoice.customer_id,
    checks: row.checks,
    subtotalIdr: invoice.subtotal_idr,
    paidIdr: invoice.paid_idr,
    pendingLateFeeIdr: row.pendingLateFeeIdr,
    daysLate: row.daysLate,
    revision: invoice.rev ?? 0,
    phone: row.tenantPhone,
    sentText: invoiceSentText(db, row),
  }
}

/** "Sudah dikirim dari HP A1 5 Mar 2026 06.30" */
export function invoiceSentText(db: LocalDb, { invoice }: Pick<KosInvoiceRow, 'invoice'>) {
  // Has to come before the date is made: new Date(null) is a valid moment in 1970 and would show
  // as sent.
  if (!invoice.sent_at) return null
  // Day and clock must use the same zone. Sent at 2026-03-04T23:30Z, a house at UTC+7 reads 5 Mar
  // and 06.30; a day taken in UTC would say 4 Mar.
  const [moment, zone] = [new Date(invoice.sent_at), businessZone(db)]
  const device = invoice.sent_by_device ? ` dari HP ${invoice.sent_by_device}` : ''
  const day = shortDateText(localDateInZone(moment, zone))
  return `Sudah dikirim${device} ${day} ${clockTextInZone(moment, zone)}`
}

/** For an `InvoiceCard`. Lists of one month leave the period out. */
export function invoiceCard(item: InvoiceReviewItem, { withPeriod = false } = {}) {
  const { number, status, paidIdr, subtotalIdr, daysLate } = item
  // Settled bills show neither a rest nor lateness, whatever their numbers say. An open one of
  // 1,000,000 with 400,000 paid shows "Sisa Rp600.000", without the pending late fee that the chat
  // text adds to its own "sisa".
  const isOpen = isOpenDisplayStatus(status)
  const period = withPeriod ? ` · ${monthYearText(item.period)}` : ''
  return {
    id: item.id,
    testId: `bill-${number}`,
    title: item.who,
    subtitle: `${number}${period} · jatuh tempo ${invoiceDueDateText(item.dueOn)}`,
    status,
    statusLabel: invoiceStatusLabels[status] ?? status,
    amountText: rupiahText(subtotalIdr),
    secondAmountText:
      isOpen && paidIdr > 0 ? `Sisa ${rupiahText(subtotalIdr - paidIdr)}` : undefined,
    lateText: isOpen && daysLate > 0 ? `Telat ${daysLate} hari` : undefined,
    warnings: item.checks.map(({ text }) => text),
  }
}
