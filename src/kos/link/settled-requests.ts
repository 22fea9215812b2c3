import type { LocalDb } from '../../db/local-db'

/** The SQL text by which the index of requests is found of which the phone makes something itself. */
const MAKES_ROWS =
  "deleted_at IS NULL AND kind NOT IN ('BUKTI', 'PERPANJANG', 'KELUAR', 'TOKEN_HABIS')"

/** Of all requests that ever came, those that may still change something here; oldest first. */
export const unsettledRequestIds = (db: LocalDb): string[] =>
  db
    .select<{ id: string }>(
      `SELECT id FROM kos_link_requests WHERE id IN (
         SELECT id FROM kos_link_requests WHERE ${MAKES_ROWS}
         EXCEPT SELECT request_id FROM kos_settled_requests ORDER BY 1)
       ORDER BY at, id`,
    )
    .map(({ id }) => id)

export const settleRequest = (db: LocalDb, id: string) =>
  db.execute('INSERT OR IGNORE INTO kos_settled_requests (request_id) VALUES (?)', [id])
