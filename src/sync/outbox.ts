import { nowIso } from '../db/clock'
import { rowIdSql } from '../db/contract'
import type { LocalDb } from '../db/local-db'
import { syncedTables } from './synced-tables'

/** Rows that wait to be sent; several changes of one count once. */
export const pendingRowCount = (db: LocalDb) =>
  db.selectOne<{ n: number }>(
    'SELECT COUNT(*) AS n FROM (SELECT 1 FROM sync_outbox GROUP BY table_name, row_id)',
  )!.n

export const hasQueuedRows = (db: LocalDb) =>
  db.selectOne('SELECT 1 FROM sync_outbox LIMIT 1') !== undefined

export const queueRow = (db: LocalDb, table: string, rowId: string) =>
  db.execute("INSERT INTO sync_outbox (table_name, row_id, op, at) VALUES (?, ?, 'UPSERT', ?)", [
    table,
    rowId,
    nowIso(),
  ])

/**
 * Lets go of what waits to be sent. What was deleted for good stays listed, or the other phones would
 * keep it for ever.
 */
export const forgetQueuedRows = (db: LocalDb) =>
  db.execute("DELETE FROM sync_outbox WHERE op <> 'DELETE'")

/** Nothing is left of what the phone had still to exchange with others. */
export function emptyOutbox(db: LocalDb) {
  db.execute(`
    DELETE FROM sync_outbox;
    DELETE FROM sync_refused_rows;
    DELETE FROM sync_unapplied_changes;
    DELETE FROM sync_other_versions;
    DELETE FROM sync_before;
    DELETE FROM sync_news;`)
}

/** Every row that travels is sent once more; returns how many they are. */
export function queueAllRows(db: LocalDb): number {
  return db.transaction(() => {
    forgetQueuedRows(db)
    let count = 0
    for (const { name, key, filter } of syncedTables().values()) {
      const only = filter
        ? ` WHERE "${filter.column}" IN (${filter.values.map(() => '?').join(', ')})`
        : ''
      db.execute(
        `INSERT INTO sync_outbox (table_name, row_id, op, at)
         SELECT '${name}', ${rowIdSql(key, `"${name}"`)}, 'UPSERT', ? FROM "${name}"${only}`,
        [nowIso(), ...(filter?.values ?? [])],
      )
      count += db.changedRows()
    }
    // Other phones may still need the version that doesn't stand here.
    db.execute(
      `INSERT INTO sync_outbox (table_name, row_id, op, at)
       SELECT table_name, row_id, 'UPSERT', ? FROM sync_other_versions`,
      [nowIso()],
    )
    return count + db.changedRows()
  })
}

/**
 * After that, for a phone that knew the store before: rows that don't say when they were changed never
 * are, so they count from when they were made, on every phone. Lines of sales have no time at all: they
 * are as old as the store, so that the cloud keeps what others wrote in them since. Only what was
 * returned here meanwhile is news.
 */
export function sendOldRowsAsOld(db: LocalDb, since: string) {
  const timeless = [...syncedTables().values()].filter(({ columns }) => !columns.has('updated_at'))
  for (const { name, columns } of timeless) {
    const made = columns.has('at') ? `(SELECT at FROM "${name}" WHERE id = row_id)` : 'NULL'
    db.execute(
      `UPDATE sync_outbox SET at = coalesce(${made}, (SELECT min(created_at) FROM business_profile))
       WHERE op = 'UPSERT' AND table_name = ?
         AND NOT (table_name = 'sale_items' AND row_id IN (
           SELECT i.sale_item_id FROM refund_items i JOIN refunds r ON r.id = i.refund_id
           WHERE r.created_at > ?))`,
      [name, since],
    )
  }
}
