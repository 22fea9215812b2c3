import sqlite3InitModule from '@sqlite.org/sqlite-wasm'
import type { Databases } from '../src/platform/databases'

const sqlite = await sqlite3InitModule()
// Tests provoke errors on purpose.
sqlite.config.warn = () => {}

const leftOpen = new Set<() => void>()

/** The files of a worker share one memory, which is soon full of databases that nobody closed. */
export function closeLeftDatabases() {
  for (const close of leftOpen) close()
  leftOpen.clear()
}

/**
 * Database files in memory: what was closed can be opened again. `outlive`: who opens them closes them,
 * maybe after the test file that began it.
 */
export function memoryDatabases(
  files = new Map<string, Uint8Array>(),
  { outlive = false } = {},
): Databases {
  return {
    open(path) {
      const db = new sqlite.oo1.DB(':memory:')
      const content = files.get(path)
      if (content?.length) load(db, content)
      files.set(path, content ?? new Uint8Array())
      const close = db.close.bind(db)
      if (!outlive) leftOpen.add(close)
      db.close = () => {
        if (db.isOpen() && files.has(path)) files.set(path, sqlite.capi.sqlite3_js_db_export(db))
        close()
        leftOpen.delete(close)
      }
      return { sqlite, db }
    },
    exists: (path) => files.has(path),
    remove: (path) => void files.delete(path),
    async write(path, content) {
      files.set(path, new Uint8Array(await content.arrayBuffer()))
    },
  }
}

function load(db: InstanceType<typeof sqlite.oo1.DB>, content: Uint8Array) {
  const { capi, wasm } = sqlite
  const result = capi.sqlite3_deserialize(
    db,
    'main',
    wasm.allocFromTypedArray(content),
    content.length,
    content.length,
    capi.SQLITE_DESERIALIZE_FREEONCLOSE | capi.SQLITE_DESERIALIZE_RESIZEABLE,
  )
  if (result) throw new Error(`sqlite3_deserialize: ${result}`)
}
