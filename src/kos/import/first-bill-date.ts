import { rentPeriodBounds } from '../../billing/plan/rent-period-bounds'
import { addDays, type Day } from '../../values/days'
import { leaseEndDate } from '../leases/lease-period'
import { type KosSettings, kosDefaults } from '../settings/effective-settings'

interface RunningStay {
  startOn: Day
  /** 0: month by month. */
  months: number
  /** The last month that is paid, yyyy-MM; null: the present one is not. */
  paidUntil: string | null
}

interface DueDay {
  rule: 'FOLLOW_START' | 'FIXED_DAY'
  /** Of the month, where it is the same for all tenants. */
  day: number
}

/** When rent is due in a building. */
export function dueDayOf({ dueRule, fixedDay }: KosSettings): DueDay {
  const defaults = kosDefaults()
  const rule = (dueRule ?? defaults.dueRule) === 'FIXED_DAY' ? 'FIXED_DAY' : 'FOLLOW_START'
  return { rule, day: fixedDay ?? defaults.fixedDay }
}

/**
 * From when on somebody is billed who has lived there for a while: always from where one of their
 * rent periods begins, so that no part of a month is billed twice or never.
 */
export function firstBillDate(
  { startOn, months, paidUntil }: RunningStay,
  due: DueDay,
  today: Day,
): Day {
  const endOn = leaseEndDate(startOn, months)
  if (endOn && months > 1) return addDays(endOn, 1)
  for (const bound of rentPeriodBounds(startOn, due.rule, due.day)) {
    const from = bound.actualStart ?? bound.from
    if (paidUntil ? from.slice(0, 7) > paidUntil : bound.next > today) return from
  }
  return startOn
}
