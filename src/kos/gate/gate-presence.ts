import { isoUtc, nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import {
  businessToday,
  businessZone,
  localDateInZone,
  startOfDayInZone,
} from '../../store/business-zone'
import { HOUR } from '../../store/periodic-work'
import { addDays, type Day } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { effectiveGateSettings } from '../settings/gate-config'
import { sameInTenancy, sameRowOn } from '../tenancies/same-tenancy'
import { correctionsOf, type Direction } from './gate-events'
import { applyGateFixes, type GateMove, latestTimeAt, reduceGateChain } from './gate-fixes'
import { listGateTenants } from './gate-tenants'

/** Where somebody is, since when, and by which event. Who was never recorded has none. */
export interface PersonPresence {
  status: 'DI_DALAM' | 'DI_LUAR' | 'PULANG_KAMPUNG'
  since: string
  eventId: string
  /** Only while away home. */
  awayUntil: Day | null
  /** The one that went along. */
  vehicleId: string | null
}

export interface VehiclePresence {
  status: 'DI_DALAM' | 'DI_LUAR'
  since: string
  eventId: string
  /** Who drove, where it is known. */
  occupantId: string | null
}

export interface GatePresence {
  /** By occupant id. */
  people: Map<string, PersonPresence>
  /** By vehicle id. */
  vehicles: Map<string, VehiclePresence>
  /** How often tenants went out and came in. */
  today: { keluar: number; masuk: number }
}

type Subject = 'occupant_id' | 'vehicle_id'

/**
 * Where the people and vehicles of a building are. Reads the movements of today, and for who has none
 * the last one that stands, however long ago.
 */
export function gatePresenceAt(
  db: LocalDb,
  locationId: string,
  { at = nowIso(), tenants = listGateTenants({ db }, locationId) } = {},
): GatePresence {
  const day = businessDay(db, at)
  const recent = applyGateFixes(movesSince(db, locationId, day.before), at)
  const chains = (subject: Subject, ids: readonly string[]) => {
    const ofSubjects = groupBy(recent, (move) => move[subject] ?? '')
    ofSubjects.delete('')
    const resting = ids.filter((id) => (ofSubjects.get(id)?.at(-1)?.happened_at ?? '') < day.start)
    for (const [id, moves] of lastMoves(db, { locationId, subject, ids: resting, at })) {
      ofSubjects.set(id, moves)
    }
    return [...ofSubjects].map(([id, moves]) => ({ id, moves, ...reduceGateChain(moves) }))
  }

  const people = chains(
    'occupant_id',
    tenants.map(({ occupantId }) => occupantId),
  )
  const vehicleIds = tenants.flatMap(({ vehicles }) => vehicles.map(({ vehicleId }) => vehicleId))
  const vehicles = chains('vehicle_id', [...new Set(vehicleIds)])
  return {
    people: new Map(
      people.map(({ id, last }) => [id, personPresence(last as GateMove, day.today)]),
    ),
    vehicles: new Map(vehicles.map(({ id, last }) => [id, vehiclePresence(last as GateMove)])),
    today: countToday(people, day),
  }
}

/** Of one tenant alone, much quicker. */
export function tenantPresence(
  db: LocalDb,
  locationId: string,
  occupantId: string,
  at = nowIso(),
): PersonPresence | undefined {
  const scope = { locationId, subject: 'occupant_id', ids: [occupantId], at } as const
  const { last } = reduceGateChain(lastMoves(db, scope).get(occupantId) ?? [])
  if (!last) return undefined
  const { today } = businessDay(db, at)
  const { vehicle_id: id } = last
  const vehicle_id = id && (sameRowOn(db, 'kos_lease_vehicles', id, today) ?? id)
  return personPresence({ ...last, vehicle_id }, today)
}

/** The same of one vehicle. */
export function vehiclePresenceAt(db: LocalDb, locationId: string, vehicleId: string) {
  const scope = { locationId, subject: 'vehicle_id', ids: [vehicleId], at: nowIso() } as const
  const { last } = reduceGateChain(lastMoves(db, scope).get(vehicleId) ?? [])
  return last && vehiclePresence(last)
}

/** With the hour before it, in which two phones may have begun to record the same movement. */
function businessDay(db: LocalDb, at: string) {
  const zone = businessZone(db)
  const today = localDateInZone(new Date(at), zone)
  const start = startOfDayInZone(today, zone)
  return {
    today,
    before: isoUtc(new Date(start.getTime() - HOUR)),
    start: isoUtc(start),
    end: isoUtc(startOfDayInZone(addDays(today, 1), zone)),
  }
}

type BusinessDay = ReturnType<typeof businessDay>

const columns = `e.id, e.direction, e.occupant_id, e.vehicle_id, e.happened_at,
  nullif(e.at, e.happened_at) AS at, e.device_code, e.fix_of, e.fix_kind, e.away_until`

const movesSince = (db: LocalDb, locationId: string, since: string) =>
  withCorrections(
    db,
    db.select<GateMove>(
      `SELECT ${columns} FROM kos_gate_events e
       WHERE e.location_id = ? AND e.happened_at >= ? AND e.fix_of IS NULL
         AND e.deleted_at IS NULL AND e.subject <> 'TAMU'`,
      [locationId, since],
    ),
  )

const tables = { occupant_id: 'kos_lease_occupants', vehicle_id: 'kos_lease_vehicles' } as const

interface Scope {
  locationId: string
  subject: Subject
  ids: readonly string[]
  at: string
}

/** Who has not passed the gate since their lease was renewed is where they were before. */
function lastMoves(db: LocalDb, scope: Scope) {
  const moves = movesToTheEnd(db, scope)
  const unseen = scope.ids.filter((id) => !moves.has(id))
  if (unseen.length === 0) return moves
  // Older movements are forgotten.
  const { retentionDays } = effectiveGateSettings(db, scope.locationId)
  const since = addDays(businessToday(db), -retentionDays)
  const same = sameInTenancy(db, tables[scope.subject], unseen, since)
  const before = movesToTheEnd(db, { ...scope, ids: unseen.flatMap((id) => same.get(id)!) })
  if (before.size === 0) return moves
  for (const id of unseen) {
    const last = same.get(id)!.find((earlier) => before.has(earlier))
    if (last) moves.set(id, before.get(last)!)
  }
  return moves
}

/**
 * The end of each one's way: from shortly before the last movement that stands, so that the record
 * of a second phone is known as such. "+" keeps SQLite from reading the whole building instead.
 */
function movesToTheEnd(db: LocalDb, { locationId, subject, ids, at }: Scope) {
  const moves = db.select<GateMove>(
    `WITH ends AS MATERIALIZED (
       SELECT value AS id, (
         SELECT m.happened_at FROM kos_gate_events m
         WHERE m.${subject} = value AND m.happened_at <= ? AND +m.location_id = ?
           AND m.fix_of IS NULL AND m.deleted_at IS NULL AND NOT EXISTS (
             SELECT 1 FROM kos_gate_events f
             WHERE f.fix_of = m.id AND f.fix_kind = 'BATAL' AND f.deleted_at IS NULL)
         ORDER BY m.happened_at DESC LIMIT 1) AS time
       FROM json_each(?))
     SELECT ${columns} FROM ends JOIN kos_gate_events e ON e.${subject} = ends.id
       AND e.happened_at >= strftime('%Y-%m-%dT%H:%M:%fZ', ends.time, '-1 hour')
     WHERE +e.location_id = ? AND +e.fix_of IS NULL AND e.deleted_at IS NULL`,
    [latestTimeAt(at), locationId, JSON.stringify(ids), locationId],
  )
  return groupBy(applyGateFixes(withCorrections(db, moves), at), (move) => move[subject] as string)
}

/** Whatever time they bear: the clock that made them may have been behind. */
const withCorrections = (db: LocalDb, moves: GateMove[]): GateMove[] => [
  ...moves,
  ...correctionsOf(
    db,
    moves.map(({ id }) => id),
  ),
]

function personPresence(last: GateMove, today: Day): PersonPresence {
  const { away_until } = last
  const isOut = last.direction === 'KELUAR'
  const isAway = isOut && away_until !== null && away_until >= today
  return {
    status: isAway ? 'PULANG_KAMPUNG' : isOut ? 'DI_LUAR' : 'DI_DALAM',
    since: last.happened_at,
    eventId: last.id,
    awayUntil: isAway ? away_until : null,
    vehicleId: last.vehicle_id,
  }
}

const vehiclePresence = (last: GateMove): VehiclePresence => ({
  status: last.direction === 'KELUAR' ? 'DI_LUAR' : 'DI_DALAM',
  since: last.happened_at,
  eventId: last.id,
  occupantId: last.occupant_id,
})

interface Way {
  id: string
  moves: GateMove[]
  dupes: string[]
}

function countToday(people: Way[], { start, end }: BusinessDay) {
  const counts: Record<Direction, number> = { KELUAR: 0, MASUK: 0 }
  for (const { id: occupantId, moves, dupes } of people) {
    for (const { id, occupant_id, direction, happened_at } of moves) {
      // Who renewed today has passed as the occupant of the lease before, and counts there.
      if (occupant_id !== occupantId) continue
      if (happened_at >= start && happened_at < end && !dupes.includes(id)) {
        counts[direction as Direction] += 1
      }
    }
  }
  return { keluar: counts.KELUAR, masuk: counts.MASUK }
}
