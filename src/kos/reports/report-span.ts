import type { Month } from '../../billing/terms/terms'
import { isoUtc } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { businessZone, startOfDayInZone } from '../../store/business-zone'
import { addDays, type Day, monthDate } from '../../values/days'

/** The days of a month, and the moments between which they lie where the business is. */
export interface ReportSpan {
  from: Day
  to: Day
  /** The first moment of the first day. */
  start: string
  /** The first moment that no longer belongs to it. */
  end: string
}

export function monthSpan(db: LocalDb, month: Month): ReportSpan {
  const [year, number] = month.split('-').map(Number) as [number, number]
  const [from, to] = [monthDate(year, number, 1), monthDate(year, number, 31)]
  const zone = businessZone(db)
  const startOf = (day: Day) => isoUtc(startOfDayInZone(day, zone))
  return { from, to, start: startOf(from), end: startOf(addDays(to, 1)) }
}
