import type { LocalDb } from '../../db/local-db'
import { changeRowInPlace } from '../../db/rows'
import { allocatePayments } from './allocation'
import {
  type BillInvoice,
  type BillPayment,
  linesByInvoice,
  paymentsByInvoice,
} from './invoice-rows'
import { allocationPayment } from './payment-record'

const unissued = ['DRAFT', 'WAITING_METER', 'READY']

/** A bill that the tenant has, or had: only people change it. */
export const isIssuedStatus = (status: string) => !unissued.includes(status)

type BillState = { status: string; deleted_at: string | null }

const isIssued = ({ status, deleted_at }: BillState) => !deleted_at && isIssuedStatus(status)

/**
 * Whether one version of a bill stands against another whatever their times: what one phone issued
 * is no draft again because another phone planned it later. Where neither does, the later one stands.
 */
export const outranks = (bill: BillState, other: BillState) => isIssued(bill) && !isIssued(other)

/** What a bill's row says about its lines and payments. */
export function invoiceTotals(
  status: string,
  lines: readonly { kind: string; amount_idr: number }[],
  payments: readonly BillPayment[],
) {
  const amounts = lines.map(({ kind, amount_idr }) => ({ kind, amountIdr: amount_idr }))
  const allocation = allocatePayments(amounts, payments.map(allocationPayment))
  const sum = (of: typeof amounts) => of.reduce((total, { amountIdr }) => total + amountIdr, 0)
  return {
    subtotal_idr: sum(amounts),
    paid_idr: allocation.totalAllocatedIdr,
    late_fee_idr: sum(amounts.filter(({ kind }) => kind === 'LATE_FEE')),
    status:
      isIssuedStatus(status) && status !== 'VOID'
        ? paidStatus(allocation.totalAllocatedIdr, allocation.totalDueIdr)
        : status,
  }
}

function paidStatus(allocatedIdr: number, dueIdr: number) {
  if (allocatedIdr >= dueIdr) return 'PAID'
  return allocatedIdr >= 1 ? 'PART' : 'ISSUED'
}

/** Brings the amounts and the status of a bill in line with its lines and payments. */
export const recomputeInvoiceStatus = (db: LocalDb, invoiceId: string) =>
  recomputeInvoiceStatuses(db, [invoiceId])

/** The same for many bills in a few queries. */
export function recomputeInvoiceStatuses(db: LocalDb, invoiceIds: readonly string[]) {
  const invoices = db.select<BillInvoice>(
    'SELECT * FROM bill_invoices WHERE id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(invoiceIds)],
  )
  const lines = linesByInvoice(db, invoiceIds)
  const payments = paymentsByInvoice(db, invoiceIds)
  for (const invoice of invoices) {
    const { id, status } = invoice
    const totals = invoiceTotals(status, lines.get(id) ?? [], payments.get(id) ?? [])
    const read = { ...invoice, late_fee_idr: invoice.late_fee_idr ?? 0 }
    changeRowInPlace(db, 'bill_invoices', read, totals)
  }
}
