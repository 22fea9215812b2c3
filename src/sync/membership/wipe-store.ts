import type { LocalDb } from '../../db/local-db'
import { runWhileApplying, setSyncFlag } from '../../store/sync-flag'
import { emptyOutbox } from '../outbox'
import { syncedTables } from '../synced-tables'

/** Settings of the store that stay on the phone; the others, such as its printer, are its own. */
const storeSettings = ['sync', 'permissions.known', 'serviceOrders.miscVariantId']

/** As before a store was created or joined; what belongs to the phone itself stays. */
export function wipeLocalStore(db: LocalDb) {
  runWhileApplying(db, () => {
    for (const name of syncedTables().keys()) {
      if (name !== 'settings') db.execute(`DELETE FROM "${name}"`)
    }
    db.execute('DELETE FROM settings WHERE key IN (SELECT value FROM json_each(?))', [
      JSON.stringify([...db.contract.sharedSettingKeys, ...storeSettings]),
    ])
    db.execute(`DELETE FROM counters; DELETE FROM sync_row_extras; DELETE FROM kos_settled_requests;
      DELETE FROM mobile_meta WHERE key IN ('repull_tables', 'repull_cursor') OR key LIKE 'sync_base.%';`)
    emptyOutbox(db)
    setSyncFlag(db, 'enabled', false)
  })
}
