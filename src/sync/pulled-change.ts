import type { SqlValue } from '../db/table'
import { isObject, isText, type JsonObject } from '../values/json'
import { type SyncedTable, splitRowId, syncedTables } from './synced-tables'

/** A change of another phone, or an older one of this phone, as the cloud hands it on. */
export interface PulledChange {
  table: SyncedTable
  rowId: string
  key: readonly string[]
  /** undefined: the row was deleted for good. */
  data: JsonObject | undefined
  updatedAt: string | undefined
  deviceId: string
}

/** undefined: it is about nothing that this version shares, or says neither a row nor a deletion. */
export function readChange(sent: unknown): PulledChange | undefined {
  if (!isObject(sent) || !isText(sent.table)) return undefined
  const table = syncedTables().get(sent.table)
  if (!table) return undefined
  const data = sent.op === 'UPSERT' && isObject(sent.data) ? sent.data : undefined
  // A row that was lost on its way deletes nothing.
  if (!data && sent.op !== 'DELETE') return undefined
  const key = keyOf(table, data) ?? splitRowId(table, isText(sent.id) ? sent.id : '')
  if (!key?.every(Boolean) || !travels(table, key)) return undefined
  return {
    table,
    key,
    rowId: key.join('|'),
    data: data && { ...data, ...Object.fromEntries(table.key.map((name, at) => [name, key[at]])) },
    updatedAt: isText(sent.updatedAt) ? sent.updatedAt : undefined,
    deviceId: isText(sent.deviceId) ? sent.deviceId : '',
  }
}

function keyOf({ key }: SyncedTable, data: JsonObject | undefined) {
  const values = key.map((column) => data?.[column])
  return values.every(isText) ? values : undefined
}

/** Settings that belong to one phone stay there, whatever anybody sends. */
const travels = ({ key, filter }: SyncedTable, values: readonly string[]) =>
  !filter || filter.values.includes(values[key.indexOf(filter.column)] ?? '')

/** What the table has room for, as SQLite stores it, and what only newer versions know. */
export function columnsOf({ columns }: SyncedTable, data: JsonObject) {
  const known: Record<string, SqlValue> = {}
  const extras: JsonObject = {}
  for (const [name, value] of Object.entries(data)) {
    if (columns.has(name)) known[name] = stored(value)
    else extras[name] = value
  }
  return { known, extras }
}

function stored(value: unknown): SqlValue {
  if (typeof value === 'boolean') return Number(value)
  return typeof value === 'object' && value !== null ? JSON.stringify(value) : (value as SqlValue)
}
