import { type Day, dayBefore, monthNames } from '../../values/days'

const monthName = (day: Day) => monthNames[Number(day.slice(5, 7)) - 1]

/** "5 Mar" */
export const dayOfYearText = (day: Day) => `${Number(day.slice(8))} ${monthName(day)}`

/** The nights up to a leaving day: "5 Mar", "3 sampai 5 Mar", "30 Jan sampai 2 Feb". */
export function periodRangeText(from: Day, to: Day) {
  const last = dayBefore(to)
  if (from === last) return dayOfYearText(from)
  const isOneMonth = from.slice(5, 7) === last.slice(5, 7)
  return `${isOneMonth ? Number(from.slice(8)) : dayOfYearText(from)} sampai ${dayOfYearText(last)}`
}
