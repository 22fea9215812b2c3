/*
 * Counts the gate movements of a span day by day. The movements are read one day at a time, but
 * corrections, duplicates and gaps are worked out over the whole span, because what happens on one
 * day can depend on the evening before. The results are then dealt out again to the days, by the
 * id of each movement.
 */
import { isoUtc } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { businessZone, startOfDayInZone } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { addDays, type Day } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { correctionsBetween } from '../gate/gate-events'
import { type GateMove, reduceGateChain } from '../gate/gate-fixes'
import { gatePostLocationId } from '../settings/gate-config'
import { canSeeGateReport, checkGateHistoryRange, type DaySpan } from './gate-history'
import { standingMoves } from './standing-moves'

/** What of a movement is counted. */
interface CountedMove extends GateMove {
  subject: string
  guest_count: number | null
  /**
   * This and after_gate are added to the counts as they are, so they have to be 0 or 1.
   */
  late_entry: number
  after_gate: number
}

/**
 * The order must match the json_array in movementsOfDay. The parsed text is merely cast to this
 * type, so a column out of place would go unnoticed by the compiler.
 */
type PackedMove = [
  id: string,
  direction: CountedMove['direction'],
  subject: CountedMove['subject'],
  occupant_id: string | null,
  happened_at: string,
  at: string | null,
  device_code: string | null,
  guest_count: number | null,
  late_entry: number,
  after_gate: number,
]

/** Comes in one text: a busy house has hundreds of movements a day, and a report half a year. */
function movementsOfDay(db: LocalDb, locationId: string, day: Day): CountedMove[] {
  const zone = businessZone(db)
  // The end is the start of the next local day and is itself left out, so a movement at midnight
  // falls into one day and not two.
  const [start, end] = [day, addDays(day, 1)].map((one) => isoUtc(startOfDayInZone(one, zone)))
  // Without movements the aggregate still gives one row, holding an empty array. A writing time
  // equal to happened_at is sent as null to keep the text short; standingMoves falls back to
  // happened_at in that case.
  const packed = db.selectOne<{ moves: string }>(
    `SELECT json_group_array(json_array(id, direction, subject, occupant_id, happened_at,
       nullif(at, happened_at), device_code, guest_count, late_entry, after_gate)) AS moves
     FROM kos_gate_events
     WHERE location_id = ? AND happened_at >= ? AND happened_at < ?
       AND fix_of IS NULL AND deleted_at IS NULL`,
    [locationId, start!, end!],
  )!
  return (JSON.parse(packed.moves) as PackedMove[]).map((move) => ({
    id: move[0],
    direction: move[1],
    subject: move[2],
    occupant_id: move[3],
    happened_at: move[4],
    at: move[5],
    device_code: move[6],
    guest_count: move[7],
    late_entry: move[8],
    after_gate: move[9],
    vehicle_id: null,
    fix_of: null,
    fix_kind: null,
    away_until: null,
  }))
}

/**
 * Copied for each day with a spread, because counting changes the object in place.
 */
const noCounts = {
  keluar: 0,
  masuk: 0,
  /** Persons. */
  guests: 0,
  late: 0,
  afterGate: 0,
  cancelled: 0,
  /** Recorded again by a second phone. */
  twoPhones: 0,
  /** That must have happened without being recorded. */
  gaps: 0,
}

export type GateCounts = typeof noCounts

export interface GateReport extends DaySpan {
  /** The newest first; days without any record are missing. */
  days: (GateCounts & { day: Day })[]
}

export function gateReport(store: StoreService, span: DaySpan): GateReport {
  if (!canSeeGateReport(store)) {
    throw new AppError('FORBIDDEN', 'Laporan Buku Keluar Masuk hanya untuk Pemilik dan Pengelola')
  }
  const { db } = store
  const locationId = gatePostLocationId(db)
  const moments = checkGateHistoryRange(store, span)
  const days: { day: Day; moves: CountedMove[] }[] = []
  for (let day = span.to; day >= span.from; day = addDays(day, -1)) {
    const moves = movementsOfDay(db, locationId, day)
    if (moves.length > 0) days.push({ day, moves })
  }
  // Oldest first for the corrections and chains, while days itself stays newest first for the
  // result.
  const moves = days.toReversed().flatMap((day) => day.moves)
  const fixes = correctionsBetween(db, locationId, moments)
  const { standing, replaced } = standingMoves(moves, fixes)
  const odd = oddMoves([...standing.values()])
  return {
    ...span,
    days: days.map(({ day, moves }) => {
      const counts = { ...noCounts }
      // A replaced record counts nowhere. A gap is counted in addition to the movement that
      // revealed it, whereas cancelled, recorded twice and ordinary exclude one another.
      for (const { id } of moves) {
        const move = standing.get(id)
        if (replaced.has(id)) continue
        if (odd.gaps.has(id)) counts.gaps += 1
        if (!move) counts.cancelled += 1
        else if (odd.twins.has(id)) counts.twoPhones += 1
        else countMovement(counts, move)
      }
      return { day, ...counts }
    }),
  }
}

/** Of tenants: recorded by two phones, or not recorded in between. */
function oddMoves(standing: readonly CountedMove[]) {
  const twins = new Set<string>()
  const gaps = new Set<string>()
  const ofTenants = standing.filter(
    ({ subject, occupant_id }) => subject === 'PENGHUNI' && occupant_id,
  )
  // Exits and entries alternate for one person, not for the house, so each tenant has a chain of
  // their own. Two entries in a row, at 22:30 and at 08:05 the next morning, show a missing exit,
  // counted on the later day.
  for (const chain of groupBy(ofTenants, ({ occupant_id }) => occupant_id).values()) {
    const odd = reduceGateChain(chain)
    for (const id of odd.dupes) twins.add(id)
    for (const { eventId } of odd.gaps) gaps.add(eventId)
  }
  return { twins, gaps }
}

/**
 * Guests count as persons and only on arrival, one where no number is given. Beyond that, only
 * tenants are counted; other subjects add nothing.
 */
function countMovement(counts: GateCounts, move: CountedMove) {
  const { subject, direction } = move
  if (subject === 'TAMU' && direction === 'MASUK') counts.guests += move.guest_count ?? 1
  if (subject !== 'PENGHUNI') return
  counts[direction === 'KELUAR' ? 'keluar' : 'masuk'] += 1
  counts.late += move.late_entry
  counts.afterGate += move.after_gate
}
