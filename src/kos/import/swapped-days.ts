import { refuseCell } from '../../data_io/import-cells'
import type { ImportRow } from '../../data_io/import-sheet'
import { excelSerialDate } from '../../data_io/serial-date'
import { type Day, isDay, monthsLater, shortDateText } from '../../values/days'
import type { ImportHeaders } from './import-columns'

const dayColumns = ['tanggal_masuk', 'sudah_bayar_sampai'] as const
export type DayColumn = (typeof dayColumns)[number]

/** Refuses the day in a column of this row if the spreadsheet program has changed it. */
export type CheckDay = (row: ImportRow, key: DayColumn) => void

/**
 * A program that is set to American days takes 12/01 for 1 December and leaves 13/01 a text. So where a column has
 * such texts, and no date after the 12th, days and months of its dates have changed places. They have in the other
 * column, too, unless that has such dates, or all may be months: 01/2027 is kept as the 1st.
 */
export function swappedDayCheck(
  { headers, rows }: { headers: readonly string[]; rows: readonly ImportRow[] },
  places: ImportHeaders,
  today: Day,
): CheckDay {
  const soon = monthsLater(today, 2)
  const isMonth = (day: Day) => day.endsWith('-01') && day <= soon
  const columns = dayColumns.flatMap((key) => {
    const column = places.get(key) ?? -1
    const days = rows.flatMap((row) => storedDay(row, column) ?? [])
    if (days.length === 0 || days.some((day) => Number(day.slice(8)) > 12)) return []
    const isProof = rows.some(({ cells }) => isTextAfter12(cells[column] ?? ''))
    return { key, isProof, areMonths: days.every(isMonth) }
  })
  const isAmerican = columns.some(({ isProof }) => isProof)
  const swapped = new Set(
    columns
      .filter(({ isProof, areMonths }) => isProof || (isAmerican && !areMonths))
      .map(({ key }) => key),
  )
  return (row, key) => {
    const column = places.get(key) ?? -1
    const day = swapped.has(key) ? storedDay(row, column) : undefined
    // 3 March is right either way.
    if (!day || day.slice(5, 7) === day.slice(8)) return
    refuseCell(
      `"${headers[column]}" terbaca ${shortDateText(day)}: Excel menukar hari dan bulan. Ubah kolom itu ke format Teks lalu ketik ulang`,
    )
  }
}

/** Whoever has made the column a text, and typed nothing anew, has numbers there. */
function storedDay({ cells, dateCells, numericCells }: ImportRow, column: number): Day | undefined {
  const text = cells[column] ?? ''
  if (dateCells.has(column)) return text
  return numericCells.has(column) && /^\d{5}$/.test(text)
    ? excelSerialDate(Number(text))
    : undefined
}

/** "13/01/2027" */
function isTextAfter12(text: string) {
  const [, day, month, year] = /^\s*(\d\d)[/-](\d{1,2})[/-](\d{4})\s*$/.exec(text) ?? []
  return Number(day) > 12 && isDay(`${year}-${month?.padStart(2, '0')}-${day}`)
}
