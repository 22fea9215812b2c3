import type { LocalDb } from '../../db/local-db'
import type { SqlValue } from '../../db/table'
import { isText } from '../../values/json'

/** Bookkeeping of this phone. It may hold keys, or rows of others as they were sent. */
const internalTables = new Set([
  '__drizzle_migrations',
  'settings',
  'sync_outbox',
  'sync_flags',
  'counters',
  'integration_configs',
  'mobile_meta',
  'sync_row_extras',
  'sync_refused_rows',
  'sync_unapplied_changes',
  'sync_news',
])

export const exportedTables = (db: LocalDb) =>
  db
    .select<{ name: string }>(
      "SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%' ORDER BY name",
    )
    .map(({ name }) => name)
    .filter((name) => !internalTables.has(name))

const isSecret = (table: string, column: string) =>
  /(^|_)(hash|enc|secret|token)$/.test(column) ||
  // These open the house: a tenant's page, a parcel, the gate.
  /^(track|pickup)_code$/.test(column) ||
  (table === 'kos_gate_cards' && column === 'code')

export const exportedColumns = (db: LocalDb, table: string) =>
  db
    .select<{ name: string }>(`PRAGMA table_info("${table}")`)
    .map(({ name }) => name)
    .filter((column) => !isSecret(table, column))

const ROWS_AT_ONCE = 2000

/** The rows in portions, so that nobody waits for a long table. */
export function* tableRows(db: LocalDb, table: string, columns: readonly string[]) {
  const list = columns.map((column) => `"${column}"`).join(', ')
  const hideLinks = linkHider(db)
  let last = 0
  for (;;) {
    const rows = db.select<Record<string, SqlValue>>(
      `SELECT rowid AS "row number", ${list} FROM "${table}" WHERE rowid > ? ORDER BY rowid
       LIMIT ${ROWS_AT_ONCE}`,
      [last],
    )
    yield rows.map((row) =>
      columns.map((column) => (sentTexts.has(column) ? hideLinks(row[column]) : row[column])),
    )
    if (rows.length < ROWS_AT_ONCE) return
    last = Number(rows.at(-1)!['row number'])
  }
}

/** Columns with messages as they went out. */
const sentTexts = new Set(['message', 'body'])

/** Messages bring tenants to their page by the same code that is left out of its own column. */
function linkHider(db: LocalDb) {
  const codes = new Set(
    db
      .select<{ code: string | null }>(
        `SELECT track_code AS code FROM kos_lease_occupants
         UNION SELECT track_code FROM kos_guardians`,
      )
      .map(({ code }) => code)
      .filter(isText),
  )
  return (value: SqlValue | undefined) =>
    typeof value === 'string'
      ? value.replace(/[\w-]{12,}/g, (word) => (codes.has(word) ? '•••' : word))
      : value
}
