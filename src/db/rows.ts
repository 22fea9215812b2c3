import { notFound } from '../values/app-error'
import { justAfter, laterThan, nowIso } from './clock'
import type { LocalDb } from './local-db'
import type { NewRow, Row, RowChanges, TableName } from './schema/tables'
import type { BindValue, NewerCode } from './table'

/**
 * Refuses columns that the table lacks, also out of a spread, and codes that it doesn't state. A code
 * that comes as any text was checked where it came in.
 */
type Known<T extends TableName, Values> = {
  [Name in keyof Values]: string extends Name
    ? Values[Name]
    : Name extends keyof Row<T>
      ? NewerCode extends Row<T>[Name]
        ? string extends Values[Name]
          ? Values[Name]
          : Row<T>[Name] | undefined
        : Values[Name]
      : never
}

export function insertRow<T extends TableName, const Values extends NewRow<T>>(
  db: LocalDb,
  table: T,
  row: Values & Known<T, Values>,
) {
  const columns = definedEntries(row)
  db.execute(
    `INSERT INTO "${table}" (${columns.map(([name]) => `"${name}"`).join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`,
    columns.map(([, value]) => value),
  )
}

export function updateRow<T extends TableName, const Values extends RowChanges<T>>(
  db: LocalDb,
  table: T,
  changes: Values & Known<T, Values>,
  where: string,
  parameters: readonly BindValue[],
) {
  const columns = definedEntries(changes)
  db.execute(
    `UPDATE "${table}" SET ${columns.map(([name]) => `"${name}" = ?`).join(', ')} WHERE ${where}`,
    [...columns.map(([, value]) => value), ...parameters],
  )
}

type TableWithDeletion = {
  [T in TableName]: Row<T> extends { id: string; deleted_at: string | null } ? T : never
}[TableName]

/** Also a deleted row: older rows still name it. */
export const findRow = <T extends TableWithDeletion>(
  db: LocalDb,
  table: T,
  id: string | null | undefined,
) => db.selectOne<Row<T>>(`SELECT * FROM "${table}" WHERE id = ?`, [id ?? null])

/** Many at once, by their ids. */
export const findRows = <T extends TableWithDeletion>(
  db: LocalDb,
  table: T,
  ids: readonly (string | null | undefined)[],
) =>
  new Map(
    db
      .select<Row<T> & { id: string }>(
        `SELECT * FROM "${table}" WHERE id IN (SELECT value FROM json_each(?))`,
        [JSON.stringify(ids)],
      )
      .map((row) => [row.id, row]),
  )

/** For a change of the row: a deleted one is not found. `what` names it to the user. */
export function requireRow<T extends TableWithDeletion>(
  db: LocalDb,
  table: T,
  id: string,
  what: string,
) {
  const row = findRow(db, table, id)
  if (!row || row.deleted_at) throw notFound(what)
  return row
}

type Stamps = { id: string; updated_at: string; version: number | null }

export type StampedTable = { [T in TableName]: Row<T> extends Stamps ? T : never }[TableName]

/**
 * Writes what differs from the row as it was read, as the row's next version, and says whether
 * anything did: a needless update would travel to every phone. `at`: when it happened, for what this
 * phone only hears of; what other phones changed since then holds against it.
 */
export const changeRow = <T extends StampedTable, const Values extends RowChanges<T>>(
  db: LocalDb,
  table: T,
  row: Row<T>,
  changes: Values & Known<T, Values>,
  at?: string,
) => writeChanges(db, table, row, changes, ((row as unknown as Stamps).version ?? 1) + 1, at)

/** The same without a new version: so do all devices of a business with the rows of bills. */
export const changeRowInPlace = <T extends StampedTable, const Values extends RowChanges<T>>(
  db: LocalDb,
  table: T,
  row: Row<T>,
  changes: Values & Known<T, Values>,
) => writeChanges(db, table, row, changes)

function writeChanges<T extends StampedTable>(
  db: LocalDb,
  table: T,
  row: Row<T>,
  changes: RowChanges<T>,
  version?: number,
  at?: string,
) {
  const before = row as Record<string, BindValue>
  const different = definedEntries(changes).filter(
    ([name, value]) => before[name] !== (typeof value === 'boolean' ? Number(value) : value),
  )
  if (different.length === 0) return false
  const { id, updated_at } = row as unknown as Stamps
  const next: object = {
    ...Object.fromEntries(different),
    updated_at: at === undefined ? laterThan(updated_at) : justAfter(updated_at, at),
    version,
  }
  updateRow(db, table, next as never, 'id = ?', [id])
  return true
}

/** For good: other phones delete these rows, too. */
export function deleteByIds(db: LocalDb, table: TableWithId, ids: readonly string[]) {
  const list = JSON.stringify(ids)
  db.execute(`DELETE FROM "${table}" WHERE id IN (SELECT value FROM json_each(?))`, [list])
  // While sync is switched off nothing is queued, and what is gone can't be found again later.
  db.execute(
    `INSERT INTO sync_outbox (table_name, row_id, op, at) SELECT ?, value, 'DELETE', ? FROM json_each(?)
     WHERE (SELECT value FROM sync_flags WHERE key = 'enabled') = '0'
       AND (SELECT value FROM sync_flags WHERE key = 'applying') IS NOT '1'`,
    [table, nowIso(), list],
  )
}

type TableWithId = { [T in TableName]: Row<T> extends { id: string } ? T : never }[TableName]

const definedEntries = (row: object) =>
  Object.entries(row).filter((entry): entry is [string, BindValue] => entry[1] !== undefined)
