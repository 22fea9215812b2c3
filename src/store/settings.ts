import { laterThan, nowIso } from '../db/clock'
import type { LocalDb } from '../db/local-db'
import type { Row } from '../db/schema/tables'
import { isObject, type JsonObject, readJson } from '../values/json'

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
    const value = { ...readSettingObject(db, key), ...changes }
    writeSetting(db, key, value)
    return value
  })
}
