import type { ChargeLineDraft, PeriodWindow } from '../../billing/plan/rent-plan-types'
import { addDays, type Day } from '../../values/days'
import type { JsonObject } from '../../values/json'
import type { IssuedBill } from './billed-lines'

/** What a tenant used or had paid for them beside the terms. */
export interface Charge {
  leaseId: string
  /** The day of it: the first bill after that day carries it. */
  on: Day
  line: Omit<ChargeLineDraft, 'period'>
  /** It makes a bill of its own in a period that has none. */
  needsNoBill?: boolean
  /**
   * Set where it rests on a rule that may be newer than the charge: a bill that was issued without
   * it after this time was right to leave it out.
   */
  notedAt?: string
}

/** A lease whose bills may take a charge. */
export interface ChargeTaker {
  scheduleId: string
  /** Periods that have a bill anyway and can still change, in time order. */
  bills: readonly PeriodWindow[]
  /** All periods that can still change. */
  windows: readonly PeriodWindow[]
}

/**
 * Where a charge is billed: never on a bill that was issued, and after the last bill of a lease on
 * the one that renews it. undefined: nowhere yet.
 */
export function billOfCharge(charge: Charge, takers: readonly ChargeTaker[]) {
  for (const { scheduleId, bills, windows } of takers) {
    const next = (charge.needsNoBill ? windows : bills).find(({ from }) => from > charge.on)
    if (next) return { scheduleId, ...next }
  }
  return undefined
}

/** So long a phone may issue bills before it hears of what another one noted. */
const NEWS_DAYS = 3

/** Whether whoever issued a bill then had heard of it. */
export const wasKnown = (notedAt: string, issuedAt: string) =>
  issuedAt.slice(0, 10) > addDays(notedAt.slice(0, 10), NEWS_DAYS)

/**
 * Whether a bill that comes before the one given was issued without the charge when it was known: then
 * its rule is newer. Nobody is charged for the years before an owner begins to share the gas.
 */
export function wasLeftOut(
  { on, notedAt }: Charge,
  issued: readonly Pick<IssuedBill, 'from' | 'issuedAt'>[],
  next: Pick<PeriodWindow, 'from'> | undefined,
) {
  if (notedAt === undefined) return false
  return issued.some(
    ({ from, issuedAt }) => from > on && !(next && next.from < from) && wasKnown(notedAt, issuedAt),
  )
}

interface OneOff extends Pick<ChargeLineDraft, 'kind' | 'code' | 'label' | 'refType' | 'refId'> {
  amountIdr: number
  detail?: JsonObject
}

export const oneOff = ({ amountIdr, detail, ...line }: OneOff): Charge['line'] => ({
  ...line,
  qtyMilli: 1000,
  unitPriceIdr: amountIdr,
  fixedIdr: 0,
  detail: detail ?? null,
})
