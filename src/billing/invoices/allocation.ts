import type { Day } from '../../values/days'
import { billingConfig } from '../billing-settings'

export interface AllocationLine {
  kind: string
  amountIdr: number
}

export interface AllocationPayment {
  id: string
  /** Negative on a correction. */
  amountIdr: number
  /** The part that became the tenant's credit when it was recorded; this bill has no more of it. */
  creditedIdr: number
  /** As bills are paid. */
  method: string
  /** The payment that a correction cancels. */
  voids: string | undefined
  at: string
  /** When the tenant sent it, where somebody looked only later. */
  sentOn?: Day | undefined
}

export interface PaymentShare {
  /** Of the line in the list given. */
  line: number
  /** Negative where a correction takes money back. */
  amountIdr: number
}

export interface PaymentAllocation {
  shares: PaymentShare[]
  /** What no line took: the shares and this make up the payment. */
  excessIdr: number
}

export interface InvoiceAllocation {
  /** One for each payment, in the same order. */
  payments: PaymentAllocation[]
  totalDueIdr: number
  totalAllocatedIdr: number
  /** Pairs of payment ids that may be one payment recorded twice. */
  twicePaidPairs: [string, string][]
}

const orderOfKind = new Map<string, number>(
  billingConfig.lineKinds.map((kind) => [kind.code, kind.allocOrder]),
)
const isCredit = (kind: string) => (orderOfKind.get(kind) ?? 0) < 0

interface OpenLine {
  line: number
  dueIdr: number
  allocatedIdr: number
}

/**
 * Spreads payments over the lines of a bill, rent before fees: always from the beginning, so that
 * the answer follows lines that changed since.
 */
export function allocatePayments(
  lines: readonly AllocationLine[],
  payments: readonly AllocationPayment[],
): InvoiceAllocation {
  const open = openLines(lines)
  const cancelled = new Set(payments.map(({ voids }) => voids))
  let leftOverIdr = 0
  const allocations = payments.map((payment): PaymentAllocation => {
    const { id, amountIdr, creditedIdr, voids } = payment
    // A correction and the payment that it names cancel each other, whatever lies between them.
    if (voids || cancelled.has(id)) return { shares: [], excessIdr: amountIdr }
    const counted = amountIdr - creditedIdr
    const { shares, excessIdr } =
      counted < 0 ? takeBack(open, -counted, leftOverIdr) : payLines(open, counted)
    leftOverIdr += excessIdr
    return { shares, excessIdr: excessIdr + creditedIdr }
  })
  const sum = (amountOf: (line: OpenLine) => number) =>
    open.reduce((total, line) => total + amountOf(line), 0)
  return {
    payments: allocations,
    totalDueIdr: sum(({ dueIdr }) => dueIdr),
    totalAllocatedIdr: sum(({ allocatedIdr }) => allocatedIdr),
    twicePaidPairs: twicePaidCandidates(payments),
  }
}

/** In the order in which they are paid, lightened by discounts and corrections. */
function openLines(lines: readonly AllocationLine[]): OpenLine[] {
  const order = ({ line }: OpenLine) => orderOfKind.get(lines[line]!.kind) ?? -1
  const open = lines
    .map(({ amountIdr }, line) => ({ line, dueIdr: amountIdr, allocatedIdr: 0 }))
    .filter((line) => order(line) >= 0 && line.dueIdr > 0)
    .sort((a, b) => order(a) - order(b) || a.line - b.line)
  let creditIdr = lines.reduce(
    (total, { kind, amountIdr }) => (isCredit(kind) ? total - amountIdr : total),
    0,
  )
  for (const line of open) {
    if (creditIdr <= 0) break
    const lightened = Math.min(line.dueIdr, creditIdr)
    line.dueIdr -= lightened
    creditIdr -= lightened
  }
  return open
}

function payLines(open: readonly OpenLine[], amountIdr: number): PaymentAllocation {
  const shares: PaymentShare[] = []
  let restIdr = amountIdr
  for (const line of open) {
    const taken = Math.min(line.dueIdr - line.allocatedIdr, restIdr)
    if (taken <= 0) continue
    line.allocatedIdr += taken
    restIdr -= taken
    shares.push({ line: line.line, amountIdr: taken })
  }
  return { shares, excessIdr: restIdr }
}

/** First out of what no line took, then from the lines that are paid last. */
function takeBack(
  open: readonly OpenLine[],
  amountIdr: number,
  leftOverIdr: number,
): PaymentAllocation {
  const shares: PaymentShare[] = []
  const fromLeftOver = Math.min(amountIdr, Math.max(leftOverIdr, 0))
  let restIdr = amountIdr - fromLeftOver
  for (const line of open.toReversed()) {
    const taken = Math.min(line.allocatedIdr, restIdr)
    if (taken <= 0) continue
    line.allocatedIdr -= taken
    restIdr -= taken
    shares.push({ line: line.line, amountIdr: -taken })
  }
  return { shares, excessIdr: 0 - fromLeftOver - restIdr }
}

const DAY_MS = 24 * 60 * 60 * 1000

/** Equal amounts less than 24 hours apart. Credit is there only once: it may well pay the other half. */
export function twicePaidCandidates(
  payments: readonly Pick<AllocationPayment, 'id' | 'amountIdr' | 'method' | 'at'>[],
): [string, string][] {
  const received = payments.filter(
    ({ amountIdr, method }) => amountIdr >= 1 && method !== 'SALDO' && method !== 'DEPOSIT',
  )
  return received.flatMap((first, index) =>
    received
      .slice(index + 1)
      .filter(
        ({ amountIdr, at }) =>
          amountIdr === first.amountIdr && Math.abs(Date.parse(at) - Date.parse(first.at)) < DAY_MS,
      )
      .map((second): [string, string] => [first.id, second.id]),
  )
}
