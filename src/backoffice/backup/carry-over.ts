import { appClock, nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { phoneNotesThat } from '../../db/schema/phone-notes'
import type { TableName } from '../../db/schema/tables'
import type { SqlValue } from '../../db/table'
import { REPLACED_AT } from '../../store/live-database'
import { setSyncFlag } from '../../store/sync-flag'
import { loadSyncSettings, resetSyncSettings, updateSyncSettings } from '../../store/sync-settings'
import { forgetAllVersions } from '../../sync/known-versions'
import { COPIED_AT } from '../../sync/membership/switch-sync'
import { emptyOutbox, forgetQueuedRows } from '../../sync/outbox'
import { catchUpFromHere } from '../../sync/pull-changes'
import { localDay } from '../../values/days'
import { storeId } from './check-backup'

/** Settings that speak of the phone, not of the store. */
const phoneSettings = ['device', 'printer.mobile', 'telemetry', 'update.mobile']

const phoneMeta = phoneNotesThat(({ of }) => of === 'PHONE')
/** Worth nothing in another store. */
const memberMeta = phoneNotesThat(({ of }) => of === 'MEMBER')
const memberTables: readonly TableName[] = ['kos_identity_docs', 'outgoing_messages']

/**
 * Makes a restored database the one of this phone: nothing in it names the phone that it was copied
 * on, and what copies go without comes from the database that it replaces, if that is the same store's.
 * That may be damaged: then `here` is undefined, and only a copy that this phone made knows the phone.
 */
export function carryOver(
  here: LocalDb | undefined,
  restored: LocalDb,
  { isFromHere = false } = {},
) {
  const same = here && storeId(here) && storeId(here) === storeId(restored) ? here : undefined
  restored.transaction(() => {
    if (here || !isFromHere) {
      replaceRows({ here, restored }, 'settings', phoneSettings)
      replaceRows({ here, restored }, 'mobile_meta', phoneMeta)
    }
    restored.writeMeta(REPLACED_AT, nowIso())
    for (const key of memberMeta) {
      restored.execute('DELETE FROM mobile_meta WHERE key = ?', [key])
    }
    for (const table of memberTables) restored.execute(`DELETE FROM ${table}`)
    if (same) {
      replaceRows({ here: same, restored }, 'mobile_meta', memberMeta)
      for (const table of memberTables) {
        insertRows(restored, table, same.select(`SELECT * FROM ${table}`))
      }
      raiseCounters(same, restored)
    } else {
      restored.writeMeta(COPIED_AT, nowIso())
      leapCounters(restored)
    }
    if (same && loadSyncSettings(same).deviceId !== null) stayInStep(same, restored)
    else leaveSync(restored)
    // Since the copy was made, others may have changed what it says they had not heard of.
    forgetAllVersions(restored)
  })
}

interface Both {
  here: LocalDb | undefined
  restored: LocalDb
}

function replaceRows({ here, restored }: Both, table: 'settings' | 'mobile_meta', keys: string[]) {
  const chosen = `${table} WHERE key IN (SELECT value FROM json_each(?))`
  const named = [JSON.stringify(keys)]
  restored.execute(`DELETE FROM ${chosen}`, named)
  if (here) insertRows(restored, table, here.select(`SELECT * FROM ${chosen}`, named))
}

function insertRows(db: LocalDb, table: TableName, rows: Record<string, SqlValue>[]) {
  for (const row of rows) {
    const columns = Object.keys(row)
    db.execute(
      `INSERT INTO ${table} (${columns.map((name) => `"${name}"`).join(', ')})
       VALUES (${columns.map(() => '?').join(', ')})`,
      Object.values(row),
    )
  }
}

/** Numbers that were given out since stand on paper. */
function raiseCounters(here: LocalDb, restored: LocalDb) {
  for (const { key, value } of here.select('SELECT key, value FROM counters')) {
    restored.execute(
      `INSERT INTO counters (key, value) VALUES (?, ?)
       ON CONFLICT (key) DO UPDATE SET value = max(value, excluded.value)`,
      [key as string, value as number],
    )
  }
}

/** More than a phone gives out between a copy and the day on which it is lost. */
const LEAP = 1000

/**
 * Nobody knows which numbers the phone of the copy gave out since: a gap is better than two papers with
 * one number. Those that begin anew each day may have been given today.
 */
function leapCounters(restored: LocalDb) {
  restored.execute(
    `INSERT INTO counters (key, value)
     SELECT DISTINCT CASE WHEN key GLOB '*:????-??-??' THEN substr(key, 1, length(key) - 10) || ?1
       ELSE key END, ?2 FROM counters WHERE true
     ON CONFLICT (key) DO UPDATE SET value = value + ?2`,
    [localDay(appClock()), LEAP],
  )
}

/** The cloud is asked again for all that came after the copy, also from this phone. */
function stayInStep(here: LocalDb, restored: LocalDb) {
  const own = loadSyncSettings(here)
  const copied = loadSyncSettings(restored)
  const cursor = copied.deviceId === own.deviceId ? Math.min(copied.cursor, own.cursor) : 0
  catchUpFromHere(restored)
  updateSyncSettings(restored, { ...own, cursor, ownMark: null, lastError: null })
  setSyncFlag(restored, 'enabled', own.enabled)
  if (!own.enabled) forgetQueuedRows(restored)
}

function leaveSync(restored: LocalDb) {
  resetSyncSettings(restored)
  setSyncFlag(restored, 'enabled', false)
  emptyOutbox(restored)
}
