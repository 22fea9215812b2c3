import type { LocalDb } from '../db/local-db'

export type SyncFlag = 'enabled' | 'applying' | 'joining'

const storedFlag = (db: LocalDb, key: SyncFlag) =>
  db.selectOne<{ value: string }>('SELECT value FROM sync_flags WHERE key = ?', [key])?.value

/** The switches that the triggers of the tables look at, too. */
export const syncFlag = (db: LocalDb, key: SyncFlag) => storedFlag(db, key) === '1'

export const setSyncFlag = (db: LocalDb, key: SyncFlag, isOn: boolean) =>
  writeFlag(db, key, isOn ? '1' : '0')

/** While this stayed on by accident, no change of this phone would ever be sent. */
export function clearLeftApplying(db: LocalDb) {
  if (syncFlag(db, 'applying')) setSyncFlag(db, 'applying', false)
}

const writeFlag = (db: LocalDb, key: SyncFlag, value: string) =>
  db.execute(
    'INSERT INTO sync_flags (key, value) VALUES (?, ?) ON CONFLICT (key) DO UPDATE SET value = excluded.value',
    [key, value],
  )

/** What the action writes stays on this phone. When it fails, the flag is undone with all else. */
export function runWhileApplying<T>(
  db: LocalDb,
  action: () => T extends PromiseLike<unknown> ? never : T,
) {
  return db.transaction<T>(() => {
    const before = storedFlag(db, 'applying')
    writeFlag(db, 'applying', '1')
    const result = action()
    if (before === undefined) db.execute("DELETE FROM sync_flags WHERE key = 'applying'")
    else writeFlag(db, 'applying', before)
    return result
  })
}
