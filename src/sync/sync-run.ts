import { appClock, nowIso } from '../db/clock'
import type { LocalDb } from '../db/local-db'
import { MINUTE, SECOND } from '../store/periodic-work'
import { syncFlag } from '../store/sync-flag'
import {
  loadSyncSettings,
  type SyncError,
  type SyncSettings,
  updateSyncSettings,
} from '../store/sync-settings'
import { AppError } from '../values/app-error'
import { retryUnapplied } from './apply-changes'
import { tellNews, tellSynced } from './news-listeners'
import { hasQueuedRows } from './outbox'
import { pullChanges, pullNewTables } from './pull-changes'
import { pushChanges } from './push-changes'
import { isRegistrationOld, registerAgain, type SyncingStore } from './sync-call'
import { refreshTrackAddress } from './track-address'

interface SyncState {
  running: Promise<void> | undefined
  /** Runs in a row in which nothing came and all had been sent. */
  idleRuns: number
  endedAt: number
}

const states = new WeakMap<LocalDb, SyncState>()

function stateOf(db: LocalDb): SyncState {
  const state = states.get(db) ?? {
    running: undefined,
    idleRuns: 0,
    endedAt: Number.NEGATIVE_INFINITY,
  }
  states.set(db, state)
  return state
}

export const isSyncRunning = (db: LocalDb) => stateOf(db).running !== undefined

/** Often while something is urgent or on the move, else now and then. */
export function isSyncDue(db: LocalDb, isUrgent: boolean) {
  const { endedAt, idleRuns } = stateOf(db)
  const pause = isUrgent ? 5 : idleRuns < 6 ? 10 : 30
  // Asked every few seconds, never quite on time.
  return performance.now() - endedAt >= (pause - 1) * SECOND
}

/**
 * Sends what this phone changed and fetches what others did. Who asks while a run is on its way
 * waits for that one. A failure is not the caller's: `syncStatus` tells it.
 */
export function runSync(store: SyncingStore): Promise<void> {
  const state = stateOf(store.db)
  state.running ??= run(store, state).finally(() => {
    state.running = undefined
    state.endedAt = performance.now()
  })
  return state.running
}

async function run(store: SyncingStore, state: SyncState) {
  const { db } = store
  if (!loadSyncSettings(db).enabled || syncFlag(db, 'joining')) return
  try {
    const moved = await exchange(store)
    if (moved > 0) state.idleRuns = -1
    noteRun(db, { lastError: null })
    await refreshTrackAddress(store)
    tellSynced(db)
  } catch (error) {
    noteRun(db, { lastError: syncErrorOf(error) })
  } finally {
    state.idleRuns = hasQueuedRows(db) ? 0 : state.idleRuns + 1
    tellNews(db)
  }
}

/** Two are enough unless others send all the time. */
const MOST_ROUNDS = 5

async function exchange(store: SyncingStore) {
  const { cloud } = store
  if (!(await cloud.apiToken())) {
    throw new AppError('NO_TOKEN', 'HP ini belum terhubung. Masuk ke akun pemilik dulu.')
  }
  // The list of phones can wait, what they share can't.
  if (isRegistrationOld(store)) await registerAgain(store).catch(() => {})
  let moved = 0
  // What others did comes first, so that what is sent goes on from there. Who sent in the same moment
  // had not heard of it, and only this phone can mend that: it looks once more.
  for (let round = 0; round < MOST_ROUNDS; round++) {
    const fetched = await fetchChanges(store)
    const sent = await pushChanges(store)
    if (fetched instanceof Error) throw fetched
    moved += fetched + sent
    if (sent === 0) break
  }
  return moved
}

/** What can't be read must not keep this phone from sending; without a line there is no use in trying. */
async function fetchChanges(store: SyncingStore): Promise<number | Error> {
  const { db } = store
  try {
    await pullNewTables(store)
    const rows = await pullChanges(store)
    retryUnapplied(db, loadSyncSettings(db).deviceId)
    return rows
  } catch (error) {
    const isDead = error instanceof AppError && error.code === 'SYNC_UNREACHABLE'
    if (isDead || !(error instanceof Error)) throw error
    return error
  }
}

/** Every open screen reads again after this, so a run without news is noted once a minute. */
function noteRun(db: LocalDb, { lastError }: Pick<SyncSettings, 'lastError'>) {
  const before = loadSyncSettings(db)
  // Switched off meanwhile: there is nothing left to worry about.
  if (!before.enabled) return
  const now = nowIso()
  if (lastError) {
    if (before.lastError?.code !== lastError.code) updateSyncSettings(db, { lastError })
    return
  }
  const isRecent = Math.abs(Date.parse(before.lastPullAt ?? '') - appClock().getTime()) < MINUTE
  if (before.lastError || !isRecent) {
    updateSyncSettings(db, { lastError, lastPushAt: now, lastPullAt: now })
  }
}

const syncErrorOf = (error: unknown): SyncError => ({
  code: error instanceof AppError ? error.code : 'SYNC_ERROR',
  message: error instanceof AppError ? error.message : String(error),
  at: nowIso(),
})
