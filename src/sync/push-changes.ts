import { isoUtc, nowIso } from '../db/clock'
import { newId } from '../db/ids'
import type { LocalDb } from '../db/local-db'
import { ApiStatusError } from '../platform/http-transport'
import { DAY } from '../store/periodic-work'
import { loadSyncSettings, updateSyncSettings } from '../store/sync-settings'
import { isObject, isText, type JsonObject, readJsonObject } from '../values/json'
import { readSetAside } from './deed-rows'
import { noteNotTaken, noteSending, noteTaken } from './known-versions'
import { atPace, rowsAtOnce } from './rows-at-once'
import { callSync, type SyncingStore, withRegistration } from './sync-call'
import { readSyncedRow, splitRowId, syncedTables } from './synced-tables'
import { LAST_MOMENT } from './versions'

const BATCHES_IN_A_RUN = 40

interface SentChange {
  table: string
  id: string
  op: 'UPSERT' | 'DELETE'
  updatedAt: string
  data: JsonObject | null
}

interface Batch {
  changes: SentChange[]
  /** Also rows that no other phone would know what to do with. */
  rows: { table: string; rowId: string }[]
  /** What is queued after this was read has still to be sent. */
  upTo: number
}

/**
 * Sends the rows that wait, as they are now; returns how many went. They leave the queue only when
 * the cloud has answered, so one may go twice, and never not at all.
 */
export async function pushChanges(store: SyncingStore): Promise<number> {
  const { db } = store
  let sent = 0
  let size = mostRows(db)
  for (let count = 0; count < BATCHES_IN_A_RUN; count++) {
    const batch = readBatch(db, size)
    if (batch.rows.length === 0) break
    const { changes } = batch
    noteSending(db, changes)
    const answer = changes.length > 0 ? await sendOrBlame(store, changes) : []
    let refusals: Refusal[]
    if (!(answer instanceof ApiStatusError)) {
      refusals = answer
      sent += changes.length
    } else if (changes.length > 1) {
      size = Math.ceil(changes.length / 2)
      if (answer.status === TOO_LARGE) batchSizes.set(db, size)
      continue
    } else {
      refusals = await blame(store, changes, answer, sent)
      batchSizes.delete(db)
    }
    size = Math.min(mostRows(db), 2 * size)
    db.transaction(() => {
      insistOnDeletions(db, batch, refusals)
      settle(db, batch, refusals)
      for (const change of changes) {
        const isTaken = !refusals.some((refusal) => isAbout(refusal, change.table, change.id))
        if (isTaken) noteTaken(db, change)
        else noteNotTaken(db, change)
      }
    })
  }
  return sent
}

const TOO_LARGE = 413

/** What the cloud found too large is not tried again until the app is opened anew. */
const batchSizes = new WeakMap<LocalDb, number>()

const mostRows = (db: LocalDb) =>
  Math.min(rowsAtOnce(db, 'push'), batchSizes.get(db) ?? Number.POSITIVE_INFINITY)

/** Other refusals have nothing to do with what was sent. */
const isAboutContent = (error: unknown): error is ApiStatusError =>
  error instanceof ApiStatusError &&
  error.status >= 400 &&
  error.status < 500 &&
  ![401, 403, 408, 429].includes(error.status)

/** The refusal itself, when it may be the fault of a single row: ever fewer go until that one is found. */
async function sendOrBlame(store: SyncingStore, changes: SentChange[]) {
  try {
    return await sendBatch(store, changes)
  } catch (error) {
    if (isAboutContent(error)) return error
    throw error
  }
}

/** The one row is refused, unless the cloud takes nothing at all just now: then all of them wait. */
async function blame(
  store: SyncingStore,
  [change]: SentChange[],
  { message }: ApiStatusError,
  sent: number,
): Promise<Refusal[]> {
  if (sent === 0) await sendBatch(store, [])
  return change ? [{ table: change.table, id: change.id, reason: message }] : []
}

function readBatch(db: LocalDb, size: number): Batch {
  const upTo = db.selectOne<{ id: number | null }>('SELECT max(id) AS id FROM sync_outbox')?.id ?? 0
  const entries = db.select<{ table_name: string; row_id: string }>(
    'SELECT table_name, row_id FROM sync_outbox ORDER BY id LIMIT ?',
    // A row stands there once for each time that it was changed.
    [2 * size],
  )
  const rows = new Map<string, Batch['rows'][number]>()
  for (const { table_name: table, row_id: rowId } of entries) {
    if (rows.size < size) rows.set(`${table} ${rowId}`, { table, rowId })
  }
  return {
    changes: [...rows.values()].flatMap(({ table, rowId }) => readRow(db, table, rowId) ?? []),
    rows: [...rows.values()],
    upTo,
  }
}

