import { type Day, shortDateText } from '../../values/days'

/** "5 Mar", "5–9 Mar" or "28 Feb–3 Mar" */
export function stayDateRangeText(from: Day, to: Day) {
  const [start, end] = [from, to].map((day) => shortDateText(day).slice(0, -' 2026'.length))
  if (from === to) return end
  const sameMonth = from.slice(0, 7) === to.slice(0, 7)
  return `${sameMonth ? Number(from.slice(8)) : start}–${end}`
}

/** "3–9 Mar 2025"; both years stand there only when they differ. */
export const dateRangeLabel = (from: Day, to: Day) =>
  from.slice(0, 4) === to.slice(0, 4)
    ? `${stayDateRangeText(from, to)} ${to.slice(0, 4)}`
    : `${shortDateText(from)}–${shortDateText(to)}`
