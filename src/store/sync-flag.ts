import type { LocalDb } from '../db/local-db'

/** The switches that the triggers of the tables look at, too. */
export const syncFlag = (db: LocalDb, key: 'enabled' | 'applying' | 'joining') =>
  db.selectOne<{ value: string }>('SELECT value FROM sync_flags WHERE key = ?', [key])?.value ===
  '1'
