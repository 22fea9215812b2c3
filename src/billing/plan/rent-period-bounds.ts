import { type Day, monthDate } from '../../values/days'
import type { Month, Terms } from '../terms/terms'

export interface RentPeriodBound {
  from: Day
  /** The next boundary: the period ends the day before. */
  next: Day
  /** A start before the first fixed day, which the first period also covers. */
  actualStart: Day | undefined
  /** From a start after the fixed day to the next one. */
  short: boolean
}

/** Where the period of a month begins, for any month after the first. */
export const boundIn = (month: Month, start: Day, { rule, day }: Terms['due']): Day =>
  monthDate(
    Number(month.slice(0, 4)),
    Number(month.slice(5)),
    rule === 'FOLLOW_START' ? Number(start.slice(8)) : day,
  )

/** Where the periods of a schedule begin and end, without end. */
export function* rentPeriodBounds(
  start: Day,
  rule: Terms['due']['rule'],
  dueDay: number,
): Generator<RentPeriodBound> {
  const [year, month, startDay] = start.split('-').map(Number) as [number, number, number]
  const day = rule === 'FOLLOW_START' ? startDay : dueDay
  let from = monthDate(year, month, day)
  let actualStart = start < from ? start : undefined
  let short = start > from
  if (short) from = start
  for (let next = month + 1; ; next++) {
    const bound = { from, next: monthDate(year, next, day), actualStart, short }
    yield bound
    from = bound.next
    actualStart = undefined
    short = false
  }
}
