import {
  type BillInvoice,
  linesByInvoice,
  paymentsByInvoice,
} from '../../billing/invoices/invoice-rows'
import { isIssuedStatus } from '../../billing/invoices/invoice-status'
import { lateFeeQuote } from '../../billing/invoices/late-fee'
import { paidBeyond } from '../../billing/invoices/payment-record'
import { frozenLateFee } from '../../billing/payments/late-fee-line'
import type { LocalDb } from '../../db/local-db'
import { businessZone } from '../../store/business-zone'
import { addDays, type Day } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { leasesFrom, type Stay, type StayTerms } from '../charges/lease-stays'
import type { UseAfterLeaving } from './final-usage'
import { type NotOwed, notOwedOf, wholeBill } from './rent-after-leaving'

export interface MoveOutBill {
  invoiceId: string
  number: string
  /** Below 0: the tenant has paid more than the bill comes to now. */
  amountIdr: number
  /** What it asked for the time after the last day. */
  notOwed: NotOwed[]
  notOwedIdr: number
}

interface Leaving {
  terms: StayTerms
  lastDay: Day
  feeDay: Day
  neverLivedThere: boolean
  /** What bills have of the use of others. */
  used: readonly UseAfterLeaving[]
}

/** So long at most is rent paid in advance. */
const LONGEST_PERIOD = 366

/**
 * What is open of the bills of a tenant, the oldest first, with the late fee up to a day; of those that
 * were paid, the ones that give something back. Bills that nobody issued for periods after the last day
 * of the tenant are not theirs.
 */
export function moveOutBills(
  db: LocalDb,
  tenancy: readonly Stay[],
  { terms, lastDay, feeDay, neverLivedThere, used }: Leaving,
) {
  // What was paid for the leases before is for time in which the tenant lived there.
  const left = new Map(leasesFrom(tenancy, lastDay).map((stay) => [stay.scheduleId, stay]))
  const usedOf = groupBy(used, ({ invoiceId }) => invoiceId)
  const stored = db
    .select<BillInvoice>(
      `SELECT * FROM bill_invoices WHERE schedule_id IN (SELECT value FROM json_each(?))
         AND deleted_at IS NULL AND status <> 'VOID'
         AND (status <> 'PAID' OR id IN (SELECT value FROM json_each(?))
           OR (schedule_id IN (SELECT value FROM json_each(?)) AND period_from > ?))
       ORDER BY period, due_on, number, id`,
      [
        JSON.stringify(tenancy.map(({ scheduleId }) => scheduleId)),
        JSON.stringify([...usedOf.keys()]),
        JSON.stringify([...left.keys()]),
        addDays(lastDay, -LONGEST_PERIOD),
      ],
    )
    .filter(({ status, period_from }) => isIssuedStatus(status) || period_from <= lastDay)
  const isWaiting = ({ status }: BillInvoice) => status === 'WAITING_METER'
  const ids = stored.map(({ id }) => id)
  const [lines, payments, zone] = [
    linesByInvoice(db, ids),
    paymentsByInvoice(db, ids),
    businessZone(db),
  ]
  /** Nothing for a paid bill that gives nothing back. */
  const billOf = (invoice: BillInvoice): MoveOutBill | [] => {
    const { id: invoiceId, number, status, subtotal_idr, paid_idr, schedule_id } = invoice
    const own = lines.get(invoiceId) ?? []
    const stay = left.get(schedule_id ?? '')
    const leaving = stay && { stay, terms, lastDay }
    const notOwed = neverLivedThere
      ? wholeBill(own)
      : notOwedOf(invoice, own, usedOf.get(invoiceId) ?? [], leaving)
    const notOwedIdr = notOwed.reduce((sum, { amountIdr }) => sum + amountIdr, 0)
    const paid = { payments: payments.get(invoiceId) ?? [], asOf: feeDay, zone }
    const beyondIdr = paidBeyond(invoice, paid.payments)
    if (status === 'PAID' && notOwedIdr === 0 && beyondIdr === 0) return []
    const baseIdr = own.reduce(
      (total, { kind, amount_idr }) => total + (kind === 'LATE_FEE' ? 0 : amount_idr),
      -notOwedIdr,
    )
    const quotedIdr = lateFeeQuote(invoice, { ...paid, baseIdr }).amountIdr
    const frozenIdr = frozenLateFee(db, invoiceId)
    // That of a paid bill only ever falls.
    const feeIdr = status === 'PAID' ? Math.min(frozenIdr, quotedIdr) : quotedIdr
    const totalIdr = subtotal_idr - frozenIdr - notOwedIdr + feeIdr
    const amountIdr = totalIdr - paid_idr - beyondIdr
    return { invoiceId, number, amountIdr, notOwed, notOwedIdr }
  }
  return {
    warnings: stored
      .filter(isWaiting)
      .map(({ number }) => `Tagihan ${number} menunggu angka meteran`),
    bills: stored.filter((invoice) => !isWaiting(invoice)).flatMap(billOf),
  }
}
