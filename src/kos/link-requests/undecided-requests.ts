import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import { type LinkRequest, type LinkRequestKind, linkRequestOf } from './link-requests'

/** The SQL text by which the index is found of requests that nobody has decided on; the request is `r`. */
export const WAITS_FOR_PEOPLE = `r.deleted_at IS NULL
  AND iif(json_valid(r.payload_json), r.payload_json ->> 'decision', NULL) IS NULL
  AND NOT EXISTS (SELECT 1 FROM kos_settled_requests s WHERE s.request_id = r.id)`

/** What tenants sent and nobody has seen to yet, the oldest first. */
export const undecidedRequests = (db: LocalDb, kind: LinkRequestKind): LinkRequest[] =>
  db
    .select<Row<'kos_link_requests'>>(
      `SELECT r.* FROM kos_link_requests r WHERE ${WAITS_FOR_PEOPLE} AND r.kind = ?
       ORDER BY r.at, r.id`,
      [kind],
    )
    .map(linkRequestOf)
