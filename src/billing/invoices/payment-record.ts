import type { Row } from '../../db/schema/tables'
import type { Day } from '../../values/days'
import { isText, type JsonObject, readJsonObject } from '../../values/json'
import { sumOf } from '../../values/sum-of'
import { type AllocationPayment, twicePaidCandidates } from './allocation'

/**
 * How a payment was spread when it was recorded, and what was decided about it since. To add a
 * decision, write the whole object back: other versions keep more in it.
 */
export interface AllocJson extends JsonObject {
  parts?: { line: string; kind: string; amount: number }[]
  /** What became the tenant's credit; negative on a correction. */
  excess?: number
  /** The payment that this row cancels. */
  voids?: string
  /** The day from which a transfer counts that was accepted later. */
  sentOn?: Day
  /** Somebody said that it is no duplicate. */
  keptTwice?: boolean
  /** How an old excess was settled. */
  excessFix?: 'KAS' | 'SETOR'
}

type PaymentRow = Row<'bill_payments'>

export const parseAllocJson = ({ alloc_json }: Pick<PaymentRow, 'alloc_json'>): AllocJson =>
  readJsonObject(alloc_json, 'bill_payments.alloc_json')

export const creditedExcess = ({ excess }: AllocJson) =>
  Number.isFinite(excess) ? Math.trunc(excess as number) : 0

/** Brought before there was a bill to pay: all of it is credit. So is all that its correction takes back. */
export function isEarlyPayment(payment: Pick<PaymentRow, 'amount_idr' | 'alloc_json'>) {
  const alloc = parseAllocJson(payment)
  return !alloc.parts?.length && creditedExcess(alloc) === payment.amount_idr
}

export function allocationPayment(
  row: Pick<PaymentRow, 'id' | 'amount_idr' | 'method' | 'at' | 'alloc_json'>,
): AllocationPayment {
  const alloc = parseAllocJson(row)
  return {
    id: row.id,
    amountIdr: row.amount_idr,
    creditedIdr: creditedExcess(alloc),
    method: row.method,
    voids: isText(alloc.voids) ? alloc.voids : undefined,
    at: row.at,
    sentOn: isText(alloc.sentOn) ? alloc.sentOn : undefined,
  }
}

/** Payments of one bill that were cancelled. */
export const voidedPaymentIds = (payments: readonly Pick<PaymentRow, 'alloc_json'>[]) =>
  new Set(payments.map((payment) => parseAllocJson(payment).voids).filter(isText))

/** The same for a query that names the payment so. */
export const isCancelled = (payment: string) =>
  `EXISTS (SELECT 1 FROM bill_payments v WHERE v.invoice_id = ${payment}.invoice_id AND v.amount_idr < 0
     AND iif(json_valid(v.alloc_json), v.alloc_json ->> 'voids', '') = ${payment}.id)`

/** Payments of one bill that may have been recorded twice and of which nobody decided yet. */
export function findTwicePaidPairs(payments: readonly PaymentRow[]) {
  const settled = voidedPaymentIds(payments)
  for (const payment of payments) {
    if (parseAllocJson(payment).keptTwice === true) settled.add(payment.id)
  }
  return twicePaidCandidates(payments.map(allocationPayment)).filter(
    ([first, second]) => !settled.has(first) && !settled.has(second),
  )
}

/** Of such a pair: one was brought for the next bill, so that both may well be meant. */
export const isOneForNext = (
  payments: readonly PaymentRow[],
  pair: readonly string[] | undefined,
) => payments.some((payment) => pair?.includes(payment.id) && isEarlyPayment(payment))

/** What the bill has of a payment, also beyond what it came to: the rest is the tenant's credit. */
export const keptOf = (payment: Pick<PaymentRow, 'amount_idr' | 'alloc_json'>) =>
  payment.amount_idr - creditedExcess(parseAllocJson(payment))

/** What came in beyond a paid bill, on phones that had not heard of each other, and is nobody's credit yet. */
export function paidBeyond(
  { status, subtotal_idr }: Pick<Row<'bill_invoices'>, 'status' | 'subtotal_idr'>,
  payments: readonly PaymentRow[],
) {
  const keptIdr = sumOf(payments, keptOf)
  return status === 'PAID' ? Math.max(0, keptIdr - Math.max(0, subtotal_idr)) : 0
}
