import { rentPeriodBounds } from '../../billing/plan/rent-period-bounds'
import {
  addDays,
  type Day,
  dayBefore,
  dayMonthShortText,
  daysBetween,
  isDay,
  shortDateText,
} from '../../values/days'
import { mayHavePaidBefore } from '../rooms/house-since'
import { leaseEndDate } from './lease-period'

interface LivingThere {
  startOn: Day
  /** 0: month by month. */
  periodMonths: number
  dueRule: string
  /** Of the month, where all bills of the building fall due together. */
  fixedDay: number
  /** Since when the app knows the room or, where it was added to a house in use, the building. */
  houseSince: Day
}

interface BillingStart {
  /** "ALL", "NO_RENT" of a contract, or a month by the day from which it is billed. */
  value: string
  from: Day
  label: string
}

/**
 * From when on somebody may be billed who has lived there for a while: the time before was paid without the app.
 * The usual one comes first, which for somebody who came to a house in use is their first day; none for who is new.
 */
export function billingStarts(
  { startOn, periodMonths, dueRule, fixedDay, houseSince }: LivingThere,
  today: Day,
): BillingStart[] {
  const isFixedDay = dueRule === 'FIXED_DAY' && periodMonths < 2
  const current = periodOn(today, startOn, isFixedDay ? 'FIXED_DAY' : 'FOLLOW_START', fixedDay)
  if (!current || !mayHavePaidBefore(startOn, today, houseSince)) return []
  const all = { value: 'ALL', from: startOn, label: `Sejak masuk, ${shortDateText(startOn)}` }
  const endOn = leaseEndDate(startOn, periodMonths)
  if (endOn && endOn < today) return []
  const isUsual = startOn < houseSince
  // Rent for several months is paid as they begin.
  if (endOn && periodMonths > 1) {
    const from = addDays(endOn, 1)
    const paid = { value: 'NO_RENT', from, label: 'Sewa kontrak ini sudah dibayar' }
    return isUsual ? [paid, all] : [all, paid]
  }
  // "Bulan ini" would be another month for whoever pays from the 15th and is entered on the 2nd.
  const running = `sampai ${dayMonthShortText(dayBefore(current.next))}`
  const months = [
    { from: current.from, label: `${dayMonthShortText(current.from)}, ${running} belum dibayar` },
    { from: current.next, label: `${dayMonthShortText(current.next)}, ${running} sudah dibayar` },
  ]
  const later = months
    .filter(({ from }) => from > startOn && (!endOn || from <= addDays(endOn, 1)))
    .map((month) => ({ ...month, value: month.from }))
  return isUsual && current.from > startOn ? [...later, all] : [all, ...later]
}

/** Of these, what somebody has chosen: another first day moves the months by some days. */
export function chosenStart(options: readonly BillingStart[], value: string | null) {
  const chosen = options.find((option) => option.value === value)
  if (chosen || !isDay(value)) return chosen ?? options[0]
  const distance = (option: BillingStart) => Math.abs(daysBetween(option.from, value))
  const months = options.filter((option) => isDay(option.value))
  return months.sort((a, b) => distance(a) - distance(b))[0] ?? options[0]
}

function periodOn(day: Day, startOn: Day, rule: 'FIXED_DAY' | 'FOLLOW_START', fixedDay: number) {
  if (!startOn || startOn > day) return undefined
  for (const bound of rentPeriodBounds(startOn, rule, fixedDay)) if (bound.next > day) return bound
}
