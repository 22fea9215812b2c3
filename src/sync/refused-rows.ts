import type { LocalDb } from '../db/local-db'
import { queueRow } from './outbox'

/** A row of this phone that the cloud did not take. */
export interface RefusedRow {
  table: string
  rowId: string
  /** In the cloud's own words or code. */
  reason: string
  at: string
}

export const refusedRows = (db: LocalDb): RefusedRow[] =>
  db.select(
    'SELECT table_name AS "table", row_id AS rowId, reason, at FROM sync_refused_rows ORDER BY at, table_name, row_id',
  )

/** They go with the next run; what is refused again is listed again. */
export function sendRefusedRows(db: LocalDb) {
  db.transaction(() => {
    for (const { table, rowId } of refusedRows(db)) queueRow(db, table, rowId)
    db.execute('DELETE FROM sync_refused_rows')
  })
}
