import { AppError } from '../../values/app-error'

/** "BEBAS" codes are typed; all others follow from the number of rooms on each floor. */
export type CodePattern = 'PER_LANTAI' | 'PER_LANTAI_NOMOR' | 'HURUF' | 'URUT'

export interface FloorRoomsPlan {
  /** 1 is the lowest. */
  floor: number
  rooms: number
  /** Codes to leave out, such as those with a 4. The others keep their numbers. */
  skip?: readonly string[]
}

export interface PlannedRoom {
  code: string
  floor: number
}

const MOST_FLOORS = 100
const MOST_ROOMS = 1000
const LETTERS = 26

/** A slip of the finger must not ask for a million codes. */
export function floorPlanProblem(pattern: string, floors: readonly FloorRoomsPlan[]) {
  if (floors.length > MOST_FLOORS) return `Paling banyak ${MOST_FLOORS} lantai`
  if (floors.reduce((sum, { rooms }) => sum + Math.max(rooms, 0), 0) > MOST_ROOMS) {
    return 'Paling banyak 1.000 kamar sekaligus'
  }
  if (pattern === 'HURUF' && floors.some(({ floor }) => floor > LETTERS)) {
    return 'Awalan huruf hanya sampai lantai 26. Pilih pola lain.'
  }
  return undefined
}

export function generateRoomCodes(
  pattern: CodePattern,
  floors: readonly FloorRoomsPlan[],
): PlannedRoom[] {
  const problem = floorPlanProblem(pattern, floors)
  if (problem) throw new AppError('INVALID', problem)
  let running = 0
  return floors.flatMap(({ floor, rooms, skip = [] }) =>
    Array.from({ length: Math.max(rooms, 0) }, (_, index) => {
      running += 1
      const number = String(index + 1).padStart(rooms > 99 ? 3 : 2, '0')
      const codes: Record<CodePattern, string> = {
        PER_LANTAI: `${floor - 1}${number}`,
        PER_LANTAI_NOMOR: `${floor}${number}`,
        HURUF: `${String.fromCharCode(64 + floor)}-${number}`,
        URUT: String(running),
      }
      return { code: codes[pattern], floor }
    }).filter(({ code }) => !skip.includes(code)),
  )
}
