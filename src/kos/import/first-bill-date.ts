import { rentPeriodBounds } from '../../billing/plan/rent-period-bounds'
import { addDays, type Day, dayBefore, monthsLater } from '../../values/days'
import { leaseEndDate } from '../leases/lease-period'
import { type KosSettings, kosDefaults } from '../settings/effective-settings'

interface RunningStay {
  startOn: Day
  /** 0: month by month. */
  months: number
  /** The last month that is paid (yyyy-MM), or the last day; null: the present month is not. */
  paidUntil: string | null
}

interface DueDay {
  rule: 'FOLLOW_START' | 'FIXED_DAY'
  /** Of the month, where it is the same for all tenants. */
  day: number
  /** Until the first such day only the days are paid that somebody lives there. */
  countsDays?: boolean
}

/** When rent is due in a building. */
export function dueDayOf({ dueRule, fixedDay, prorateIn }: KosSettings): DueDay {
  const defaults = kosDefaults()
  const rule = (dueRule ?? defaults.dueRule) === 'FIXED_DAY' ? 'FIXED_DAY' : 'FOLLOW_START'
  return { rule, day: fixedDay ?? defaults.fixedDay, countsDays: prorateIn === true }
}

/**
 * From when on somebody is billed who has lived there for a while: from where one of their rent periods begins,
 * so that no part of a month is billed twice or never. Where all are to pay on one day from now on, the one that
 * they have paid for ends by their own day.
 */
export function firstBillDate(
  { startOn, months, paidUntil }: RunningStay,
  due: DueDay,
  today: Day,
): Day {
  const endOn = leaseEndDate(startOn, months)
  if (endOn && months > 1) return addDays(endOn, 1)
  const isUnpaid = (from: Day, next: Day) => (paidUntil ? isAfter(from, paidUntil) : next > today)
  const together = firstPeriod(startOn, due, isUnpaid)
  if (!due.countsDays || !paidUntil || isMonth(paidUntil)) return together
  const own = firstPeriod(startOn, { rule: 'FOLLOW_START', day: 1 }, isUnpaid)
  const starts = [own, together].sort()
  return starts.find((from) => from === addDays(paidUntil, 1)) ?? starts[0]!
}

function firstPeriod(
  startOn: Day,
  { rule, day }: DueDay,
  isWanted: (from: Day, next: Day) => boolean,
) {
  for (const bound of rentPeriodBounds(startOn, rule, day)) {
    const from = bound.actualStart ?? bound.from
    if (isWanted(from, bound.next)) return from
  }
  return startOn
}

const isMonth = (paidUntil: string) => paidUntil.length === 7

export const lastPaidDay = (paidUntil: string): Day =>
  isMonth(paidUntil) ? dayBefore(monthsLater(`${paidUntil}-01`, 1)) : paidUntil

/** Some name the last day that is paid, others the one on which the next rent is due. */
const isAfter = (from: Day, paidUntil: string) =>
  isMonth(paidUntil) ? from.slice(0, 7) > paidUntil : from >= paidUntil

/** Periods for which bills will ask that are over by now, or else the one that runs. */
export function monthsToBill(
  { startOn, firstBillOn }: { startOn: Day; firstBillOn: Day },
  due: DueDay,
  today: Day,
) {
  if (firstBillOn > today) return 0
  let months = 0
  for (const { from, actualStart, next } of rentPeriodBounds(startOn, due.rule, due.day)) {
    if (next > today) break
    if ((actualStart ?? from) >= firstBillOn) months++
  }
  return Math.max(1, months)
}
