import { monthNames } from '../../values/days'
import { rupiahText } from '../../values/money'
import { roundMoney } from '../../values/rounding'

/** Whole rupiah or a count; everything else is a text already. */
export type ReportCell = number | string

/** What stands above a column. Numbers below it are counts unless it says that they are money. */
export type ReportHeader = string | { money: string }

export interface ReportTable {
  title: string
  headers: readonly ReportHeader[]
  rows: ReportCell[][]
  note?: string | undefined
}

export const headerText = (header: ReportHeader) =>
  typeof header === 'string' ? header : header.money

/** As it is read on the screen and in the PDF. */
export const reportCellText = (cell: ReportCell, header: ReportHeader | undefined) =>
  typeof cell === 'number' && typeof header === 'object' ? rupiahText(cell) : String(cell)

export const percentText = (part: number, whole: number) =>
  `${whole < 1 ? 0 : roundMoney((part * 100) / whole)}%`

const DAY_MINUTES = 24 * 60

/** "45 menit", "1 jam 30 menit", "1 hari 2 jam"; null: there is nothing to measure. */
export function durationText(minutes: number | null) {
  if (minutes === null) return '-'
  if (minutes < 60) return `${minutes} menit`
  if (minutes < DAY_MINUTES) return `${Math.floor(minutes / 60)} jam ${minutes % 60} menit`
  const hours = Math.floor((minutes % DAY_MINUTES) / 60)
  return `${Math.floor(minutes / DAY_MINUTES)} hari ${hours} jam`
}

/** "2026-03" → "Mar 2026" */
export const shortMonthText = (month: string) =>
  `${monthNames[Number(month.slice(5, 7)) - 1]} ${month.slice(0, 4)}`

/** Adds up by key, in the order in which the keys first come. */
export function sumBy<Item, Key>(
  items: Iterable<Item>,
  keyOf: (item: Item) => Key,
  amountOf: (item: Item) => number,
) {
  const sums = new Map<Key, number>()
  for (const item of items) sums.set(keyOf(item), (sums.get(keyOf(item)) ?? 0) + amountOf(item))
  return sums
}
