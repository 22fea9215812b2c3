import type { LocalDb } from '../db/local-db'
import { pullChanges } from './pull-changes'
import { pushChanges } from './push-changes'
import type { SyncingStore } from './sync-call'

/** Hears which tables other phones changed; also of an earlier run that it did not hear of. */
export type PullListener = (tables: ReadonlySet<string>) => unknown

interface SyncState {
  running: Promise<void> | undefined
  listeners: PullListener[]
}

const states = new WeakMap<LocalDb, SyncState>()

function stateOf(db: LocalDb): SyncState {
  const state = states.get(db) ?? { running: undefined, listeners: [] }
  states.set(db, state)
  return state
}

export const onPulled = (db: LocalDb, listener: PullListener) =>
  void stateOf(db).listeners.push(listener)

export const isSyncRunning = (db: LocalDb) => stateOf(db).running !== undefined

/**
 * Sends what this phone changed and fetches what others did. Who asks while a run is on its way
 * waits for that one. Never fails: how it went is in `syncStatus`.
 */
export function runSync(store: SyncingStore): Promise<void> {
  const state = stateOf(store.db)
  state.running ??= run(store).finally(() => {
    state.running = undefined
  })
  return state.running
}

async function run(store: SyncingStore) {
  await pushChanges(store)
  await pullChanges(store)
}
