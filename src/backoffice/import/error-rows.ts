/*
 * Builds a workbook from the rows whose check found errors, so that they can be corrected and
 * picked again. Results are matched to the sheet's rows by row number, the cells are laid out in
 * the order of the headers, and a last column holds the error texts joined by semicolons.
 */
import type { ImportRow, ImportSheet } from '../../data_io/import-sheet'
import { type CellValue, writeXlsxWorkbook } from '../../data_io/xlsx-writer'
import type { SharedFile } from '../../platform/share'
import type { ImportTask } from './import-kinds'
import type { ImportRowResult } from './import-row'
import { xlsxType } from './import-template'

const slugs = { customers: 'pelanggan', products: 'produk' }

/** The rows that have to be corrected, as they stand in the file, each with what is wrong. */
export function errorRowsFile(
  { kind, receivablesOnly }: ImportTask,
  sheet: ImportSheet,
  results: readonly ImportRowResult[],
): SharedFile {
  const rowsOf = new Map(sheet.rows.map((row) => [row.number, row]))
  const rows = results
    .filter(({ errors }) => errors.length > 0)
    .map(({ number, errors }) => [
      ...sheet.headers.map((_, index) => cellValue(rowsOf.get(number), index)),
      errors.join('; '),
    ])
  return {
    name: `baris-salah-${receivablesOnly ? 'saldo-piutang' : slugs[kind]}.xlsx`,
    type: xlsxType,
    content: writeXlsxWorkbook([
      {
        name: 'Baris salah',
        rows: [[...sheet.headers, 'Kesalahan'], ...rows],
        textColumns: new Set(sheet.headers.keys()),
        widths: [...sheet.headers.map(() => 18), 60],
      },
    ]),
  }
}

/** The number 2.125 as a text would be read as two thousand. */
function cellValue(row: ImportRow | undefined, column: number): CellValue {
  // A short row has no cell here; an empty text fills the gap and keeps the error column under its
  // header.
  const text = row?.cells[column] ?? ''
  // Only cells marked as numeric become numbers again. An unmarked "0812" stays text and keeps its
  // zero.
  const number = row?.numericCells.has(column) ? Number(text) : Number.NaN
  return Number.isNaN(number) ? text : number
}
