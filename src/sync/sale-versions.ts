import { isOfVersion, isStableId } from '../db/ids'
import type { LocalDb } from '../db/local-db'
import { isText, type JsonObject, readJsonObject } from '../values/json'
import type { PulledChange } from './pulled-change'
import { type StoredRow, type SyncedTable, syncedTables } from './synced-tables'

/** How a sale's own rows name it. All but the lines bear its time. */
const partsOfSale = {
  sale_items: { column: 'sale_id', only: '' },
  payments: { column: 'sale_id', only: '' },
  receivables: { column: 'sale_id', only: '' },
  account_transactions: { column: 'ref_id', only: " AND ref_type = 'sale'" },
  customer_credits: { column: 'ref_id', only: " AND ref_type = 'sale'" },
} as const

type Part = keyof typeof partsOfSale

const isPart = (name: string): name is Part => name in partsOfSale

/**
 * Two phones may settle one thing with different sums before they hear of each other. One version of
 * the sale stands on all of them, and only what was written with it counts. The rest is set aside,
 * not deleted: the other version may still take its place, such as when it was cancelled elsewhere.
 */
export function keepToOneVersion(db: LocalDb, changes: readonly PulledChange[]) {
  for (const id of new Set(changes.flatMap(saleIdOf))) {
    const sale = db.selectOne<{ at: string }>('SELECT at FROM sales WHERE id = ?', [id])
    if (!sale) continue
    const belongs = (table: string, row: JsonObject) =>
      table === 'sale_items' ? isOfVersion(String(row.id), id, sale.at) : row.at === sale.at
    setAside(db, id, belongs)
    bringBack(db, id, belongs)
  }
}

type Belongs = (table: string, row: JsonObject) => boolean

/** Only sales that another phone may have made, too. */
function saleIdOf({ table: { name }, rowId, data }: PulledChange): string[] {
  const id = name === 'sales' ? rowId : isPart(name) && data?.[partsOfSale[name].column]
  return isText(id) && isStableId(id) ? [id] : []
}

function setAside(db: LocalDb, saleId: string, belongs: Belongs) {
  for (const [table, { column, only }] of Object.entries(partsOfSale)) {
    const rows = db.select<StoredRow>(`SELECT * FROM ${table} WHERE ${column} = ?${only}`, [saleId])
    for (const row of rows.filter((row) => !belongs(table, row))) {
      db.execute('INSERT OR REPLACE INTO sync_set_aside_rows VALUES (?, ?, ?, ?)', [
        table,
        row.id ?? null,
        saleId,
        JSON.stringify(row),
      ])
      db.execute(`DELETE FROM ${table} WHERE id = ?`, [row.id ?? null])
    }
  }
}

function bringBack(db: LocalDb, saleId: string, belongs: Belongs) {
  const rows = db.select<{ table_name: Part; row_id: string; data_json: string }>(
    'SELECT table_name, row_id, data_json FROM sync_set_aside_rows WHERE sale_id = ?',
    [saleId],
  )
  for (const { table_name: table, row_id, data_json } of rows) {
    const row = readJsonObject(data_json, 'sync_set_aside_rows.data_json') as StoredRow
    if (!belongs(table, row)) continue
    const columns = Object.keys(row).filter((name) => syncedTables().get(table)?.columns.has(name))
    db.execute(
      `INSERT OR IGNORE INTO ${table} (${columns.map((name) => `"${name}"`).join(', ')})
       VALUES (${columns.map(() => '?').join(', ')})`,
      columns.map((name) => row[name] ?? null),
    )
    forgetSetAside(db, table, row_id)
  }
}

/** It has still to reach the other phones if it was not sent before. */
export function readSetAside(db: LocalDb, { name }: SyncedTable, rowId: string) {
  const kept = isPart(name)
    ? db.selectOne<{ data_json: string }>(
        'SELECT data_json FROM sync_set_aside_rows WHERE table_name = ? AND row_id = ?',
        [name, rowId],
      )
    : undefined
  return kept && (readJsonObject(kept.data_json, 'sync_set_aside_rows.data_json') as StoredRow)
}

export const forgetSetAside = (db: LocalDb, table: string, rowId: string) =>
  db.execute('DELETE FROM sync_set_aside_rows WHERE table_name = ? AND row_id = ?', [table, rowId])
