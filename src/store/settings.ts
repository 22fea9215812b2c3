import { laterThan, nowIso } from '../db/clock'
import type { LocalDb } from '../db/local-db'
import type { Row } from '../db/schema/tables'
import { AppError } from '../values/app-error'
import { isObject, type JsonObject, readJson } from '../values/json'
import { syncFlag } from './sync-flag'

/** undefined: the setting is missing or damaged. */
export function readSetting(db: LocalDb, key: string): unknown {
  const row = db.selectOne<{ value_json: string }>(
    'SELECT value_json FROM settings WHERE key = ?',
    [key],
  )
  return readJson(row?.value_json, `settings.${key}`)
}

export function readSettingObject(db: LocalDb, key: string): JsonObject {
  const value = readSetting(db, key)
  return isObject(value) ? value : {}
}

/** Replaces the whole value: to change a field, use `changeSetting`. */
export function writeSetting(db: LocalDb, key: string, value: unknown, at = nowIso()) {
  const value_json = JSON.stringify(value)
  const stored = db.selectOne<Row<'settings'>>('SELECT * FROM settings WHERE key = ?', [key])
  if (stored?.value_json === value_json) return
  db.execute(
    `INSERT INTO settings(key, value_json, updated_at) VALUES(?, ?, ?)
     ON CONFLICT(key) DO UPDATE SET value_json = excluded.value_json, updated_at = excluded.updated_at`,
    [key, value_json, stored ? laterThan(stored.updated_at, at) : at],
  )
}

/** Changes top-level fields and keeps the rest, also what this version doesn't know. */
export function changeSetting(db: LocalDb, key: string, changes: JsonObject): JsonObject {
  return db.transaction(() => {
    const value = { ...changeableSetting(db, key), ...changes }
    writeSetting(db, key, value)
    return value
  })
}

/**
 * A damaged value counts as empty, but not where the one change would then replace the bank account
 * or the house rules on all phones.
 */
function changeableSetting(db: LocalDb, key: string): JsonObject {
  const value = readSetting(db, key)
  if (isObject(value)) return value
  const isStored = db.selectOne('SELECT 1 FROM settings WHERE key = ?', [key]) !== undefined
  if (isStored && db.contract.sharedSettingKeys.includes(key) && syncFlag(db, 'enabled')) {
    throw new AppError(
      'SETTING_DAMAGED',
      'Pengaturan ini tidak bisa dibaca di HP ini. Ubah dan simpan dari HP lain, lalu coba lagi di sini.',
    )
  }
  return {}
}
