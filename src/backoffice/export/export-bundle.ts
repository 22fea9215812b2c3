import { csvText } from '../../data_io/csv-writer'
import { type CellValue, packXlsxWorkbook } from '../../data_io/xlsx-writer'
import { packed, writeZip, type ZipFile } from '../../data_io/zip-writer'
import type { LocalDb } from '../../db/local-db'
import type { SqlValue } from '../../db/table'
import { answerTaps } from '../../store/periodic-work'
import { joinBytes } from '../../values/bytes'
import { exportCell } from './export-cell'
import { exportSheets } from './export-sheets'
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
  for (const { name, title, sql, columns } of exportSheets) {
    await answerTaps()
    const found = db.select<Record<string, SqlValue>>(sql)
    const rows: CellValue[][] = [
      columns.map(([header]) => header),
      ...found.map((row) => columns.map(([, key, kind]) => exportCell(row[key], kind))),
    ]
    files.push({ name: `${name}.xlsx`, data: await packXlsxWorkbook([{ name: title, rows }]) })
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

async function copyTable(db: LocalDb, table: string) {
  const columns = exportedColumns(db, table)
  if (columns.length === 0) return undefined
  const encoder = new TextEncoder()
  const parts = [encoder.encode(`\ufeff${csvText([columns])}`)]
  let count = 0
  for (const rows of tableRows(db, table, columns)) {
    parts.push(encoder.encode(csvText(rows.map((row) => row.map((value) => exportCell(value))))))
    count += rows.length
    await answerTaps()
  }
  const file = await packed({ name: `lengkap/${table}.csv`, data: joinBytes(parts) })
  return { file, rows: count }
}
