import type { LocalDb } from '../../db/local-db'
import { insertRow, updateRow } from '../../db/rows'
import type { TableName } from '../../db/schema/tables'
import type { BindValue } from '../../db/table'

type Columns = Record<string, BindValue>

/** For tables that only other editions have, so that the schema here knows nothing of their columns. */
export const insertOther = (db: LocalDb, table: string, row: Columns) =>
  insertRow(db, table as TableName, row as never)

export const updateOther = (db: LocalDb, table: string, id: string, changes: Columns) =>
  updateRow(db, table as TableName, changes as never, 'id = ?', [id])

/** Those of the tables that the file has. */
export const presentTables = (db: LocalDb, names: readonly string[]) =>
  db
    .select<{ name: string }>(
      `SELECT name FROM sqlite_schema
       WHERE type = 'table' AND name IN (SELECT value FROM json_each(?))`,
      [JSON.stringify(names)],
    )
    .map(({ name }) => name)

export const isPresent = (db: LocalDb, table: string) => presentTables(db, [table]).length > 0
