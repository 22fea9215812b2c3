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

/** The same for the index of those that nobody has decided on; the request is `r`. */
export const WAITS_FOR_PEOPLE = `r.deleted_at IS NULL
  AND iif(json_valid(r.payload_json), r.payload_json ->> 'decision', NULL) IS NULL
  AND NOT EXISTS (SELECT 1 FROM kos_settled_requests s WHERE s.request_id = r.id)`
