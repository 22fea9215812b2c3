import type { LocalDb } from '../../db/local-db'
import { phoneNotesThat } from '../../db/schema/phone-notes'
import type { TableName } from '../../db/schema/tables'
import { runWhileApplying, setSyncFlag } from '../../store/sync-flag'
import { emptyOutbox } from '../outbox'
import { syncedTables } from '../synced-tables'

/** Settings of the store that stay on the phone; the others, such as its printer, are its own. */
const storeSettings = ['sync', 'permissions.known', 'serviceOrders.miscVariantId']
/** What the phone itself keeps of the store. */
const storeTables: readonly TableName[] = ['counters', 'sync_row_extras', 'kos_settled_requests']

/** As before a store was created or joined; what belongs to the phone itself stays. */
export function wipeLocalStore(db: LocalDb) {
  runWhileApplying(db, () => {
    for (const name of syncedTables().keys()) {
      if (name !== 'settings') db.execute(`DELETE FROM "${name}"`)
    }
    db.execute('DELETE FROM settings WHERE key IN (SELECT value FROM json_each(?))', [
      JSON.stringify([...db.contract.sharedSettingKeys, ...storeSettings]),
    ])
    for (const table of storeTables) db.execute(`DELETE FROM ${table}`)
    db.execute('DELETE FROM mobile_meta WHERE key IN (SELECT value FROM json_each(?))', [
      JSON.stringify(phoneNotesThat(({ wiped }) => wiped)),
    ])
    emptyOutbox(db)
    setSyncFlag(db, 'enabled', false)
  })
}
