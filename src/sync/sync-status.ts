import type { LocalDb } from '../db/local-db'
import { loadSyncSettings, type SyncSettings } from '../store/sync-settings'
import { pendingRowCount } from './outbox'
import { type RefusedRow, refusedRows } from './refused-rows'
import { isSyncRunning } from './sync-run'

/** All that a screen tells about sync. */
export interface SyncStatus {
  settings: SyncSettings
  running: boolean
  /** Rows of this phone that the cloud does not have yet. */
  pending: number
  refused: RefusedRow[]
  /** Rows from other phones that could not be taken over yet. */
  unapplied: { table: string; rowId: string; at: string }[]
}

export const syncStatus = (db: LocalDb): SyncStatus => ({
  settings: loadSyncSettings(db),
  running: isSyncRunning(db),
  pending: pendingRowCount(db),
  refused: refusedRows(db),
  unapplied: db.select(
    'SELECT table_name AS "table", row_id AS rowId, at FROM sync_unapplied_changes ORDER BY at, table_name, row_id',
  ),
})
