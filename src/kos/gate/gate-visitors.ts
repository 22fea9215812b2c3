/*
 * Keeps the visitors' part of the gate book: it lists the groups still inside, offers the rooms
 * they may visit, and writes one event when a group comes and another when it goes. A group has no
 * row of its own; it is an entry event, and its exit points back to it through guest_of_event_id.
 * Who is inside is worked out on every read from entries, exits and corrections in groupsInside,
 * which serves both the list and the check before an exit. Both recording functions check the
 * right to work at the gate before they write, and they write inside a transaction.
 */
import { appClock, nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import {
  businessZone,
  clockTextInZone,
  localDateInZone,
  minutesInZone,
  recentTimeInZone,
} from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { AppError, notFound } from '../../values/app-error'
import { addDays, type Day } from '../../values/days'
import { cleanText } from '../../values/texts'
import {
  gateConfig,
  gatePostLocationId,
  isGateGuestsEnabled,
  kosGateTextFilled,
} from '../settings/gate-config'
import { leasesOfTenancy } from '../tenancies/same-tenancy'
import { isAfterGateTime } from './gate-closing'
import { correctionsOf, type GateEvent, insertGateEvent, loadGateEvent } from './gate-events'
import { applyGateFixes } from './gate-fixes'
import { requireGateWork } from './gate-rights'
import { type GateTenant, listGateTenants } from './gate-tenants'

/** Visitors who came to a room together and have not left. */
export interface GuestsInside {
  eventId: string
  unitCode: string
  since: string
  /** "21.05", or with the day when it was not today. */
  sinceText: string
  guestName: string | null
  /** Of their host, as it runs today; null: the host has left. */
  leaseId: string | null
  guestCount: number
  /** They seem to stay the night, and nobody has said so. */
  needsStay: boolean
  /** The day on which the night that goes on began; undefined by day. */
  night: Day | undefined
}

/** For the page of the guard post. */
export function postGuestsInside(store: StoreService) {
  requireGateWork(store, gatePostLocationId(store.db))
  return gateGuestsInside(store)
}

/** Who came first stands first. */
export function gateGuestsInside(
  { db }: Pick<StoreService, 'db'>,
  locationId = gatePostLocationId(db),
): GuestsInside[] {
  const zone = businessZone(db)
  const night = tonight(appClock(), zone)
  const livedIn = new Set(listGateTenants({ db }, locationId).map(({ leaseId }) => leaseId))
  // An entry keeps the lease id it was written with, while the host may by now be listed under
  // another lease of the same tenancy. The first of those leases that a listed tenant holds is
  // taken, and null when none is held.
  const runningLease = (leaseId: string | null) =>
    leasesOfTenancy(db, leaseId).find(({ id }) => livedIn.has(id))?.id ?? null
  // Whether a stay is missing is decided by room: one stay that covers tonight clears the mark for
  // each group in that room, whatever name or number it was made for. An entry without a count is
  // taken as one guest.
  return groupsInside(db, locationId).map((entry) => ({
    eventId: entry.id,
    unitCode: unitCodeOf(db, entry.unit_id),
    since: entry.happened_at,
    sinceText: recentTimeInZone(new Date(entry.happened_at), zone),
    guestName: entry.guest_name,
    leaseId: runningLease(entry.lease_id),
    guestCount: entry.guest_count ?? 1,
    needsStay: night !== undefined && !hasGuestStay(db, entry.unit_id, night),
    night,
  }))
}

/**
 * The dash also appears for an entry without a room, since comparing with NULL matches no row.
 */
const unitCodeOf = (db: LocalDb, unitId: string | null) =>
  db.selectOne<{ code: string }>('SELECT code FROM kos_units WHERE id = ?', [unitId])?.code ?? '-'

/**
 * This is pasted into the SQL text below and not bound as a parameter, so nothing a user typed may
 * ever become part of it.
 */
const ofGuests = "subject = 'TAMU' AND deleted_at IS NULL"

/** Entries without an exit that stands, however long ago. */
function groupsInside(db: LocalDb, locationId: string): GateEvent[] {
  // An exit that was corrected may not stand: its entry is looked at, too.
  const open = db.select<{ id: string }>(
    `SELECT id FROM kos_gate_events
     WHERE ${ofGuests} AND guest_of_event_id IS NULL AND location_id = ? AND fix_of IS NULL
     EXCEPT SELECT guest_of_event_id FROM kos_gate_events
     WHERE ${ofGuests} AND guest_of_event_id > '' AND id NOT IN (
       SELECT fix_of FROM kos_gate_events
       WHERE ${ofGuests} AND guest_of_event_id IS NULL AND location_id = ? AND fix_of > '')`,
    [locationId, locationId],
  )
  if (open.length === 0) return []
  // The ids travel as one JSON text, so their number can't run into SQLite's limit on bound
  // parameters, and ?1 can serve both halves of the query.
  const ids = JSON.stringify(open.map(({ id }) => id))
  // Exits are loaded beside the entries because they decide whether an entry is over. The second
  // half doesn't ask for the location, so an exit counts wherever it was written. No row comes
  // twice, as the open entries have no guest_of_event_id.
  const passages = db.select<GateEvent>(
    `SELECT * FROM kos_gate_events WHERE id IN (SELECT value FROM json_each(?1))
     UNION ALL SELECT * FROM kos_gate_events
     WHERE guest_of_event_id IN (SELECT value FROM json_each(?1)) AND ${ofGuests}`,
    [ids],
  )
  const fixes = correctionsOf(
    db,
    passages.map(({ id }) => id),
  )
  // Take entry E, its exit X and a correction F of X: the first query keeps E because X has a
  // correction. If X falls away once F is applied, E is still inside; if X still stands, E is
  // dropped below.
  const standing = applyGateFixes([...passages, ...fixes], nowIso())
  // Events that are not exits put false into this set, which does no harm because no id equals
  // false.
  const left = new Set(
    standing.map(({ direction, guest_of_event_id }) => direction === 'KELUAR' && guest_of_event_id),
  )
  // The first query never looked at the direction, so it is tested here, after the corrections
  // have been applied.
  return standing.filter(
    ({ id, direction, guest_of_event_id }) =>
      direction === 'MASUK' && !guest_of_event_id && !left.has(id),
  )
}

/** The day on which the night that goes on now began; undefined by day. */
function tonight(now: Date, zone: string): Day | undefined {
  // By day there is no night to ask about, and needsStay stays false for everybody.
  if (!isAfterGateTime(now, gateConfig.limits.guestOvernightAt, zone)) return undefined
  const today = localDateInZone(now, zone)
  // A night belongs to the day on which it began. At 01:30 on the 11th the minutes are 90, below
  // 720, so the 10th is given; at 23:00 on the 10th they are 1380, and the 10th is given as well.
  return minutesInZone(now, zone) < 12 * 60 ? addDays(today, -1) : today
}

/**
 * The last day of a stay is the day of leaving: one from the 10th to the 11th covers the night of
 * the 10th but not that of the 11th. Stays with the status BATAL or DITOLAK don't count.
 */
const hasGuestStay = (db: LocalDb, unitId: string | null, night: Day) =>
  db.selectOne(
    `SELECT 1 FROM kos_guest_stays WHERE unit_id = ? AND from_on <= ? AND to_on > ?
       AND status NOT IN ('BATAL', 'DITOLAK') AND deleted_at IS NULL`,
    [unitId, night, night],
  ) !== undefined

/** Where visitors may go, by floor and room. */
export type GateRoom = Pick<GateTenant, 'unitId' | 'unitCode' | 'floor' | 'leaseId'>

/** A shared room stands once, with the lease of who is listed first. */
export function listGateRooms(
  store: Pick<StoreService, 'db'>,
  locationId = gatePostLocationId(store.db),
): GateRoom[] {
  // A Map gives its values in the order in which they were put in, so the rooms keep the order of
  // the tenants' list.
  const rooms = new Map<string, GateRoom>()
  for (const { unitId, unitCode, floor, leaseId } of listGateTenants(store, locationId)) {
    if (!rooms.has(unitId)) rooms.set(unitId, { unitId, unitCode, floor, leaseId })
  }
  return [...rooms.values()]
}

const MOST_GUESTS = 20
const LONGEST_NAME = 60

export interface GuestArrival {
  unitId: string
  guestCount: number
  name: string
}

/** Gives the new record, with the text that says so. */
export function recordGuestArrival(
  store: StoreService,
  { unitId, guestCount, name }: GuestArrival,
) {
  const { db } = store
  const locationId = gatePostLocationId(db)
  requireGateWork(store, locationId)
  if (!isGateGuestsEnabled(db, locationId)) {
    throw new AppError('INVALID', 'Tamu kunjungan belum dinyalakan di gedung ini')
  }
  // The limits are inclusive, so 20 passes and 21 doesn't. Number.isInteger also turns away NaN
  // and fractions such as 2.5.
  if (!Number.isInteger(guestCount) || guestCount < 1 || guestCount > MOST_GUESTS) {
    throw new AppError('INVALID', `Jumlah tamu 1 sampai ${MOST_GUESTS}`)
  }
  // Only a room with a listed tenant can be visited, and that tenant's lease is written into the
  // event as the host's.
  const room = listGateRooms(store, locationId).find((listed) => listed.unitId === unitId)
  if (!room) throw notFound('Kamar')
  // Read once, so that the stored time and the time in the message can't differ.
  const happened_at = nowIso()
  const eventId = db.transaction(() =>
    insertGateEvent(store, {
      location_id: locationId,
      direction: 'MASUK',
      subject: 'TAMU',
      unit_id: unitId,
      lease_id: room.leaseId,
      guest_count: guestCount,
      guest_name: cleanText(name, LONGEST_NAME),
      via: 'KAMAR',
      happened_at,
    }),
  )
  return { eventId, message: passageText(db, 'guestRecorded', room.unitCode, happened_at) }
}

/**
 * Lets the whole group go at once. The exit copies room, lease, count and name from its entry and
 * points to it, which is what groupsInside looks for.
 */
export function recordGuestExit(store: StoreService, entryEventId: string) {
  const entry = loadGateEvent(store.db, entryEventId)
  const { location_id, subject, direction, fix_of } = entry
  // Only an original visitor entry can be closed: exits, movements of tenants and corrections are
  // refused.
  if (subject !== 'TAMU' || direction !== 'MASUK' || fix_of) {
    throw new AppError('INVALID', 'Pilih catatan tamu yang masuk')
  }
  // The right is asked for the building where the entry was written, not for the one of this post.
  requireGateWork(store, location_id)
  // Stops a second exit for the same group: once the first one stands, the entry is no longer in
  // the list. An entry that doesn't stand after its corrections is refused here, too.
  if (!groupsInside(store.db, location_id ?? '').some(({ id }) => id === entry.id)) {
    throw new AppError('INVALID', 'Tamu ini sudah pulang')
  }
  const happened_at = nowIso()
  const eventId = store.db.transaction(() =>
    insertGateEvent(store, {
      location_id,
      direction: 'KELUAR',
      subject: 'TAMU',
      unit_id: entry.unit_id,
      lease_id: entry.lease_id,
      guest_count: entry.guest_count,
      guest_name: entry.guest_name,
      guest_of_event_id: entry.id,
      via: 'KAMAR',
      happened_at,
    }),
  )
  const unitCode = unitCodeOf(store.db, entry.unit_id)
  return { eventId, message: passageText(store.db, 'guestLeft', unitCode, happened_at) }
}

/**
 * The time is shown in the zone of the business, whatever zone the device is set to.
 */
const passageText = (
  db: LocalDb,
  text: 'guestRecorded' | 'guestLeft',
  kamar: string,
  happenedAt: string,
) =>
  kosGateTextFilled(text, { kamar, jam: clockTextInZone(new Date(happenedAt), businessZone(db)) })
