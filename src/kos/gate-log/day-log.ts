/*
 * Shows the gate movements of one business day as they stand after correction. The original
 * entries are read first, then their corrections, and standingMoves settles which entries still
 * hold and which were replaced. Names and rooms come from the current tenants where possible and
 * otherwise from what was joined to the entry. The day view adds the choice of recent days and the
 * text for turning an entry round; rights and the reach into the past are checked on each load.
 */
import { businessToday, businessZone, clockTextInZone } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { addDays, type Day, dayMonthShortText, weekdayDayMonthText } from '../../values/days'
import { correctionsOf, type Direction, type GateEvent, oppositeOf } from '../gate/gate-events'
import { canOperateGate, isKosManager } from '../gate/gate-rights'
import { type GateTenant, gateDisplayName, listGateTenants } from '../gate/gate-tenants'
import { gatePostLocationId, kosGateText } from '../settings/gate-config'
import { checkGateHistoryRange, gateHistoryDays } from './gate-history'
import { standingMoves } from './standing-moves'

/** A movement of the day as its corrections left it. */
export interface GateHistoryRow {
  /**
   * The original entry's id, even when a correction now decides its direction.
   */
  id: string
  /**
   * For a cancelled entry, the direction first recorded.
   */
  direction: Direction
  /** "07.05 · Sari · 101" */
  title: string
  /** "Keluar · D 4821 KQ · arah diubah · oleh Budi" */
  details: string
  cancelled: boolean
}

type NamedEvent = GateEvent & {
  /**
   * These four come from outer joins and are null when the entry has no such room, user, customer
   * or profile.
   */
  unitCode: string | null
  userName: string | null
  customerName: string | null
  nickname: string | null
}

/** Newest first, at the building whose gate this phone keeps. */
export function loadGateDayLog(store: StoreService, day: Day): GateHistoryRow[] {
  const { db } = store
  const locationId = gatePostLocationId(db)
  // Either right is enough: a manager may read the book without being allowed to operate the gate.
  if (!canOperateGate(store, locationId) && !isKosManager(store)) {
    throw new AppError('FORBIDDEN', 'Izin Pos jaga belum dinyalakan untuk Anda')
  }
  // Throws before anything is read if the day lies too far back for this user. The end is the
  // start of the next day and is itself excluded, so a movement at midnight belongs to one day
  // only.
  const { start, end } = checkGateHistoryRange(store, { from: day, to: day })
  const events = db.select<NamedEvent>(
    `SELECT e.*, u.code AS unitCode, us.name AS userName, c.name AS customerName, p.nickname
     FROM kos_gate_events e
     LEFT JOIN kos_units u ON u.id = e.unit_id
     LEFT JOIN users us ON us.id = e.user_id
     LEFT JOIN customers c ON c.id = e.customer_id
     LEFT JOIN kos_tenant_profiles p ON p.customer_id = e.customer_id AND p.deleted_at IS NULL
     WHERE e.location_id = ? AND e.happened_at >= ? AND e.happened_at < ?
       AND e.fix_of IS NULL AND e.deleted_at IS NULL
     ORDER BY e.happened_at DESC, e.id DESC`,
    [locationId, start, end],
  )
  // Corrections were left out of the query above by fix_of and are fetched by the ids of their
  // entries, so an entry of this day is matched with its corrections by id.
  const fixes = correctionsOf(
    db,
    events.map(({ id }) => id),
  )
  const { standing, replaced } = standingMoves(events, fixes)
  const tenants = new Map(listGateTenants(store, locationId).map((one) => [one.occupantId, one]))
  const zone = businessZone(db)
  // Replaced entries are hidden altogether, while cancelled ones stay in the list and are marked.
  const shown = events.filter(({ id }) => !replaced.has(id))
  return shown.map((event) => {
    // An entry without an occupant looks up an empty id and goes on with the names stored for it.
    const tenant = tenants.get(event.occupant_id ?? '')
    // No standing movement means that the entry was cancelled.
    const now = standing.get(event.id)
    const direction = (now ?? event).direction as Direction
    const time = clockTextInZone(new Date(event.happened_at), zone)
    // A current tenant's room comes before the room on the entry, so after a move an older entry
    // shows the present room. Empty parts are dropped, so a guest without a room gets just "07.05
    // · Tamu".
    const parts = [time, nameOf(event, tenant), tenant?.unitCode ?? event.unitCode]
    return {
      id: event.id,
      direction,
      title: parts.filter(Boolean).join(' · '),
      details: detailsOf(event, now).join(' · '),
      cancelled: now === undefined,
    }
  })
}

/**
 * A current tenant's name comes first, whatever the subject. A vehicle is then named by its plate,
 * and a guest never by a customer name.
 */
function nameOf(event: NamedEvent, tenant: GateTenant | undefined) {
  if (tenant) return tenant.displayName
  if (event.subject === 'KENDARAAN') return event.plate ?? 'Kendaraan'
  return event.subject === 'TAMU' ? 'Tamu' : gateDisplayName(event.customerName, event.nickname)
}

function detailsOf(event: NamedEvent, standing: GateEvent | undefined) {
  // Taken from the standing movement, so a cancelled entry no longer says that somebody went home.
  const away = awayUntilOf(standing)
  return [
    (standing ?? event).direction === 'KELUAR' ? 'Keluar' : 'Masuk',
    event.plate,
    !standing && 'dibatalkan',
    isTurned(event, standing) && 'arah diubah',
    event.late_entry === 1 && kosGateText('lateMark'),
    event.after_gate === 1 && kosGateText('afterGate'),
    away && `pulang kampung sampai ${dayMonthShortText(away)}`,
    event.userName && `oleh ${event.userName}`,
  ].filter(Boolean)
}

type Turnable = Pick<GateEvent, 'direction' | 'away_until'>

/**
 * An entry recorded as KELUAR that now stands as MASUK is turned. A cancelled one has nothing
 * standing and is not turned.
 */
export const isTurned = (event: Turnable, standing: Turnable | undefined) =>
  standing !== undefined && standing.direction !== event.direction

/** Whoever was entered after all has not gone home. */
export const awayUntilOf = (standing: Turnable | undefined) =>
  standing?.direction === 'KELUAR' ? standing.away_until : null

/**
 * Limits the days offered for choice, not how far back one may read: that is checked when the day
 * is loaded.
 */
const MOST_DAYS = 7

/** A day of the book, so many days ago, with the days among which one may choose. */
export function gateDayLogView(store: StoreService, daysBack = 0) {
  const today = businessToday(store.db)
  // Somebody with fewer days of history gets fewer choices, so that no offered day is refused.
  const count = Math.min(gateHistoryDays(store), MOST_DAYS)
  return {
    days: Array.from({ length: count }, (_, index) => ({
      value: index,
      label: ['Hari ini', 'Kemarin'][index] ?? weekdayDayMonthText(addDays(today, -index)),
    })),
    canCorrect: canOperateGate(store),
    rows: loadGateDayLog(store, addDays(today, -daysBack)).map((row) => ({
      ...row,
      /** "Ubah ke Masuk" */
      turnText: `Ubah ke ${oppositeOf(row.direction) === 'MASUK' ? 'Masuk' : 'Keluar'}`,
    })),
  }
}
