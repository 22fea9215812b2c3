import { refuseCell } from '../../data_io/import-cells'
import type { ImportRow } from '../../data_io/import-sheet'
import { shortDateText } from '../../values/days'
import type { ImportHeaders } from './import-columns'

const dayColumns = ['tanggal_masuk', 'sudah_bayar_sampai'] as const
export type DayColumn = (typeof dayColumns)[number]

/** Refuses the day in a column of this row if the spreadsheet program has changed it. */
export type CheckDay = (row: ImportRow, key: DayColumn) => void

/** "13/01/2027" */
const DAY_AFTER_12 = /^\s*(1[3-9]|2\d|3[01])[/.-]\d{1,2}[/.-]\d/

/**
 * Set to American days, such a program takes 12/01 for 1 December and leaves 13/01 a text. So where a column has
 * such texts, and no date after the 12th, days and months of its dates have changed places.
 */
export function swappedDayCheck(
  { headers, rows }: { headers: readonly string[]; rows: readonly ImportRow[] },
  places: ImportHeaders,
): CheckDay {
  const swapped = new Set(
    dayColumns.filter((key) => {
      const column = places.get(key) ?? -1
      const cells = rows.map((row) => ({
        text: row.cells[column] ?? '',
        isDate: row.dateCells.has(column),
      }))
      return (
        cells.some(({ text, isDate }) => !isDate && DAY_AFTER_12.test(text)) &&
        cells.every(({ text, isDate }) => !isDate || Number(text.slice(8)) <= 12)
      )
    }),
  )
  return ({ cells, dateCells }, key) => {
    const column = places.get(key) ?? -1
    if (!swapped.has(key) || !dateCells.has(column)) return
    const day = cells[column]!
    // 3 March is right either way.
    if (day.slice(5, 7) === day.slice(8)) return
    refuseCell(
      `"${headers[column]}" terbaca ${shortDateText(day)}: Excel menukar hari dan bulan. Ubah kolom itu ke format Teks lalu ketik ulang`,
    )
  }
}
