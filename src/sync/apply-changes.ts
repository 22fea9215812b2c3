import { nowIso } from '../db/clock'
import { fitsColumn } from '../db/column-values'
import { isConstraintFailure, type LocalDb } from '../db/local-db'
import { runWhileApplying, syncFlag } from '../store/sync-flag'
import { loadSyncSettings } from '../store/sync-settings'
import { readJson } from '../values/json'
import { forgetSetAside } from './deed-rows'
import { type Renumbered, renumberInUnsentTexts } from './document-codes'
import { keepToOneVersion, setAsideAtOnce } from './done-twice'
import { hasNotedVersions, noteArrived, noteTaken, versionsBefore } from './known-versions'
import { mergeRows, type TwoVersions, withAllEntries } from './merge-rows'
import { freeNumber } from './number-twice'
import { hasQueuedRows, queueRow } from './outbox'
import { columnsOf, type PulledChange, readChange } from './pulled-change'
import { noteNews } from './pulled-news'
import { readSyncedRow, type StoredRow, type SyncedTable } from './synced-tables'
import { afterBoth, afterMerging, hasComeFurther, isLater } from './versions'

/** What holds for all changes of a page, so that it is asked only once. */
interface Page {
  db: LocalDb
  ownDeviceId: string
  hasQueue: boolean
  hasExtras: boolean
  hasUnapplied: boolean
  /** Rows were changed here of which others may not know. */
  hasNoted: boolean
  /** A phone that joins has given no numbers yet. */
  isNumbering: boolean
  /** By their ids, the documents here that gave way to one that came. */
  renumbered: Map<string, Renumbered>
  news: PulledChange[]
}

/**
 * Takes over changes from the cloud, all of them or none. They are not sent back, but for rows that
 * were made of two versions. One that breaks a rule here is kept aside and holds up no other.
 */
export function applyChanges(db: LocalDb, changes: readonly unknown[], ownDeviceId: string | null) {
  if (changes.length === 0) return
  runWhileApplying(db, () => {
    const page: Page = {
      db,
      ownDeviceId: ownDeviceId ?? '',
      hasQueue: hasQueuedRows(db),
      hasExtras: hasRows(db, 'sync_row_extras'),
      hasUnapplied: hasRows(db, 'sync_unapplied_changes'),
      hasNoted: hasNotedVersions(db),
      isNumbering: !syncFlag(db, 'joining'),
      renumbered: new Map(),
      news: [],
    }
    for (const sent of changes) {
      const change = readChange(sent)
      if (change) applyOrKeep(page, change)
    }
    renumberInUnsentTexts(db, [...page.renumbered.values()])
    noteNews(db, [...page.news, ...keepToOneVersion(db, page.news)])
  })
}

type OwnTable = 'sync_row_extras' | 'sync_unapplied_changes'

const hasRows = (db: LocalDb, table: OwnTable) =>
  db.selectOne(`SELECT 1 FROM ${table} LIMIT 1`) !== undefined

const triedAt = new WeakMap<LocalDb, number>()

/** A name that was taken may be free by now, if anything was written since the last try. */
export function retryUnapplied(db: LocalDb, ownDeviceId: string | null) {
  if (triedAt.get(db) === db.writtenRows()) return
  const kept = db.select<{ change_json: string }>(
    'SELECT change_json FROM sync_unapplied_changes ORDER BY at, table_name, row_id',
  )
  const changes = kept.map(({ change_json }) => readJson(change_json, 'sync_unapplied_changes'))
  applyChanges(db, changes, ownDeviceId)
  triedAt.set(db, db.writtenRows())
}

function applyOrKeep(page: Page, change: PulledChange) {
  try {
    if (apply(page, change)) page.news.push(change)
  } catch (error) {
    const isUnreadable = error instanceof UnreadableRow
    if (!isUnreadable && !isConstraintFailure(error)) throw error
    if (isUnreadable || !setAsideAtOnce(page.db, change)) {
      keepAside(page, change)
      return
    }
    page.news.push(change)
  }
  // Whatever came later of the row takes the place of what waited.
  if (page.hasUnapplied) deleteOf(page.db, 'sync_unapplied_changes', change)
}

function keepAside(page: Page, { table, rowId, data, updatedAt, deviceId }: PulledChange) {
  const op = data ? 'UPSERT' : 'DELETE'
  const kept = { table: table.name, id: rowId, op, updatedAt, deviceId, data }
  page.db.execute(
    `INSERT INTO sync_unapplied_changes (table_name, row_id, change_json, at) VALUES (?, ?, ?, ?)
     ON CONFLICT (table_name, row_id) DO UPDATE SET change_json = excluded.change_json
     WHERE change_json <> excluded.change_json`,
    [table.name, rowId, JSON.stringify(kept), nowIso()],
  )
  page.hasUnapplied = true
}

