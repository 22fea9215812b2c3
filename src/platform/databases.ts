import type { SqliteConnection } from '../app/db/local-db'

/** Where database files live, by path: "/dravio.db". */
export interface Databases {
  open(path: string): SqliteConnection
  exists(path: string): boolean
  /** The file must be closed. */
  remove(path: string): void
}
