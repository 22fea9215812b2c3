import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import { groupBy } from '../../values/group-by'
import { currentNight } from '../gate/gate-closing'
import { compareFloorThenCode } from '../rooms/rooms'
import { isOccupantOn, livesThere } from '../tenancies/who-lives-there'
import { type AnnouncementTarget, isInTarget } from './targets'

/** A room in which somebody lives today. */
export interface AudienceRoom {
  unitId: string
  code: string
  floor: number | null
  locationId: string | null
  /** Ids of its occupants. */
  occupants: string[]
}

interface Resident extends Omit<AudienceRoom, 'occupants'> {
  occupantId: string
}

/** All of them, in no order; announcements differ only in which of them they mean. */
export function inhabitedRooms(db: LocalDb): AudienceRoom[] {
  const residents = db.select<Resident>(
    // From the rooms: their running leases are found without reading those that ended.
    `SELECT u.id AS unitId, u.code, u.floor, u.location_id AS locationId, o.id AS occupantId
     FROM kos_units u
     CROSS JOIN kos_leases l ON l.unit_id = u.id AND ${livesThere('?1')}
     CROSS JOIN kos_lease_occupants o ON o.lease_id = l.id AND ${isOccupantOn('?1')}
     WHERE u.status <> 'NONAKTIF' AND u.deleted_at IS NULL
     ORDER BY o.id`,
    [businessToday(db)],
  )
  return [...groupBy(residents, ({ unitId }) => unitId).values()].map((people) => {
    const { occupantId, ...room } = people[0]!
    return { ...room, occupants: people.map((person) => person.occupantId) }
  })
}

export const roomsOfTarget = (rooms: readonly AudienceRoom[], target: AnnouncementTarget) =>
  rooms.filter((room) => isInTarget(target, room))

/** Whom it reaches today, building by building. */
export const announcementAudience = (db: LocalDb, target: AnnouncementTarget) =>
  roomsOfTarget(inhabitedRooms(db), target).sort(
    (a, b) => compareIds(a.locationId ?? '', b.locationId ?? '') || compareFloorThenCode(a, b),
  )

const compareIds = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0)

/** How many sleep there tonight, by room; after midnight also those who leave in the morning. */
export function guestsTonight(db: LocalDb) {
  const rows = db.select<{ unit_id: string; guests: number }>(
    // The plus has them found by their last day, and not by reading the stays of each room.
    `SELECT unit_id, sum(guest_count) AS guests FROM kos_guest_stays
     WHERE status IN ('DILAPOR', 'MENGINAP') AND from_on <= ? AND to_on > ?
       AND deleted_at IS NULL
     GROUP BY +unit_id`,
    [businessToday(db), currentNight(db)],
  )
  return new Map(rows.map(({ unit_id, guests }) => [unit_id, guests]))
}
