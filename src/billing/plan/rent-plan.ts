import { addDays, type Day, dayBefore } from '../../values/days'
import { DamagedTerms } from '../terms/damaged-terms'
import { termsInEffect } from '../terms/schedule-terms'
import type { Month, ScheduleTerms, Terms } from '../terms/terms'
import { fixedDayNeedsMonths } from '../terms/validate-terms'
import { chargeLine, periodTermLines } from './period-term-lines'
import { rentLines } from './rent-lines'
import { boundIn, type RentPeriodBound, rentPeriodBounds } from './rent-period-bounds'
import type {
  ChargeLineDraft,
  LeaseBillingRef,
  OccupantSpan,
  PeriodWindow,
  RentPeriod,
  RentPlan,
} from './rent-plan-types'

export interface RentPlanInput {
  ref: LeaseBillingRef
  terms: readonly ScheduleTerms[]
  /** null: the terms say how many live there. */
  occupants: readonly OccupantSpan[] | null
  /** Periods that begin after this day are not planned yet. */
  until: Day
  /** Leaves out what can't change any more; without it all periods are planned. */
  isIssued?: (period: Month) => boolean
}

/** The bills that a schedule should have, with the given charges beside the terms. */
export function planRentPeriods(
  { ref, terms: history, occupants, until, isIssued }: RentPlanInput,
  charges: readonly ChargeLineDraft[] = [],
): RentPlan {
  const walked = walkPeriods(ref, termsOn(history, ref.startOn), until)
  const firstPeriod = walked[0]?.period ?? ''
  const periods: RentPeriod[] = []
  for (const window of walked) {
    const { period, from, to } = window
    if (isIssued?.(period)) continue
    const terms = termsOn(history, from)
    const lines = [
      ...rentLines(terms.rent, window),
      ...periodTermLines(terms, {
        period,
        firstPeriod,
        occupants: occupants ? livingThereOn(occupants, from) : terms.occupants,
      }),
      ...charges.filter((charge) => charge.period === period).map(chargeLine),
    ]
    if (lines.length === 0) continue
    periods.push({
      period,
      from,
      to,
      number: invoiceNumberFor(ref, period),
      dueOn: from,
      draftOn: draftDay(from, terms),
      graceDays: terms.graceDays,
      lateRule: terms.late,
      lines,
    })
  }
  return { periods, windows: walked.map(({ period, from, to }) => ({ period, from, to })) }
}

/** The terms that hold on a day. Prices follow them; where periods begin follows those of the start. */
export function termsOn(history: readonly ScheduleTerms[], day: Day): Terms {
  const terms = termsInEffect(history, day)
  if (!terms) throw new DamagedTerms('No billing terms hold on a day that is billed')
  if (terms.missing) throw new DamagedTerms(`Billing terms without ${terms.missing}`)
  return terms
}

interface WalkedPeriod extends PeriodWindow {
  bound: RentPeriodBound
  periodMonths: number
  wholePeriods: number
}

export function walkPeriods(
  { startOn, endOn, moveOutOn }: Pick<LeaseBillingRef, 'startOn' | 'endOn' | 'moveOutOn'>,
  { due, rent: { periodMonths } }: Terms,
  until: Day,
): WalkedPeriod[] {
  if (due.rule === 'FIXED_DAY' && periodMonths > 1) {
    throw new DamagedTerms(undefined, fixedDayNeedsMonths)
  }
  const end = lastDayBilled({ endOn, moveOutOn })
  const last = end && end < until ? end : until
  const walked: WalkedPeriod[] = []
  let wholePeriods = 0
  for (const bound of rentPeriodBounds(startOn, due.rule, due.day)) {
    const from = bound.actualStart ?? bound.from
    if (from > last) break
    const lastDay = dayBefore(bound.next)
    const to = end && end < lastDay ? end : lastDay
    walked.push({ period: from.slice(0, 7), from, to, bound, periodMonths, wholePeriods })
    if (!bound.short) wholePeriods++
  }
  return walked
}

export const livingThereOn = (occupants: readonly OccupantSpan[], day: Day) =>
  occupants.filter(({ fromOn, toOn }) => fromOn <= day && (!toOn || toOn >= day)).length

type Ending = Pick<LeaseBillingRef, 'endOn' | 'moveOutOn'>

const lastDayBilled = ({ endOn, moveOutOn }: Ending) =>
  moveOutOn && endOn ? (moveOutOn < endOn ? moveOutOn : endOn) : (moveOutOn ?? endOn)

/** Whether the plan has a period of that month, without walking there from the first one. */
export function hasPeriodIn(
  month: Month,
  ref: Pick<LeaseBillingRef, 'startOn' | 'endOn' | 'moveOutOn'>,
  { due }: Terms,
  until: Day,
) {
  const first = ref.startOn.slice(0, 7)
  if (month < first) return false
  const from = month === first ? ref.startOn : boundIn(month, ref.startOn, due)
  const end = lastDayBilled(ref)
  return from <= until && (!end || from <= end)
}

/** From this day on the bill of a period is made. */
export const draftDay = (from: Day, { due }: Terms) => addDays(from, -due.draftDaysBefore)

/** "A01-2501" for room A-01 in January 2025. */
export function invoiceNumberFor(
  {
    numberBase,
    leaseNumber,
    needsLeaseNumber,
  }: Pick<LeaseBillingRef, 'numberBase' | 'leaseNumber' | 'needsLeaseNumber'>,
  period: Month,
) {
  const base = numberBase.replace(/[^a-z0-9]/gi, '').toUpperCase()
  const number = `${base}-${period.slice(2, 4)}${period.slice(5, 7)}`
  return needsLeaseNumber && leaseNumber ? `${number}-${leaseNumber}` : number
}
