import { isStableId, versionOfRow } from '../db/ids'
import type { LocalDb } from '../db/local-db'
import { isText, readJsonObject } from '../values/json'
import type { PulledChange } from './pulled-change'
import { type StoredRow, type SyncedTable, syncedTables } from './synced-tables'

/** How a sale's own rows name it. */
const partsOfSale = {
  sale_items: { column: 'sale_id', only: '' },
  payments: { column: 'sale_id', only: '' },
  receivables: { column: 'sale_id', only: '' },
  account_transactions: { column: 'ref_id', only: " AND ref_type IN ('sale', 'sale_void')" },
  customer_credits: { column: 'ref_id', only: " AND ref_type IN ('sale', 'sale_void')" },
} as const

type Part = keyof typeof partsOfSale

const isPart = (name: string): name is Part => name in partsOfSale

interface PartRow {
  table: Part
  version: string
  row: StoredRow
  isAside: boolean
}

/**
 * Two phones may settle one thing with different sums before they hear of each other. One version of
 * the sale stands on all of them, and only what was written with it counts. The rest is set aside,
 * not deleted: the other version may still take its place, such as when it was cancelled elsewhere.
 */
export function keepToOneVersion(db: LocalDb, changes: readonly PulledChange[]) {
  const ids = new Set<string>()
  for (const change of changes) {
    const id = saleIdOf(change)
    if (!id) continue
    ids.add(id)
    // It came again, and may be newer than what was set aside.
    forgetSetAside(db, change.table.name, change.rowId)
  }
  for (const id of ids) {
    const rows = [...rowsInPlace(db, id), ...rowsAside(db, id)]
    const versions = new Set(linesOf(rows).map(({ version }) => version))
    const standing = versions.size > 1 && standingVersionOf(db, id, rows, [...versions].sort())
    if (!standing) continue
    for (const part of rows) {
      if (part.isAside && part.version === standing) bringBack(db, part)
      // What was written later, by others, belongs to whatever stands.
      else if (!part.isAside && part.version !== standing && versions.has(part.version)) {
        setAside(db, id, part)
      }
    }
  }
}

/** Only sales that another phone may have made, too. */
function saleIdOf({ table: { name }, rowId, data }: PulledChange) {
  const id = name === 'sales' ? rowId : isPart(name) && data?.[partsOfSale[name].column]
  return isText(id) && isStableId(id) ? id : undefined
}

const linesOf = (rows: readonly PartRow[]) => rows.filter(({ table }) => table === 'sale_items')

/** That which the sale itself tells of; undefined while its lines are still on their way. */
function standingVersionOf(
  db: LocalDb,
  id: string,
  rows: readonly PartRow[],
  versions: readonly string[],
) {
  const sale = db.selectOne<{ worth: number; paid: number }>(
    `SELECT grand_total - rounding_adjustment AS worth, paid_total + change_amount AS paid
     FROM sales WHERE id = ?`,
    [id],
  )
  const sumOf = (table: Part, column: string, of: string) =>
    rows
      .filter((part) => part.table === table && part.version === of)
      .reduce((sum, { row }) => sum + Number(row[column]), 0)
  const worthy = versions.filter((version) => sumOf('sale_items', 'total', version) === sale?.worth)
  return worthy.find((version) => sumOf('payments', 'amount', version) === sale?.paid) ?? worthy[0]
}

const rowsInPlace = (db: LocalDb, saleId: string) =>
  Object.entries(partsOfSale).flatMap(([table, { column, only }]) =>
    db
      .select<StoredRow>(`SELECT * FROM ${table} WHERE ${column} = ?${only}`, [saleId])
      .map((row) => partRow(table as Part, row, false)),
  )

const rowsAside = (db: LocalDb, saleId: string) =>
  db
    .select<{ table_name: Part; data_json: string }>(
      'SELECT table_name, data_json FROM sync_set_aside_rows WHERE sale_id = ?',
      [saleId],
    )
    .map(({ table_name, data_json }) => partRow(table_name, readAside(data_json), true))

const partRow = (table: Part, row: StoredRow, isAside: boolean): PartRow => ({
  ...{ table, row, isAside },
  version: versionOfRow(String(row.id)),
})

const readAside = (json: string) =>
  readJsonObject(json, 'sync_set_aside_rows.data_json') as StoredRow

function setAside(db: LocalDb, saleId: string, { table, row }: PartRow) {
  const id = String(row.id)
  db.execute('INSERT OR REPLACE INTO sync_set_aside_rows VALUES (?, ?, ?, ?)', [
    ...[table, id, saleId],
    JSON.stringify(row),
  ])
  db.execute(`DELETE FROM ${table} WHERE id = ?`, [id])
}

function bringBack(db: LocalDb, { table, row }: PartRow) {
  const columns = Object.keys(row).filter((name) => syncedTables().get(table)?.columns.has(name))
  db.execute(
    `INSERT OR IGNORE INTO ${table} (${columns.map((name) => `"${name}"`).join(', ')})
     VALUES (${columns.map(() => '?').join(', ')})`,
    columns.map((name) => row[name] ?? null),
  )
  forgetSetAside(db, table, String(row.id))
}

/** It has still to reach the other phones if it was not sent before. */
export function readSetAside(db: LocalDb, { name }: SyncedTable, rowId: string) {
  const kept = isPart(name)
    ? db.selectOne<{ data_json: string }>(
        'SELECT data_json FROM sync_set_aside_rows WHERE table_name = ? AND row_id = ?',
        [name, rowId],
      )
    : undefined
  return kept && readAside(kept.data_json)
}

export const forgetSetAside = (db: LocalDb, table: string, rowId: string) =>
  db.execute('DELETE FROM sync_set_aside_rows WHERE table_name = ? AND row_id = ?', [table, rowId])
