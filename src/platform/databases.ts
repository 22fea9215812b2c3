import type { SAHPoolUtil, Sqlite3Static } from '@sqlite.org/sqlite-wasm'
import type { SqliteConnection } from '../db/local-db'

/** Where database files live, by path: "/dravio.db". */
export interface Databases {
  open(path: string): SqliteConnection
  exists(path: string): boolean
  /** The file must be closed. */
  remove(path: string): void
}

// A database needs its file and its log; a backup and the sample store come on top.
const FILE_SLOTS = 12
const PATIENCE_MS = 10_000

let loading: Promise<Sqlite3Static> | undefined

/** Touches no file yet. */
export function loadSqlite() {
  loading ??= import('@sqlite.org/sqlite-wasm').then(({ default: init }) => init())
  return loading
}

/** Databases on the phone's own storage. Only one page at a time can hold them. */
export async function browserDatabases(): Promise<Databases> {
  const sqlite = await loadSqlite()
  const pool = await openPool(() =>
    sqlite.installOpfsSAHPoolVfs({
      // The default is to delete everything when the storage can't be opened.
      preserveOnInitFailure: true,
      forceReinitIfPreviouslyFailed: true,
    } as Parameters<typeof sqlite.installOpfsSAHPoolVfs>[0]),
  )
  // Also when an earlier start was cut short while it made them.
  await pool.reserveMinimumCapacity(FILE_SLOTS)
  return {
    open(path) {
      const db = new pool.OpfsSAHPoolDb(path)
      // Without shared memory a log needs a file that nobody else opens.
      db.exec('PRAGMA locking_mode = EXCLUSIVE')
      return { sqlite, db }
    },
    exists: (path) => pool.getFileNames().includes(path),
    remove(path) {
      for (const file of [path, `${path}-wal`, `${path}-journal`]) pool.unlink(file)
    },
  }
}

/** A page that just gave way may hold the storage for a moment longer. */
async function openPool(open: () => Promise<SAHPoolUtil>): Promise<SAHPoolUtil> {
  const giveUpAt = Date.now() + PATIENCE_MS
  for (;;) {
    try {
      return await open()
    } catch (error) {
      // Waiting makes no room.
      const isFull = error instanceof DOMException && error.name === 'QuotaExceededError'
      if (isFull || Date.now() > giveUpAt) throw error
      await new Promise((resolve) => setTimeout(resolve, 100))
    }
  }
}
