/*
 * Builds the export zip in memory: first the readable lists as xlsx, then CSV copies of the
 * database tables, and last the read-me, which needs their counts but goes in front. Rows are
 * handled in portions, with a wait before each so that the app stays responsive. Two filters
 * decide what goes out: one drops whole tables by name, the other single columns.
 */
import { csvText } from '../../data_io/csv-writer'
import { packLongList } from '../../data_io/xlsx-writer'
import { packedParts, writeZip, type ZipFile } from '../../data_io/zip-writer'
import type { LocalDb } from '../../db/local-db'
import { deviceTables, ownTables } from '../../db/schema/device'
import type { TableName } from '../../db/schema/tables'
import type { SqlValue } from '../../db/table'
import { answerTaps } from '../../store/periodic-work'
import { type ExportSheet, exportCell, exportSheets } from './export-sheets'
import { readMeText } from './read-me'

export interface ExportBundle {
  zip: Uint8Array
  tables: number
  /** In the copies of the tables. */
  rows: number
}

/**
 * Taking kos_identity_docs out of this set lets that table be exported; isSecret still withholds
 * its nik_enc column.
 */
const { kos_identity_docs: _ofTenants, ...ownBookkeeping } = ownTables

/** This phone's own bookkeeping, which may hold whole rows with all that is left out below. */
const internalTables: ReadonlySet<string> = new Set([
  ...Object.keys({ ...deviceTables, ...ownBookkeeping }),
  'settings' satisfies TableName,
  'integration_configs',
  '__drizzle_migrations',
])

/**
 * Judged mostly by the end of the name: pin_hash and nik_enc are withheld, nik_masked is not. A
 * new secret column needs such an ending or an entry here.
 */
const isSecret = (table: string, column: string) =>
  /(^|_)(hash|enc|secret|token)$/.test(column) ||
  // These open the house: a tenant's page, a parcel, the gate.
  ['track_code', 'pickup_code'].includes(column) ||
  (table === 'kos_gate_cards' && column === 'code')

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
    const { file, title } = sheet
    const rows = sheetRows(db, sheet)
    files.push({ name: file, data: await packLongList(title, portionsOf(sheet, rows)) })
    sheets.push({ file, title, rows: rows.length })
  }
  // Asked of the database itself, so a new table is exported unless it is added to internalTables.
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
    files.push(table.file)
    rows += table.rows
  }
  const text = readMeText({ now, storeName, sheets, tables: tables.length })
  const readMe = { name: 'BACA-SAYA.txt', data: new TextEncoder().encode(text) }
  return { zip: writeZip([readMe, ...files]), tables: tables.length, rows }
}

type FoundRow = Record<string, SqlValue>

/**
 * The outer SELECT narrows wide queries, such as those with s.*, to the listed columns.
 */
const sheetRows = (db: LocalDb, { sql, columns }: ExportSheet) =>
  db.select<FoundRow>(`SELECT ${columns.map(([, key]) => `"${key}"`).join(', ')} FROM (${sql})`)

async function* portionsOf({ columns }: ExportSheet, rows: readonly FoundRow[]) {
  yield [columns.map(([header]) => header)]
  // 2500 rows come out as 1000, 1000 and 500; without rows only the header goes out.
  for (let from = 0; from < rows.length; from += ROWS_AT_ONCE) {
    await answerTaps()
    yield rows
      .slice(from, from + ROWS_AT_ONCE)
      .map((row) => columns.map(([, key, kind]) => exportCell(row[key], kind)))
  }
}

/**
 * Lets Excel recognise the CSV as UTF-8; without it, letters beyond ASCII may be garbled.
 */
const BYTE_ORDER_MARK = '\ufeff'

/** undefined: no column of it may go out. */
async function tableCsv(db: LocalDb, table: string) {
  const columns = db
    .select<{ name: string }>(`PRAGMA table_info("${table}")`)
    .flatMap(({ name }) => (isSecret(table, name) ? [] : name))
  if (columns.length === 0) return undefined
  const names = columns.map((name) => `"${name}"`).join(', ')
  let count = 0
  async function* parts() {
    const encoder = new TextEncoder()
    yield encoder.encode(BYTE_ORDER_MARK + csvText([columns]))
    // Pages by rowid instead of OFFSET, so late pages need no skipping and rows added meanwhile
    // shift nothing. Starting after -1 takes in rowid 0 and up.
    for (let after = -1, isLast = false; !isLast; ) {
      await answerTaps()
      const rows = db.select<FoundRow>(
        `SELECT rowid AS "export row", ${names} FROM "${table}" WHERE rowid > ? ORDER BY rowid LIMIT ?`,
        [after, ROWS_AT_ONCE],
      )
      yield encoder.encode(csvText(rows.map((row) => columns.map((name) => exportCell(row[name])))))
      count += rows.length
      // On an empty page this is NaN, which no query sees because isLast then ends the loop.
      // Exactly 1000 rows lead to such a second, empty page.
      after = Number(rows.at(-1)?.['export row'])
      isLast = rows.length < ROWS_AT_ONCE
    }
  }
  // parts() runs while this is awaited, so count is final only afterwards.
  const file = await packedParts(`lengkap/${table}.csv`, parts())
  return { file, rows: count }
}
