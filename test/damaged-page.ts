import type { LocalDb } from '../src/db/local-db'

/** As after a fault of the phone's storage: most of the app goes on working. */
export const damagePage = (db: LocalDb, table: string) =>
  db.execute(
    `UPDATE sqlite_dbpage SET data = zeroblob(length(data))
     WHERE pgno = (SELECT rootpage FROM sqlite_master WHERE name = '${table}')`,
  )
