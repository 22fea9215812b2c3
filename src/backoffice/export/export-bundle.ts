import { csvText } from '../../data_io/csv-writer'
import { packLongList } from '../../data_io/xlsx-writer'
import { packedParts, writeZip, type ZipFile } from '../../data_io/zip-writer'
import type { LocalDb } from '../../db/local-db'
import type { SqlValue } from '../../db/table'
import { answerTaps } from '../../store/periodic-work'
import { exportCell } from './export-cell'
import { type ExportSheet, exportSheets } from './export-sheets'
import { exportReadMe, type WrittenSheet } from './read-me'
import { exportedColumns, exportedTables, tableRows } from './table-copies'

export interface ExportBundle {
  bytes: Uint8Array
  tables: number
  /** Of the copies of all tables. */
  rows: number
}

/** All that the business may take away: readable sheets, and every table as it is. */
export async function buildExportBundle(
  db: LocalDb,
  now: Date,
  storeName: string | null,
): Promise<ExportBundle> {
  const files: ZipFile[] = []
  const sheets: WrittenSheet[] = []
  for (const sheet of exportSheets) {
    const { name, title } = sheet
    const found = sheetRows(db, sheet)
    files.push({ name: `${name}.xlsx`, data: await packLongList(title, portionsOf(sheet, found)) })
    sheets.push({ name: `${name}.xlsx`, title, rows: found.length })
  }
  const tables = exportedTables(db)
  let rows = 0
  for (const table of tables) {
    const copy = await copyTable(db, table)
    if (!copy) continue
    files.push(copy.file)
    rows += copy.rows
  }
  const readMe = exportReadMe({ storeName, now, sheets, tables: tables.length })
  const first = { name: 'BACA-SAYA.txt', data: new TextEncoder().encode(readMe) }
  return { bytes: writeZip([first, ...files]), tables: tables.length, rows }
}

type FoundRow = Record<string, SqlValue>

const sheetRows = (db: LocalDb, { sql, columns }: ExportSheet) =>
  db.select<FoundRow>(`SELECT ${columns.map(([, key]) => `"${key}"`).join(', ')} FROM (${sql})`)

const ROWS_AT_ONCE = 2000

async function* portionsOf({ columns }: ExportSheet, rows: readonly FoundRow[]) {
  yield [columns.map(([header]) => header)]
  for (let from = 0; from < rows.length; from += ROWS_AT_ONCE) {
    await answerTaps()
    yield rows
      .slice(from, from + ROWS_AT_ONCE)
      .map((row) => columns.map(([, key, kind]) => exportCell(row[key], kind)))
  }
}

async function copyTable(db: LocalDb, table: string) {
  const columns = exportedColumns(db, table)
  if (columns.length === 0) return undefined
  let count = 0
  async function* parts() {
    const encoder = new TextEncoder()
    yield encoder.encode(`\ufeff${csvText([columns])}`)
    for (const rows of tableRows(db, table, columns)) {
      await answerTaps()
      yield encoder.encode(csvText(rows.map((row) => row.map((value) => exportCell(value)))))
      count += rows.length
    }
  }
  const file = await packedParts(`lengkap/${table}.csv`, parts())
  return { file, rows: count }
}
