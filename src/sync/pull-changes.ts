import type { LocalDb } from '../db/local-db'
import type { Caller } from '../store/api-client'
import { answerTaps } from '../store/periodic-work'
import { loadSyncSettings, updateSyncSettings } from '../store/sync-settings'
import { isObject } from '../values/json'
import { applyChanges } from './apply-changes'
import { forgetOldVersions } from './known-versions'
import { atPace, rowsAtOnce } from './rows-at-once'
import { callSync, type SyncingStore, unreadable, withRegistration } from './sync-call'

const PAGES_IN_A_RUN = 200

// What this phone sent itself is usually here, and left alone. After a copy from earlier was restored,
// it counts like what others sent, until all of it has come.
const CATCHING_UP = 'sync_catching_up'

export const catchUpFromHere = (db: LocalDb) => db.writeMeta(CATCHING_UP, '1')

export interface PullProgress {
  /** Rows that came so far. */
  rows: number
}

interface PullOptions {
  /** A joining phone reads to the end; a run leaves the rest to the next one. */
  maxPages?: number
  onPage?: (progress: PullProgress) => void
}

interface PulledPage {
  changes: unknown[]
  /** Never before the place from which it was asked. */
  cursor: number
  hasMore: boolean
  ownMark: number | null
}

/**
 * Takes over what other phones changed since the last time, page by page; returns how many rows of
 * others came. Fails when the cloud can't be reached: what came until then stays.
 */
export async function pullChanges(
  store: SyncingStore,
  { maxPages = PAGES_IN_A_RUN, onPage }: PullOptions = {},
): Promise<number> {
  const { db } = store
  let rows = 0
  let foreign = 0
  for (let count = 0; count < maxPages; count++) {
    const { cursor, ownMark } = loadSyncSettings(db)
    const mark = ownMark === null ? '' : `&ownMark=${ownMark}`
    const page = await askForPage(store, cursor, mark)
    // The same page would come for ever.
    if (page.hasMore && page.changes.length > 0 && page.cursor === cursor) throw unreadable(store)
    const { deviceId } = loadSyncSettings(db)
    const isCatchingUp = db.readMeta(CATCHING_UP) !== undefined
    // Place and rows are stored as one: after a page that failed, the next run asks for it again.
    db.transaction(() => {
      applyChanges(db, page.changes, isCatchingUp ? null : deviceId)
      if (isCatchingUp && !page.hasMore) {
        db.execute('DELETE FROM mobile_meta WHERE key = ?', [CATCHING_UP])
      }
      const next = { cursor: page.cursor, ownMark: page.hasMore ? ownMark : page.ownMark }
      if (next.cursor !== cursor || next.ownMark !== ownMark) updateSyncSettings(db, next)
      if (!page.hasMore) forgetOldVersions(db)
    })
    rows += page.changes.length
    foreign += page.changes.filter((change) => isForeign(change, deviceId)).length
    onPage?.({ rows })
    if (!page.hasMore || page.changes.length === 0) break
    await answerTaps()
  }
  return foreign
}

const isForeign = (change: unknown, ownDeviceId: string | null) =>
  !isObject(change) || ownDeviceId === null || change.deviceId !== ownDeviceId

async function askForPage(
  store: SyncingStore,
  cursor: number,
  rest: string,
  as?: Caller,
): Promise<PulledPage> {
  const rows = rowsAtOnce(store.db, 'pull')
  const path = `/api/v1/sync/pull?cursor=${cursor}&limit=${rows}${rest}`
  const answer = await atPace(
    store.db,
    { way: 'pull', rows },
    () => withRegistration(store, () => callSync(store, 'GET', path, as && { as })),
    ({ changes }) => (Array.isArray(changes) ? changes.length : 0),
  )
  const changes = answer.changes ?? []
  // Its place would be taken over, and what it was to bring would never come.
  if (!Array.isArray(changes)) throw unreadable(store)
  const next = Number.isSafeInteger(answer.nextCursor) ? (answer.nextCursor as number) : cursor
  return {
    changes,
    cursor: Math.max(cursor, next),
    hasMore: answer.hasMore === true,
    ownMark: Number.isSafeInteger(answer.ownMark) ? (answer.ownMark as number) : null,
  }
}

/** All that the cloud has of a table, page by page. */
async function* pagesOf(store: SyncingStore, table: string, as?: Caller) {
  for (let cursor = 0; ; ) {
    const page = await askForPage(store, cursor, `&tables=${table}`, as)
    yield page.changes.filter((change) => isObject(change) && change.table === table)
    if (!page.hasMore || page.cursor === cursor) return
    cursor = page.cursor
  }
}

/**
 * Whether the cloud holds the very store of this phone, as after its copy was restored on a new one.
 * `as`: where another token than this phone's leads.
 */
export async function isOwnStoreInCloud(store: SyncingStore, as?: Caller) {
  const own = store.db.select<{ id: string }>('SELECT id FROM business_profile').map(({ id }) => id)
  for await (const profiles of pagesOf(store, 'business_profile', as)) {
    if (profiles.some((profile) => isObject(profile) && own.includes(String(profile.id)))) {
      return true
    }
  }
  return false
}

/** Tables that this version began to share, or that older ones did not know, from the beginning. */
export async function pullNewTables(store: SyncingStore) {
  const { db } = store
  const tables = (db.readMeta('repull_tables') ?? '').split(',').filter(Boolean)
  if (tables.length === 0) return
  const end = loadSyncSettings(db).cursor
  const only = `&tables=${encodeURIComponent(tables.join(','))}`
  const isAsked = (change: unknown) => isObject(change) && tables.includes(String(change.table))
  for (let count = 0; end > 0; count++) {
    if (count === PAGES_IN_A_RUN) return
    const cursor = Number.parseInt(db.readMeta('repull_cursor') ?? '', 10) || 0
    const page = await askForPage(store, cursor, only)
    db.transaction(() => {
      applyChanges(db, page.changes.filter(isAsked), loadSyncSettings(db).deviceId)
      db.writeMeta('repull_cursor', String(page.cursor))
    })
    if (!page.hasMore || page.changes.length === 0 || page.cursor >= end) break
    await answerTaps()
  }
  db.execute("DELETE FROM mobile_meta WHERE key IN ('repull_tables', 'repull_cursor')")
}
