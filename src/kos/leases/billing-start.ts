import { rentPeriodBounds } from '../../billing/plan/rent-period-bounds'
import { addDays, type Day, shortDateText } from '../../values/days'
import { leaseEndDate } from './lease-period'

interface LivingThere {
  startOn: Day
  /** 0: month by month. */
  periodMonths: number
  dueRule: string
  /** Of the month, where all bills of the building fall due together. */
  fixedDay: number
}

/**
 * From when on somebody may be billed who has lived there for more than a month: the time before was
 * paid without the app. The usual one comes first; none for somebody who is new.
 */
export function billingStarts(
  { startOn, periodMonths, dueRule, fixedDay }: LivingThere,
  today: Day,
): { value: Day; label: string }[] {
  const isFixedDay = dueRule === 'FIXED_DAY' && periodMonths < 2
  const current = periodOn(today, startOn, isFixedDay ? 'FIXED_DAY' : 'FOLLOW_START', fixedDay)
  if (!current || current.from <= startOn) return []
  const all = { value: startOn, label: `Sejak masuk, ${shortDateText(startOn)}` }
  const endOn = leaseEndDate(startOn, periodMonths)
  if (endOn && endOn < today) return []
  if (endOn && periodMonths > 1) {
    return [{ value: addDays(endOn, 1), label: 'Sewa kontrak ini sudah dibayar' }, all]
  }
  const periods = [current.from, current.next].filter((day) => !endOn || day <= endOn)
  return [...periods.map((day) => ({ value: day, label: shortDateText(day) })), all]
}

function periodOn(day: Day, startOn: Day, rule: 'FIXED_DAY' | 'FOLLOW_START', fixedDay: number) {
  if (!startOn || startOn > day) return undefined
  for (const bound of rentPeriodBounds(startOn, rule, fixedDay)) if (bound.next > day) return bound
}
