import type { LocalDb } from '../db/local-db'

/** A part of the app that nobody switched off is on. */
export const isModuleOn = (db: LocalDb, key: string) =>
  db.selectOne<{ enabled: number }>('SELECT enabled FROM module_flags WHERE key = ?', [key])
    ?.enabled !== 0