/** Says whether the row is another one now. */
function apply(page: Page, change: PulledChange): boolean {
  const here = readSyncedRow(page.db, change.table, change.key)
  return here ? meet(page, change, here) : arrive(page, change)
}

/** The row is not here: it is new, or was deleted here. */
function arrive(page: Page, change: PulledChange) {
  const { db } = page
  const { table, rowId, data, updatedAt } = change
  if (!data) {
    forgetSetAside(db, table.name, rowId)
    return false
  }
  if (page.hasQueue) {
    const [deletion] = db.select<{ id: number; op: string; at: string }>(
      'SELECT id, op, at FROM sync_outbox WHERE table_name = ? AND row_id = ? ORDER BY id DESC LIMIT 1',
      [table.name, rowId],
    )
    if (deletion?.op === 'DELETE') {
      // It has still to be sent, and the cloud takes only what is later than the row it has.
      if (isLater({ updatedAt, deviceId: '~' }, { updatedAt: deletion.at, deviceId: '' })) {
        const at = afterBoth(updatedAt, deletion.at)
        db.execute('UPDATE sync_outbox SET at = ? WHERE id = ?', [at, deletion.id])
      }
      return false
    }
  }
  const isProfile = table.name === 'business_profile'
  if (isProfile && !isOldestProfile(db, change)) return false
  if (isPlannedTooLate(db, change)) {
    const at = afterBoth(updatedAt, undefined)
    const dropped = { ...data, deleted_at: at, updated_at: at, version: 2 }
    write(page, { ...change, data: dropped }, undefined)
    queueRow(db, table.name, rowId)
    return true
  }
  write(page, change, undefined)
  // Only now: one that breaks a rule must not leave the phone without any.
  if (isProfile) db.execute('DELETE FROM business_profile WHERE id <> ?', [rowId])
  return true
}

/** Both phones have the row. */
function meet(page: Page, change: PulledChange, here: StoredRow) {
  const { db, ownDeviceId } = page
  const { table, rowId, data, updatedAt, deviceId } = change
  // Nobody knows whether it is later, and what waits here is about to be sent.
  const isDated = !Number.isNaN(Date.parse(updatedAt ?? ''))
  if (!isDated && page.hasQueue && queuedAt(db, change)) return false
  const isOwn = ownDeviceId !== '' && deviceId === ownDeviceId
  const hasTime = table.columns.has('updated_at')
  const hereAt = hasTime ? here.updated_at : page.hasQueue && queuedAt(db, change)
  // After a backup was restored, the cloud may know better than this phone what it wrote.
  const sentIsLater = hereAt
    ? isLater({ updatedAt, deviceId }, { updatedAt: hereAt, deviceId: ownDeviceId })
    : !isOwn
  if (!data) return sentIsLater && remove(page, change)
  const sent = { ...here, ...columnsOf(table, data).known }
  if (isOwn || !hasTime) {
    if (page.hasNoted) noteTaken(db, { table: table.name, id: rowId, updatedAt: updatedAt ?? '' })
    return sentIsLater && write(page, change, here)
  }
  const before = page.hasNoted ? versionsBefore(db, change) : []
  const isNew = settle(page, change, { here, sent, sentIsLater, before })
  if (before.length > 0) {
    noteArrived(db, change, sent)
    // What this version doesn't know was not changed here.
    keepExtras(page, change, columnsOf(table, data).extras)
  }
  return isNew
}

/** Both versions have a time: what stands of them goes to the other phones if neither is it. */
function settle(page: Page, change: PulledChange, rows: TwoVersions<StoredRow>) {
  const { db } = page
  const { table, rowId, data = {}, updatedAt } = change
  const { here, sent, sentIsLater, before } = rows
  const version = standingVersion(table, rows)
  const standing = withAllEntries(table.name, version, version === here ? sent : here)
  if (standing === here && !sentIsLater) return false
  if (standing === sent && sentIsLater) return write(page, change, here)
  const agreedAt =
    before.length > 0
      ? afterMerging(here.updated_at, updatedAt, loadSyncSettings(db).deviceId ?? '')
      : afterBoth(here.updated_at, updatedAt)
  const agreed = { ...standing, updated_at: agreedAt }
  writeRow(page, change, agreed, here)
  if (version !== here) keepExtras(page, change, columnsOf(table, data).extras)
  queueRow(db, table.name, rowId)
  return standing !== here
}

