import type { LocalDb } from '../../db/local-db'
import type { Day } from '../../values/days'
import { OPEN, RUNNING } from './lease-statuses'

/**
 * Whose a room is, as conditions on a row `l` of `kos_leases`; `today` is how the query names the day.
 *
 * Whoever is past the last day lives there until the house has settled with them, but only as long as
 * nobody has moved in since.
 */
const othersSince = (today: string) => `newer.unit_id = l.unit_id AND newer.deleted_at IS NULL
  AND newer.start_on <= ${today} AND ${placeInOrder('newer')} > ${placeInOrder('l')}
  AND (newer.status IN ${RUNNING} OR newer.status = 'SELESAI'
    -- Settled on its first day it was a mistake, and nobody has moved in.
    AND coalesce(newer.move_out_on, '9999') > newer.start_on)`

/** A renewal that was taken back ends before it begins: whoever came since then is newer. */
const placeInOrder = (lease: string) => `(min(coalesce(${lease}.start_on, ''),
  coalesce(${lease}.move_out_on, '9999')), coalesce(${lease}.start_on, ''))`

const hasMadeRoom = (today: string) => `coalesce(l.move_out_on, l.end_on, ${today}) < ${today}
  AND EXISTS (SELECT 1 FROM kos_leases newer WHERE ${othersSince(today)})`

/** Who lives in their room today. Where two phones have let one room, both do. */
export const livesThere = (today: string) => `l.deleted_at IS NULL
  AND l.status IN ${RUNNING} AND coalesce(l.start_on, '') <= ${today}
  AND NOT (${hasMadeRoom(today)})`

/** Who lives there and who will: also whoever has booked the room or signed for a later day. */
export const hasRoom = (today: string) => `l.deleted_at IS NULL
  AND l.status IN ${OPEN} AND NOT (${hasMadeRoom(today)})`

/** Who of a lease is part of it that day, as a condition on a row `o` of `kos_lease_occupants`. */
export const isOccupantOn = (today: string) => `o.deleted_at IS NULL
  AND coalesce(o.from_on, '') <= ${today} AND coalesce(o.to_on, ${today}) >= ${today}`

/** The leases of those who live in a room, whoever came first in front. */
export const leasesLivedIn = (db: LocalDb, unitId: string, today: Day): string[] =>
  db
    .select<{ id: string }>(
      `SELECT l.id FROM kos_leases l WHERE l.unit_id = ?2 AND ${livesThere('?1')}
       ORDER BY l.start_on, l.id`,
      [today, unitId],
    )
    .map(({ id }) => id)

export interface NextTenant {
  leaseId: string
  startOn: Day
  name: string
}

/** Who has moved into a room since the last day of a lease, settled by now or not. */
export const movedInAfter = (db: LocalDb, leaseId: string, today: Day) =>
  db.selectOne<NextTenant>(
    `SELECT newer.id AS leaseId, newer.start_on AS startOn, coalesce(c.name, 'orang lain') AS name
     FROM kos_leases l JOIN kos_leases newer ON ${othersSince('?1')}
     LEFT JOIN customers c ON c.id = newer.customer_id
     WHERE l.id = ?2 AND coalesce(l.move_out_on, l.end_on, ?1) < ?1
     ORDER BY newer.start_on, newer.id LIMIT 1`,
    [today, leaseId],
  )
