import { isoUtc } from '../../db/clock'
import { MINUTE, SECOND } from '../../store/periodic-work'
import { gateConfig } from '../settings/gate-config'
import { type GateEvent, isDirection } from './gate-events'

/** What of an event decides where somebody is. */
export type GateMove = Pick<
  GateEvent,
  | 'id'
  | 'direction'
  | 'occupant_id'
  | 'vehicle_id'
  | 'happened_at'
  | 'device_code'
  | 'fix_of'
  | 'fix_kind'
  | 'away_until'
> & {
  /** null: equal to `happened_at`. */
  at: string | null
}

const { futureSkewMinutes, twoDeviceSeconds } = gateConfig.limits

/** The order in which every phone reads the book. */
export const compareGateEvents = (a: GateMove, b: GateMove) =>
  compare(a.happened_at, b.happened_at) ||
  compare(a.at ?? a.happened_at, b.at ?? b.happened_at) ||
  compare(a.device_code ?? '', b.device_code ?? '') ||
  compare(a.id, b.id)

const compare = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0)

/** The clocks of two phones differ a little: what lies further ahead waits for its time. */
export const latestTimeAt = (at: string) =>
  isoUtc(new Date(Date.parse(at) + futureSkewMinutes * MINUTE))

/** The movements that stand, corrected and in order. `at` undefined: also those still to come. */
export function applyGateFixes<E extends GateMove>(events: readonly E[], at?: string): E[] {
  const latest = at && latestTimeAt(at)
  const ordered = events.toSorted(compareGateEvents)
  const standing = new Map<string, E>()
  for (const event of ordered) {
    if (!event.fix_of && (!latest || event.happened_at <= latest)) standing.set(event.id, event)
  }
  const cancelled: string[] = []
  for (const { fix_of, fix_kind, direction, away_until } of ordered) {
    const event = fix_of && standing.get(fix_of)
    if (!event) continue
    if (fix_kind === 'BATAL') cancelled.push(event.id)
    else if (fix_kind === 'PULANG_KAMPUNG') standing.set(event.id, { ...event, away_until })
    else if (fix_kind === 'UBAH_ARAH' && isDirection(direction)) {
      standing.set(event.id, { ...event, direction })
    }
  }
  for (const id of cancelled) standing.delete(id)
  return [...standing.values()]
}

/** Two entries in a row: an exit was missed, or the other way round. */
export interface GateGap {
  /** The event at which it shows. */
  eventId: string
  kind: 'KELUAR_TIDAK_TERCATAT' | 'MASUK_TIDAK_TERCATAT'
}

/** Reads the standing movements of one person or vehicle, in order. */
export function reduceGateChain<E extends GateMove>(events: readonly E[]) {
  let last: E | undefined
  const dupes: string[] = []
  const gaps: GateGap[] = []
  for (const event of events) {
    if (last?.direction === event.direction) {
      // Two guards saw the same person pass.
      if (isTwin(last, event)) {
        dupes.push(event.id)
        continue
      }
      const kind = event.direction === 'MASUK' ? 'KELUAR_TIDAK_TERCATAT' : 'MASUK_TIDAK_TERCATAT'
      gaps.push({ eventId: event.id, kind })
    }
    last = event
  }
  return { dupes, gaps, last }
}

const isTwin = (a: GateMove, b: GateMove) =>
  (a.device_code ?? '') !== (b.device_code ?? '') &&
  Date.parse(b.happened_at) - Date.parse(a.happened_at) <= twoDeviceSeconds * SECOND
