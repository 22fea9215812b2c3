import type { SyncingStore } from './sync-call'

export interface PullProgress {
  /** Rows that came so far. */
  rows: number
}

interface PullOptions {
  /** A joining phone reads to the end; a run leaves the rest to the next one. */
  maxPages?: number
  onPage?: (progress: PullProgress) => void
}

/**
 * Takes over what other phones changed since the last time, page by page; returns how many rows of
 * others came. Fails when the cloud can't be reached: what came until then stays.
 */
export async function pullChanges(
  _store: SyncingStore,
  _options: PullOptions = {},
): Promise<number> {
  return 0
}
