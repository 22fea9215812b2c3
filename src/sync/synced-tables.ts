import { appContract, type ContractTable } from '../db/contract'
import type { LocalDb } from '../db/local-db'
import { type ContractTableName, contractTables } from '../db/schema/tables'
import type { Column, SqlValue } from '../db/table'

export type StoredRow = Record<string, SqlValue>

/** A table whose rows travel. Names that came from outside reach SQL only through here. */
export interface SyncedTable {
  name: ContractTableName
  key: readonly string[]
  /** Only rows whose column holds one of the values travel. */
  filter: ContractTable['syncFilter']
  /** A row that reached one of the values never goes back. */
  terminal: NonNullable<ContractTable['merge']>['terminal'] | undefined
  columns: ReadonlyMap<string, Column>
  /** Finds one row by its key values. */
  whereKey: string
}

let tables: ReadonlyMap<string, SyncedTable> | undefined

/** In the order in which the business lists them: parents come before what belongs to them. */
export function syncedTables() {
  tables ??= new Map(
    appContract()
      .tables.filter(({ synced }) => synced)
      .map((table) => [table.name, syncedTable(table)]),
  )
  return tables
}

const syncedTable = ({ name, syncKey, syncFilter, merge }: ContractTable) => ({
  name,
  key: syncKey,
  filter: syncFilter,
  terminal: merge?.terminal,
  columns: new Map(Object.entries<Column>(contractTables[name].columns)),
  whereKey: syncKey.map((column) => `"${column}" = ?`).join(' AND '),
})

/** The values of a row's key; undefined when the text holds too few. The last one may hold bars. */
export function splitRowId({ key }: Pick<SyncedTable, 'key'>, rowId: string) {
  const parts = rowId.split('|')
  if (parts.length < key.length) return undefined
  return [...parts.slice(0, key.length - 1), parts.slice(key.length - 1).join('|')]
}

export const readSyncedRow = (
  db: LocalDb,
  { name, whereKey }: SyncedTable,
  key: readonly string[],
): StoredRow | undefined => db.selectOne(`SELECT * FROM "${name}" WHERE ${whereKey}`, key)
