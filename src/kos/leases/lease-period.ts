import { type Day, dayBefore, monthDate } from '../../values/days'

/** For how many months a lease may run; 0: until somebody ends it. */
export const leasePeriods = [0, 1, 3, 6, 12]

/** The last day of a lease; null: it runs on. */
export function leaseEndDate(startOn: Day, months: number): Day | null {
  if (months < 1) return null
  const [year, month, day] = startOn.split('-').map(Number) as [number, number, number]
  return dayBefore(monthDate(year, month + months, day))
}
