import { appClock, isoUtc, nowIso } from '../db/clock'
import type { LocalDb } from '../db/local-db'
import type { TableName } from '../db/schema/tables'
import { HOUR } from '../store/periodic-work'
import { readJsonObject } from '../values/json'
import type { PulledChange } from './pulled-change'
import type { StoredRow } from './synced-tables'
import { afterMerging, SOON_MS } from './versions'

/**
 * What this phone knows of the rows that were changed here, in `sync_before`: how each was, and what the
 * cloud had of it since. Two phones that get their line back together may both send before they hear of
 * each other, and only the first can mend that: so all of it stays noted for an hour.
 */
const KEPT_MS = HOUR

type Change = Pick<PulledChange, 'table' | 'rowId' | 'updatedAt' | 'deviceId' | 'data'>

interface NotedVersion {
  updated_at: string
  known_since: string | null
  row: StoredRow
}

export const hasNotedVersions = (db: LocalDb) =>
  db.selectOne('SELECT 1 FROM sync_before LIMIT 1') !== undefined

/**
 * The versions by which the sender of a change may have gone, beginning with the last that it surely knew.
 * Empty: nothing was changed here.
 */
export function versionsBefore(db: LocalDb, change: Change): StoredRow[] {
  const noted = db
    .select<Omit<NotedVersion, 'row'> & { row_json: string }>(
      `SELECT updated_at, known_since, row_json FROM sync_before
       WHERE table_name = ? AND row_id = ? ORDER BY rowid`,
      [change.table.name, change.rowId],
    )
    .map(({ row_json, ...version }) => {
      const row = readJsonObject(row_json, 'sync_before.row_json') as StoredRow
      return { ...version, row }
    })
  const last = noted.findLastIndex((version) => knew(change, version))
  return noted.slice(Math.max(0, last)).map(({ row }) => row)
}

function knew(
  { updatedAt = '', deviceId, data }: Change,
  { updated_at, known_since, row }: NotedVersion,
) {
  // Merged with this very version: no clock or count says that as surely.
  if (updatedAt === afterMerging(updated_at, undefined, deviceId)) return true
  // Each change counts on from what it replaces: this one does not, whatever the clock of its phone says.
  if (Number(data?.version) <= Number(row.version)) return false
  if (known_since !== null && updatedAt > known_since) return true
  const after = Date.parse(updatedAt) - Date.parse(updated_at)
  return after > 0 && after <= SOON_MS
}

/** What came is in the cloud now: whoever changes the row from here on has it. */
export const noteArrived = (
  db: LocalDb,
  { table, rowId, updatedAt = '' }: Change,
  row: StoredRow,
) =>
  db.execute(
    `INSERT OR REPLACE INTO sync_before
       (table_name, row_id, updated_at, known_since, noted_at, row_json)
     VALUES (?, ?, ?, ?, ?, ?)`,
    [table.name, rowId, updatedAt, updatedAt, nowIso(), JSON.stringify(row)],
  )

interface SentRow {
  table: string
  id: string
  updatedAt: string
  data: object | null
}

/** Before they go: when no answer comes, the cloud may have them all the same. */
export function noteSending(db: LocalDb, rows: readonly SentRow[]) {
  if (!hasNotedVersions(db)) return
  db.execute(
    `INSERT OR IGNORE INTO sync_before
       (table_name, row_id, updated_at, known_since, noted_at, row_json)
     SELECT s.value ->> 'table', s.value ->> 'id', s.value ->> 'updatedAt', NULL, ?, s.value -> 'data'
     FROM json_each(?) s
     WHERE s.value ->> 'data' IS NOT NULL AND EXISTS (
       SELECT 1 FROM sync_before WHERE table_name = s.value ->> 'table' AND row_id = s.value ->> 'id')`,
    [nowIso(), JSON.stringify(rows)],
  )
}

/** The cloud has this version, and nobody has replaced it yet. */
export const noteTaken = (db: LocalDb, { table, id, updatedAt }: Omit<SentRow, 'data'>) =>
  db.execute(
    `UPDATE sync_before SET known_since = ?1, noted_at = ?1
     WHERE table_name = ?2 AND row_id = ?3 AND updated_at = ?4 AND known_since IS NULL`,
    [nowIso(), table, id, updatedAt],
  )

/** It has a later one, or refuses the row: nobody ever sees this version. */
export const noteNotTaken = (db: LocalDb, { table, id, updatedAt }: Omit<SentRow, 'data'>) =>
  db.execute(
    `DELETE FROM sync_before
     WHERE table_name = ? AND row_id = ? AND updated_at = ? AND known_since IS NULL`,
    [table, id, updatedAt],
  )

/** After all was fetched. What is not sent yet stays noted, however long that takes. */
export function forgetOldVersions(db: LocalDb) {
  if (!hasNotedVersions(db)) return
  const before = isoUtc(new Date(appClock().getTime() - KEPT_MS))
  db.execute(
    `DELETE FROM sync_before AS old WHERE noted_at < ?1 AND EXISTS (
       SELECT 1 FROM sync_before WHERE table_name = old.table_name AND row_id = old.row_id
         AND rowid > old.rowid AND known_since IS NOT NULL AND noted_at < ?1)`,
    [before],
  )
  const waits = (table: TableName) =>
    `SELECT 1 FROM ${table} WHERE table_name = old.table_name AND row_id = old.row_id`
  db.execute(
    `DELETE FROM sync_before AS old WHERE noted_at < ?
       AND NOT EXISTS (${waits('sync_before')} AND rowid > old.rowid)
       AND NOT EXISTS (${waits('sync_outbox')})
       AND NOT EXISTS (${waits('sync_refused_rows')})`,
    [before],
  )
}

/** What these rows held is to be found nowhere any more. */
export const forgetVersionsOf = (db: LocalDb, table: string, rowIds: readonly string[]) =>
  db.execute(
    'DELETE FROM sync_before WHERE table_name = ? AND row_id IN (SELECT value FROM json_each(?))',
    [table, JSON.stringify(rowIds)],
  )

export const forgetAllVersions = (db: LocalDb) => db.execute('DELETE FROM sync_before')
