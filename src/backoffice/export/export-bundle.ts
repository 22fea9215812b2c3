import { csvText } from '../../data_io/csv-writer'
import { writeXlsx } from '../../data_io/xlsx-writer'
import { packed, writeZip, type ZipFile } from '../../data_io/zip-writer'
import type { LocalDb } from '../../db/local-db'
import type { SqlValue } from '../../db/table'
import { answerTaps } from '../../store/periodic-work'
import { joinBytes } from '../../values/bytes'
import { type ExportSheet, exportCell, exportSheets } from './export-sheets'
import { readMeText } from './read-me'

export interface ExportBundle {
  zip: Uint8Array
  tables: number
  /** In the copies of the tables. */
  rows: number
}

/** This phone's own bookkeeping, which may hold whole rows with all that is left out below. */
const internalTables = new Set([
  ...['__drizzle_migrations', 'settings', 'integration_configs', 'counters', 'mobile_meta'],
  ...['sync_outbox', 'sync_flags', 'sync_row_extras'],
  ...['sync_refused_rows', 'sync_unapplied_changes', 'sync_news'],
])

/** The last two open tenants' pages and hand out parcels. */
const isSecret = (column: string) =>
  /(^|_)(hash|enc|secret|token)$/.test(column) || ['track_code', 'pickup_code'].includes(column)

/** Enough rows at once to be quick, and few enough for taps to be answered. */
const ROWS_AT_ONCE = 1000

/** All of the store's data: lists to read, and a copy of each table to go elsewhere with. */
export async function buildExportBundle(
  db: LocalDb,
  now: Date,
  storeName: string | null,
): Promise<ExportBundle> {
  const files: ZipFile[] = []
  const sheets: { file: string; title: string; rows: number }[] = []
  for (const sheet of exportSheets) {
    const rows = sheetRows(db, sheet)
    files.push(await packed({ name: sheet.file, data: writeXlsx(sheet.title, rows) }))
    sheets.push({ file: sheet.file, title: sheet.title, rows: rows.length - 1 })
    await answerTaps()
  }
  const tables = db
    .select<{ name: string }>(
      `SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%'
       ORDER BY name`,
    )
    .filter(({ name }) => !internalTables.has(name))
  let rows = 0
  for (const { name } of tables) {
    const table = await tableCsv(db, name)
    if (!table) continue
    files.push(await packed({ name: `lengkap/${name}.csv`, data: table.data }))
    rows += table.rows
  }
  const text = readMeText({ now, storeName, sheets, tables: tables.length })
  const readMe = { name: 'BACA-SAYA.txt', data: new TextEncoder().encode(text) }
  return { zip: writeZip([readMe, ...files]), tables: tables.length, rows }
}

const sheetRows = (db: LocalDb, { sql, columns }: ExportSheet) => [
  columns.map(([header]) => header),
  ...db.select(sql).map((row) => columns.map(([_header, key, kind]) => exportCell(row[key], kind))),
]

const BYTE_ORDER_MARK = '\ufeff'

/** undefined: no column of it may go out. */
async function tableCsv(db: LocalDb, table: string) {
  const columns = db
    .select<{ name: string }>(`PRAGMA table_info("${table}")`)
    .flatMap(({ name }) => (isSecret(name) ? [] : name))
  if (columns.length === 0) return undefined
  const names = columns.map((name) => `"${name}"`).join(', ')
  const encoder = new TextEncoder()
  const parts = [encoder.encode(BYTE_ORDER_MARK + csvText([columns]))]
  let count = 0
  for (let after = -1; ; ) {
    const rows = db.select<Record<string, SqlValue>>(
      `SELECT rowid AS "export row", ${names} FROM "${table}" WHERE rowid > ? ORDER BY rowid LIMIT ?`,
      [after, ROWS_AT_ONCE],
    )
    parts.push(
      encoder.encode(csvText(rows.map((row) => columns.map((name) => exportCell(row[name]))))),
    )
    count += rows.length
    if (rows.length < ROWS_AT_ONCE) return { data: joinBytes(parts), rows: count }
    after = Number(rows.at(-1)?.['export row'])
    await answerTaps()
  }
}
