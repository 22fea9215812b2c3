import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import { loadSession } from '../../store/session'

/** Who may take the store's data out of this phone. */
export const copyMakers = (db: LocalDb) =>
  db
    .select<Row<'users'>>(
      'SELECT * FROM users WHERE active = 1 AND deleted_at IS NULL ORDER BY name COLLATE NOCASE, id',
    )
    .filter(({ id }) => loadSession(db, id).permissions.has('backup.manage'))
    .map(({ id, name }) => ({ id, name }))
