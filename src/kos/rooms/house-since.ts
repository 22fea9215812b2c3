import type { LocalDb } from '../../db/local-db'
import { businessZone, localDateInZone } from '../../store/business-zone'
import { type Day, monthsLater } from '../../values/days'
import type { KosUnit } from './rooms'

/**
 * Since when the app knows the house of a room: whoever came before that has paid and left money without it.
 * A house is entered room by room, over some weeks. A room that is added later is as new as who moves in.
 */
export function houseSince(db: LocalDb, { location_id, created_at }: KosUnit): Day {
  const { at } = db.selectOne<{ at: string }>(
    `SELECT iif(julianday(?2) - julianday(min(created_at)) < 60, ?2, min(created_at)) AS at
     FROM kos_units WHERE location_id IS ?1 AND deleted_at IS NULL`,
    [location_id, created_at],
  )!
  return localDateInZone(new Date(at ?? created_at), businessZone(db))
}

/** Whoever came before that, or is entered more than a month late, may have paid without the app. */
export const mayHavePaidBefore = (cameOn: Day, enteredOn: Day, since: Day) =>
  cameOn < since || monthsLater(cameOn, 1) < enteredOn