function standingVersion(table: SyncedTable, rows: TwoVersions<StoredRow>): StoredRow {
  const { here, sent, sentIsLater, before } = rows
  if (hasComeFurther(table, here, sent)) return here
  if (hasComeFurther(table, sent, here)) return sent
  if (before.length > 0) return mergeRows(table.name, rows)
  if (!sentIsLater) return here
  // Nothing was changed here, but damaged settings must not take the place of others.
  return table.name === 'settings' ? mergeRows(table.name, { ...rows, before: [here] }) : sent
}

/** Rows that are rarely changed don't say when; one that waits to be sent is as new as that. */
const queuedAt = (db: LocalDb, { table, rowId }: PulledChange) =>
  db.selectOne<{ at: string | null }>(
    'SELECT max(at) AS at FROM sync_outbox WHERE table_name = ? AND row_id = ?',
    [table.name, rowId],
  )?.at

function remove({ db, hasExtras }: Page, change: PulledChange) {
  const { table, key } = change
  db.execute(`DELETE FROM "${table.name}" WHERE ${table.whereKey}`, key)
  if (hasExtras) deleteOf(db, 'sync_row_extras', change)
  return true
}

const deleteOf = (
  db: LocalDb,
  table: 'sync_row_extras' | 'sync_unapplied_changes',
  { table: { name }, rowId }: PulledChange,
) => db.execute(`DELETE FROM ${table} WHERE table_name = ? AND row_id = ?`, [name, rowId])

/** Says whether anything differed. */
function write(page: Page, change: PulledChange, here: StoredRow | undefined) {
  const { known, extras } = columnsOf(change.table, change.data ?? {})
  const differs = writeRow(page, change, known, here)
  keepExtras(page, change, extras)
  return differs
}

/** It holds something that no screen could reckon with. */
class UnreadableRow extends Error {}

/** Column names are those of the table, never the sender's. */
function writeRow(page: Page, change: PulledChange, row: StoredRow, here: StoredRow | undefined) {
  const { db } = page
  const { table, key } = change
  const columns = Object.keys(row)
  const values = Object.values(row)
  if (here && columns.every((column) => here[column] === row[column])) return false
  for (const [column, kind] of table.columns) {
    const value = row[column] ?? null
    // What is here already does no more harm than before.
    if (value === here?.[column] || fitsColumn(kind, value)) continue
    throw new UnreadableRow(`${table.name}.${column}`)
  }
  if (page.isNumbering && row.number !== here?.number) {
    freeNumber(db, change, row.number, page.renumbered)
  }
  if (!here) {
    const names = columns.map((column) => `"${column}"`).join(', ')
    const places = columns.map(() => '?').join(', ')
    db.execute(`INSERT INTO "${table.name}" (${names}) VALUES (${places})`, values)
    return true
  }
  const set = columns.map((column) => `"${column}" = ?`).join(', ')
  db.execute(`UPDATE "${table.name}" SET ${set} WHERE ${table.whereKey}`, [...values, ...key])
  return true
}

function keepExtras(page: Page, change: PulledChange, extras: object) {
  if (Object.keys(extras).length === 0) {
    if (page.hasExtras) deleteOf(page.db, 'sync_row_extras', change)
    return
  }
  page.hasExtras = true
  page.db.execute(
    `INSERT INTO sync_row_extras (table_name, row_id, data_json) VALUES (?, ?, ?)
     ON CONFLICT (table_name, row_id) DO UPDATE SET data_json = excluded.data_json`,
    [change.table.name, change.rowId, JSON.stringify(extras)],
  )
}

/** A business has one profile: the oldest stands on every phone. */
function isOldestProfile(db: LocalDb, { rowId, data }: PulledChange) {
  const createdAt = (time: unknown) => Date.parse(String(time)) || 0
  return db
    .select<{ created_at: string }>('SELECT created_at FROM business_profile WHERE id <> ?', [
      rowId,
    ])
    .every(({ created_at }) => createdAt(created_at) > createdAt(data?.created_at))
}

/** A line that another phone planned for a bill without knowing that the tenant has it already. */
function isPlannedTooLate(db: LocalDb, { table, data }: PulledChange) {
  return (
    table.name === 'bill_invoice_lines' &&
    data?.source === 'AUTO' &&
    data.kind !== 'LATE_FEE' &&
    !data.deleted_at &&
    Number(data.version ?? 1) === 1 &&
    db.selectOne(
      `SELECT 1 FROM bill_invoices i JOIN bill_invoice_lines l ON l.invoice_id = i.id
       WHERE i.id = ? AND i.deleted_at IS NULL AND i.issued_at IS NOT NULL AND l.version > 1 LIMIT 1`,
      [String(data.invoice_id)],
    ) !== undefined
  )
}
