import { SECOND } from '../../store/periodic-work'
import { groupBy } from '../../values/group-by'
import { applyGateFixes, type GateMove } from '../gate/gate-fixes'

export interface StandingMoves<Move> {
  /** By id, as their corrections left them. */
  standing: Map<string, Move>
  /** Whoever takes a vehicle along gets another record in place of the first: nothing was cancelled. */
  replaced: Set<string>
}

export function standingMoves<Move extends GateMove>(
  moves: readonly Move[],
  fixes: readonly GateMove[],
): StandingMoves<Move> {
  const kept = applyGateFixes<GateMove>([...moves, ...fixes]) as Move[]
  const standing = new Map(kept.map((move) => [move.id, move]))
  const cancelled = moves.filter(({ id, occupant_id }) => occupant_id && !standing.has(id))
  const times = new Set(cancelled.map(({ happened_at }) => happened_at))
  const atTheSameTime = groupBy(
    moves.filter(({ happened_at }) => times.has(happened_at)),
    ({ happened_at }) => happened_at,
  )
  const cancellations = groupBy(
    fixes.filter(({ fix_kind }) => fix_kind === 'BATAL'),
    ({ fix_of }) => fix_of,
  )
  const replaced = cancelled.filter((move) =>
    atTheSameTime
      .get(move.happened_at)
      ?.some(
        (other) =>
          other.id !== move.id &&
          other.occupant_id === move.occupant_id &&
          cancellations.get(move.id)?.some((cancellation) => wroteBoth(cancellation, other)),
      ),
  )
  return { standing, replaced: new Set(replaced.map(({ id }) => id)) }
}

/** The new record is written together with the cancellation of the old one; no hand is as quick. */
function wroteBoth(cancellation: GateMove, record: GateMove) {
  const apart = Date.parse(writtenAt(record)) - Date.parse(writtenAt(cancellation))
  return record.id > cancellation.id && apart < SECOND
}

const writtenAt = ({ at, happened_at }: GateMove) => at ?? happened_at
