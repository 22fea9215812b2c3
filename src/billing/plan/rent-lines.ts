import { addDays, type Day, dayBefore, daysBetween, daysInMonth } from '../../values/days'
import type { JsonObject } from '../../values/json'
import { roundMoney } from '../../values/rounding'
import type { Terms } from '../terms/terms'
import type { RentPeriodBound } from './rent-period-bounds'
import type { InvoiceLineDraft } from './rent-plan-types'

interface RentPeriodOfTerms {
  bound: RentPeriodBound
  /** The last day billed. */
  to: Day
  periodMonths: number
  /** How many whole periods came before. */
  wholePeriods: number
}

/** The rent of one period: a short time before the fixed day and the period itself are two lines. */
export function rentLines(rent: Terms['rent'], period: RentPeriodOfTerms): InvoiceLineDraft[] {
  if (!rent.monthlyIdr && !rent.periodPriceIdr) return []
  const { bound, to } = period
  if (bound.short) return [shortStart(rent, bound.from, to)]
  if (!bound.actualStart) return wholePeriod(rent, period)
  // Somebody who leaves before the fixed day pays no days that come after it.
  const leavesBefore = rent.prorateOut && to < bound.from
  const stub = shortStart(rent, bound.actualStart, leavesBefore ? to : dayBefore(bound.from))
  return leavesBefore ? [stub] : [stub, ...wholePeriod(rent, period)]
}

/** Whether a period that the tenant leaves early costs only its days, or the whole month. */
export const endsByDays = (
  { bound, periodMonths }: Pick<RentPeriodOfTerms, 'bound' | 'periodMonths'>,
  { prorateIn, prorateOut }: Terms['rent'],
) => (bound.short ? prorateIn : prorateOut && periodMonths === 1)

function shortStart({ monthlyIdr, prorateIn }: Terms['rent'], from: Day, to: Day) {
  const days = daysFromTo(from, to)
  const detail = { days, prorate: prorateIn }
  return prorateIn
    ? rentLine(rentLineLabel(1, days), shareOfMonth(monthlyIdr, from, days), detail)
    : rentLine(rentLineLabel(1), monthlyIdr, detail)
}

function wholePeriod(
  { monthlyIdr, periodPriceIdr, prorateOut }: Terms['rent'],
  { bound, to, periodMonths, wholePeriods }: RentPeriodOfTerms,
): InvoiceLineDraft[] {
  if (periodMonths > 1) {
    // The price of several months stands on the bill of the first.
    if (wholePeriods % periodMonths) return []
    if (periodPriceIdr === undefined) throw new Error('No price for a period of several months')
    return [rentLine(rentLineLabel(periodMonths), periodPriceIdr, { months: periodMonths })]
  }
  if (!prorateOut || to >= dayBefore(bound.next)) return [rentLine(rentLineLabel(1), monthlyIdr)]
  const days = daysFromTo(bound.from, to)
  const amount = shareOfMonth(monthlyIdr, bound.from, days)
  return [rentLine(rentLineLabel(1, days), amount, { days, prorate: true })]
}

const daysFromTo = (from: Day, to: Day) => daysBetween(from, addDays(to, 1))

/** By the length of the month in which the days begin. */
export const shareOfMonth = (monthlyIdr: number, from: Day, days: number) =>
  roundMoney((monthlyIdr * days) / daysInMonth(Number(from.slice(0, 4)), Number(from.slice(5, 7))))

export function rentLineLabel(months: number, days?: number) {
  if (days !== undefined) return `Sewa kamar (${days} hari)`
  return months < 2 ? 'Sewa kamar' : `Sewa ${months} bulan`
}

const rentLine = (
  label: string,
  amountIdr: number,
  detail: JsonObject | null = null,
): InvoiceLineDraft => ({
  kind: 'RENT',
  code: 'RENT',
  label,
  qtyMilli: 1000,
  unitPriceIdr: amountIdr,
  fixedIdr: 0,
  amountIdr,
  refType: null,
  refId: null,
  detail,
})
