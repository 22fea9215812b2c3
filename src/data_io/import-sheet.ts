import { groupDigits } from '../values/money'
import { maxTextBytes, refusal, tooBig } from './import-refusal'

export interface ImportRow {
  /** Where the row stands in the file, counted from 1. */
  number: number
  /** Untrimmed, and only as many as the file gave the row. */
  cells: string[]
  /** Columns whose cell the workbook stored as a plain number. */
  numericCells: ReadonlySet<number>
  /** Columns whose cell the workbook stored as a date, read as yyyy-MM-dd. */
  dateCells: ReadonlySet<number>
}

export interface ImportSheet {
  headers: string[]
  rows: ImportRow[]
  format: 'csv' | 'xlsx'
  /** The number of the header row. */
  headerLine: number
  allRows: ImportRow[]
}

export const maxImportRows = 5000

/** Column KO. Nobody keeps data further right, and a stray cell there would widen every row. */
export const lastColumn = 300

/** Several times what a spreadsheet allows, since signs may be written as codes. */
export const longestCell = 200_000

/**
 * Takes the first row that is not blank as the header. A caller that will look for the header
 * further down says among how many rows, and counts the data rows itself once it has found it.
 */
export function buildImportSheet(
  rows: Iterable<ImportRow>,
  format: ImportSheet['format'],
  headerRows = 1,
): ImportSheet {
  const mostRows = headerRows + maxImportRows
  const allRows: ImportRow[] = []
  let count = 0
  let size = 0
  for (const row of rows) {
    if (!row.cells.some((cell) => cell.trim())) continue
    // Rows beyond the limit are only counted: they may be millions.
    if (++count > mostRows) continue
    allRows.push(row)
    // A workbook may show one long text in every cell.
    size += row.cells.reduce((sum, cell) => sum + cell.length, 0)
    if (size > maxTextBytes) throw tooBig()
  }
  const [header, ...dataRows] = allRows
  if (!header) throw refusal('File kosong: tidak ada baris judul kolom')
  if (count > mostRows) {
    throw refusal(
      `Maksimal ${groupDigits(maxImportRows)} baris per impor (file ini ${groupDigits(count - 1)} baris). Bagi menjadi beberapa file`,
    )
  }
  return {
    headers: header.cells.map((cell) => cell.trim()),
    rows: dataRows,
    format,
    headerLine: header.number,
    allRows,
  }
}
