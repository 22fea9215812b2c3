import {
  type CodePattern,
  type FloorRoomsPlan,
  floorPlanProblem,
  generateRoomCodes,
} from '../rooms/room-codes'

export interface TypedFloors {
  /** Digits, as they are typed. */
  floors: string
  roomsPerFloor: string
  pattern: CodePattern
}

export interface FloorPreview {
  plan: FloorRoomsPlan[]
  count: number
  /** "14 kamar: 001, 002, 003 … 107", or why there cannot be so many. */
  text: string
  problem: boolean
}

/** More is refused; what is longer still need not be built for that. */
const LONGEST_PLAN = 101

/** A house with the same number of rooms on every floor. */
export function floorPreview({ floors, roomsPerFloor, pattern }: TypedFloors): FloorPreview {
  const rooms = Number(roomsPerFloor) || 0
  const plan = Array.from({ length: Math.min(Number(floors) || 0, LONGEST_PLAN) }, (_, index) => ({
    floor: index + 1,
    rooms,
  }))
  const problem = floorPlanProblem(pattern, plan)
  if (problem) return { plan, count: 0, text: problem, problem: true }
  const codes = generateRoomCodes(pattern, plan).map(({ code }) => code)
  return { plan, count: codes.length, text: `${codes.length} kamar: ${few(codes)}`, problem: false }
}

const few = (codes: string[]) =>
  codes.length < 7 ? codes.join(', ') : `${codes.slice(0, 3).join(', ')} … ${codes.at(-1)}`
