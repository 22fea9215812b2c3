import type { SAHPoolUtil, Sqlite3Static } from '@sqlite.org/sqlite-wasm'
import type { SqliteConnection } from '../db/local-db'

/** Where database files live, by path: "/dravio.db". */
export interface Databases {
  open(path: string): SqliteConnection
  exists(path: string): boolean
  /** The file must be closed. */
  remove(path: string): void
  /** Takes the file over, in place of a closed one; after a failure there is none. */
  write(path: string, content: Blob): Promise<void>
}

/** Only one thread at a time can hold them: the next waits until this one leaves. */
export interface SharedDatabases extends Databases {
  /** All files must be closed. */
  leave(): void
}

// A database needs its file and its log; a backup and the sample store come on top.
const FILE_SLOTS = 12
const COPY_SLOTS = 6
const PATIENCE_MS = 10_000
// Between two pieces others get their turn.
const PIECE_BYTES = 1024 * 1024

let loading: Promise<Sqlite3Static> | undefined

/** Touches no file yet. */
export function loadSqlite() {
  loading ??= import('@sqlite.org/sqlite-wasm').then(({ default: init }) => init())
  return loading
}

/** Databases on the phone's own storage. Only one page at a time can hold them. */
export async function browserDatabases(): Promise<Databases> {
  const sqlite = await loadSqlite()
  const pool = await openPool(() => sqlite.installOpfsSAHPoolVfs(poolOptions({})))
  // Also when an earlier start was cut short while it made them.
  await pool.reserveMinimumCapacity(FILE_SLOTS)
  return databasesIn(sqlite, pool)
}

/** A place apart, in which a thread of its own works on copies. */
export async function copyDatabases(): Promise<SharedDatabases> {
  const sqlite = await loadSqlite()
  const pool = await openPool(async () =>
    (await sqlite.installOpfsSAHPoolVfs(poolOptions({ name: 'copies' }))).unpauseVfs(),
  )
  await pool.reserveMinimumCapacity(COPY_SLOTS)
  return { ...databasesIn(sqlite, pool), leave: () => void pool.pauseVfs() }
}

type PoolOptions = Parameters<Sqlite3Static['installOpfsSAHPoolVfs']>[0]

const poolOptions = (options: PoolOptions) =>
  ({
    ...options,
    // The default is to delete everything when the storage can't be opened.
    preserveOnInitFailure: true,
    forceReinitIfPreviouslyFailed: true,
  }) as PoolOptions

function databasesIn(sqlite: Sqlite3Static, pool: SAHPoolUtil): Databases {
  const remove = (path: string) => {
    for (const file of [path, `${path}-wal`, `${path}-journal`]) pool.unlink(file)
  }
  return {
    open(path) {
      const db = new pool.OpfsSAHPoolDb(path)
      // Without shared memory a log needs a file that nobody else opens.
      db.exec('PRAGMA locking_mode = EXCLUSIVE')
      return { sqlite, db }
    },
    exists: (path) => pool.getFileNames().includes(path),
    remove,
    async write(path, content) {
      remove(path)
      // Takes a slot by that name: otherwise whoever opens a file meanwhile could be given the same.
      new pool.OpfsSAHPoolDb(path).close()
      let at = 0
      try {
        await pool.importDb(path, async () => {
          if (at >= content.size) return undefined
          const piece = content.slice(at, at + PIECE_BYTES)
          at += PIECE_BYTES
          return new Uint8Array(await piece.arrayBuffer())
        })
      } catch (error) {
        remove(path)
        throw error
      }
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
