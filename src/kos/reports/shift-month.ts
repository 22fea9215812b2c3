import type { Month } from '../../billing/terms/terms'
import { monthDate } from '../../values/days'

/** From December one gets to January of the next year. */
export function shiftMonth(month: Month, by: number): Month {
  const [year, number] = month.split('-').map(Number) as [number, number]
  return monthDate(year, number + by, 1).slice(0, 7)
}
