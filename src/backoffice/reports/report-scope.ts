import { outletScope } from '../../pos/sales/sales-history'
import type { StoreService } from '../../store/store-service'
import { addDays, type Day } from '../../values/days'

/** From the first moment until just before the last one, as rows store them. */
export interface Period {
  from: string
  until: string
}

/** One day of the phone's own calendar, as in the list of sales. */
export const dayPeriod = (day: Day): Period => ({
  from: localMidnight(day),
  until: localMidnight(addDays(day, 1)),
})

const localMidnight = (day: Day) => new Date(`${day}T00:00:00`).toISOString()

export type ReportScope = ReturnType<typeof reportScope>

/** What a report covers: the documents of a period, from the locations that the person may see. */
export function reportScope({ db, session }: StoreService, { from, until }: Period) {
  const outlets = outletScope(db, session.userId)
  const within = (document: string) =>
    `${document}.at >= ? AND ${document}.at < ? ${outlets.condition}`
  return {
    /** Conditions for queries in which the sales are `s`, and the returns of sales `r`. */
    sales: within('s'),
    returns: within('r'),
    /** For the places of either. */
    values: [from, until, ...outlets.values],
  }
}
