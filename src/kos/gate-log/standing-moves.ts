import { applyGateFixes, compareGateEvents, type GateMove } from '../gate/gate-fixes'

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
  const cancelled = moves
    .filter(({ id, occupant_id }) => occupant_id && !standing.has(id))
    .sort(compareGateEvents)
  const times = new Set(cancelled.map(({ happened_at }) => happened_at))
  // Of each passage the record that stands, or else the last one.
  const shown = new Map(
    [...cancelled, ...kept.filter(({ happened_at }) => times.has(happened_at))].map((move) => [
      passageOf(move),
      move.id,
    ]),
  )
  const replaced = cancelled.filter((move) => shown.get(passageOf(move)) !== move.id)
  return { standing, replaced: new Set(replaced.map(({ id }) => id)) }
}

const passageOf = ({ occupant_id, happened_at, direction }: GateMove) =>
  `${occupant_id} ${happened_at} ${direction}`