function readRow(db: LocalDb, name: string, rowId: string): SentChange | undefined {
  const table = syncedTables().get(name)
  const key = table && splitRowId(table, rowId)
  if (!key) return undefined
  const row = readSyncedRow(db, table, key) ?? readSetAside(db, table, rowId)
  const queuedAt = () =>
    db.selectOne<{ at: string }>(
      'SELECT max(at) AS at FROM sync_outbox WHERE table_name = ? AND row_id = ?',
      [name, rowId],
    )!.at
  if (!row) return { table: name, id: rowId, op: 'DELETE', updatedAt: queuedAt(), data: null }
  const extras = db.selectOne<{ data_json: string }>(
    'SELECT data_json FROM sync_row_extras WHERE table_name = ? AND row_id = ?',
    [name, rowId],
  )
  return {
    table: name,
    id: rowId,
    op: 'UPSERT',
    updatedAt: isText(row.updated_at) ? row.updated_at : queuedAt(),
    data: {
      ...readJsonObject(extras?.data_json, 'sync_row_extras.data_json'),
      ...row,
    },
  }
}

interface Refusal {
  table: string
  /** undefined: every row of the table that was sent. */
  id: string | undefined
  reason: string
}

async function sendBatch(store: SyncingStore, changes: SentChange[]): Promise<Refusal[]> {
  const { db } = store
  const { ownMark } = loadSyncSettings(db)
  const body = { batchId: newId(), changes, ...(ownMark !== null && { ownMark }) }
  const answer = await atPace(db, { way: 'push', rows: changes.length }, () =>
    withRegistration(store, () => callSync(store, 'POST', '/api/v1/sync/push', { body })),
  )
  const next = Number.isSafeInteger(answer.ownMark) ? (answer.ownMark as number) : null
  if (next !== ownMark) updateSyncSettings(db, { ownMark: next })
  const ignored = Array.isArray(answer.ignored) ? answer.ignored.filter(isObject) : []
  return ignored.map(({ table, id, reason }) => ({
    table: String(table),
    id: isText(id) ? id : undefined,
    reason: isText(reason) ? reason : 'UNKNOWN',
  }))
}

/** The cloud has a later version of the row. */
const STALE = 'STALE'

const isAbout = (refusal: Refusal, table: string, rowId: string) =>
  refusal.table === table && (refusal.id ?? rowId) === rowId

/** What was refused is kept in sight; an older version than the cloud has needs nothing more. */
function settle(db: LocalDb, { rows, upTo }: Batch, refusals: readonly Refusal[]) {
  const hadRefused = db.selectOne('SELECT 1 FROM sync_refused_rows LIMIT 1') !== undefined
  for (const { table, rowId } of rows) {
    const key = [table, rowId]
    db.execute('DELETE FROM sync_outbox WHERE table_name = ? AND row_id = ? AND id <= ?', [
      ...key,
      upTo,
    ])
    if (hadRefused) {
      db.execute('DELETE FROM sync_refused_rows WHERE table_name = ? AND row_id = ?', key)
    }
    const refusal = refusals.find((other) => other.reason !== STALE && isAbout(other, table, rowId))
    if (refusal) {
      db.execute(
        'INSERT INTO sync_refused_rows (table_name, row_id, reason, at) VALUES (?, ?, ?, ?)',
        [...key, refusal.reason, nowIso()],
      )
    }
  }
}

/**
 * What is deleted for good, such as somebody's data, goes everywhere, although a phone whose clock is
 * ahead wrote it last.
 */
function insistOnDeletions(db: LocalDb, { changes, upTo }: Batch, refusals: readonly Refusal[]) {
  for (const { table, id, op, updatedAt } of changes) {
    const isStale = (refusal: Refusal) => refusal.reason === STALE && isAbout(refusal, table, id)
    if (op !== 'DELETE' || !refusals.some(isStale)) continue
    const later = Date.parse(updatedAt) + 30 * DAY
    if (later > LAST_MOMENT) continue
    // A row that went because another phone deleted it waits as a change.
    db.execute(
      `INSERT INTO sync_outbox (table_name, row_id, op, at)
       SELECT table_name, row_id, op, ? FROM (
         SELECT * FROM sync_outbox WHERE table_name = ? AND row_id = ? AND id <= ?
         ORDER BY id DESC LIMIT 1)
       WHERE op = 'DELETE'`,
      [isoUtc(new Date(later)), table, id, upTo],
    )
  }
}
