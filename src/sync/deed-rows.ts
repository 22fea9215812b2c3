/*
 * Gathers the rows that one deed wrote, those in their tables as well as those set aside, and
 * swaps them when another version of the deed is to stand. A row set aside is kept as JSON in
 * sync_other_versions and deleted from its table, so it can be put back later. The caller decides
 * through a predicate which rows stand, and gets back the rows that moved in either direction.
 */
import { deedTables, placeOfDeeds } from '../db/deeds'
import { EVERY_VERSION, versionOfRow } from '../db/ids'
import type { LocalDb } from '../db/local-db'
import type { ContractTableName } from '../db/schema/tables'
import { readJsonObject } from '../values/json'
import type { PulledChange } from './pulled-change'
import { type StoredRow, type SyncedTable, syncedTables } from './synced-tables'

export interface DeedRow {
  table: ContractTableName
  id: string
  version: string
  row: StoredRow
  isAside: boolean
}

export type Moved = Pick<PulledChange, 'table' | 'rowId' | 'data'>

/** All that is known of a deed, with what was set aside. */
export function rowsOf(db: LocalDb, deed: string): DeedRow[] {
  const inPlace = deedTables.flatMap((table) =>
    db
      .select<StoredRow>(`SELECT t.* FROM ${placeOfDeeds(table)}`, [JSON.stringify([deed])])
      .map((row) => deedRow(table, row, false)),
  )
  // Compared by id alone, whatever the table.
  const known = new Set(inPlace.map(({ id }) => id))
  const aside = rowsAside(db, deed)
  // One that came again may be newer than what was set aside.
  for (const { table, id } of aside) if (known.has(id)) forgetSetAside(db, table, id)
  // The list was read before the deletions above, so copies just forgotten have to be filtered out
  // here too.
  return [...inPlace, ...aside.filter(({ id }) => !known.has(id))]
}

export const rowsAside = (db: LocalDb, deed: string) =>
  db
    .select<{ table_name: ContractTableName; data_json: string }>(
      'SELECT table_name, data_json FROM sync_other_versions WHERE deed = ?',
      [deed],
    )
    .map(({ table_name, data_json }) => deedRow(table_name, readAside(data_json), true))

export function deedRow(table: ContractTableName, row: StoredRow, isAside: boolean): DeedRow {
  // The version is read from the id, except for a payment with a proof, which belongs to whichever
  // version stands.
  const id = String(row.id)
  // What was paid with a proof has an id that other devices know, too.
  const version = table === 'bill_payments' && row.proof_id ? EVERY_VERSION : versionOfRow(id)
  return { table, id, version, row, isAside }
}

const readAside = (json: string) =>
  readJsonObject(json, 'sync_other_versions.data_json') as StoredRow

export function setAside(db: LocalDb, deed: string, { table, id, row }: DeedRow) {
  db.execute('INSERT OR REPLACE INTO sync_other_versions VALUES (?, ?, ?, ?)', [
    table,
    id,
    deed,
    JSON.stringify(row),
  ])
  // Comes after the copy is written, as the row is then found nowhere else here.
  db.execute(`DELETE FROM ${table} WHERE id = ?`, [id])
}

function bringBack(db: LocalDb, { table, id, row }: DeedRow) {
  // Names in the stored JSON that the table has no column for are dropped, or the insert would
  // fail.
  const columns = Object.keys(row).filter((name) => syncedTables().get(table)?.columns.has(name))
  // A row already in place under the same key stays as it is.
  db.execute(
    `INSERT OR IGNORE INTO ${table} (${columns.map((name) => `"${name}"`).join(', ')})
     VALUES (${columns.map(() => '?').join(', ')})`,
    columns.map((name) => row[name] ?? null),
  )
  forgetSetAside(db, table, id)
}

/** It has still to reach the other phones if it was not sent before. */
export function readSetAside(db: LocalDb, { name }: SyncedTable, rowId: string) {
  const kept = db.selectOne<{ data_json: string }>(
    'SELECT data_json FROM sync_other_versions WHERE table_name = ? AND row_id = ?',
    [name, rowId],
  )
  return kept && readAside(kept.data_json)
}

export const forgetSetAside = (db: LocalDb, table: ContractTableName, rowId: string) =>
  db.execute('DELETE FROM sync_other_versions WHERE table_name = ? AND row_id = ?', [table, rowId])

/** What leaves goes first: it may have a key that what comes back needs. */
export function exchange(
  db: LocalDb,
  deed: string,
  rows: readonly DeedRow[],
  stands: (row: DeedRow) => boolean,
): Moved[] {
  // Rows in place that stand and rows aside that do not are left alone. With three rows in place
  // and two aside, and the version aside standing, three leave, two return and five are reported.
  const leaving = rows.filter((row) => !row.isAside && !stands(row))
  const returning = rows.filter((row) => row.isAside && stands(row))
  for (const row of leaving) setAside(db, deed, row)
  for (const row of returning) bringBack(db, row)
  return [...leaving, ...returning].map(({ table, id, row }) => ({
    table: syncedTables().get(table)!,
    rowId: id,
    data: row,
  }))
}
