import type { Column, NewerCode, NewRowOf, RowOf, SqlValue, Table } from '../table'
import { billingTables } from './billing'
import { customerTables } from './customers'
import { deviceTables, type ownTables } from './device'
import { goodsTables } from './goods'
import { communityTables } from './kos-community'
import { gateTables } from './kos-gate'
import { leaseTables } from './kos-leases'
import { operationTables } from './kos-operations'
import { roomTables } from './kos-rooms'
import { moneyTables } from './money'
import { storeTables } from './store'

/** The tables that the phones and the desktop application of a business agree on. */
export const contractTables = {
  ...storeTables,
  ...goodsTables,
  ...customerTables,
  ...moneyTables,
  ...billingTables,
  ...roomTables,
  ...leaseTables,
  ...operationTables,
  ...communityTables,
  ...gateTables,
  ...deviceTables,
}

type AllTables = typeof contractTables & typeof ownTables

export type ContractTableName = keyof typeof contractTables
export const contractTableNames = Object.keys(contractTables) as ContractTableName[]
export type TableName = keyof AllTables
type ColumnsOf<T extends TableName> = AllTables[T] extends Table<infer C> ? C : never
export type Row<T extends TableName> = RowOf<ColumnsOf<T>>
export type NewRow<T extends TableName> = NewRowOf<ColumnsOf<T>>
export type RowChanges<T extends TableName> = Partial<NewRow<T>>
/** What this version knows of the codes in a column. */
export type CodeIn<T extends TableName, C extends keyof Row<T>> = Exclude<
  Row<T>[C],
  NewerCode | null
>

/** What stands in the personal columns of a table once their tenant is forgotten. */
export const erasedValues = <T extends ContractTableName>(table: T) =>
  Object.fromEntries(
    Object.entries<Column & { erased?: SqlValue }>(contractTables[table].columns).flatMap(
      ([name, { erased }]) => (erased === undefined ? [] : [[name, erased]]),
    ),
  ) as RowChanges<T>
