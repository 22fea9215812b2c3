import type { CodeIn } from '../../db/schema/tables'

export type RoomStatus = CodeIn<'kos_units', 'status'>

/** What each status says of a room. Closed is what a person closed, until a person opens it again. */
const uses = {
  KOSONG: 'FREE',
  DIPESAN: 'PROMISED',
  TERISI: 'LIVED_IN',
  AKAN_KOSONG: 'LIVED_IN',
  PERBAIKAN: 'CLOSED',
  NONAKTIF: 'CLOSED',
} as const satisfies Record<RoomStatus, string>

type Use = (typeof uses)[RoomStatus]

/** What a person says of a room. */
export type HandSetStatus = {
  [Status in RoomStatus]: (typeof uses)[Status] extends 'CLOSED' ? Status : never
}[RoomStatus]

/** A newer app may have sent a status that this one doesn't know. */
const meaningOf = (status: string | null): Use | undefined => uses[status as RoomStatus]

export const isClosed = (status: string | null): status is HandSetStatus =>
  meaningOf(status) === 'CLOSED'

export const isLivedIn = (status: string) => meaningOf(status) === 'LIVED_IN'

/** Somebody lives there, or will. */
export const isTaken = (status: string) => isLivedIn(status) || meaningOf(status) === 'PROMISED'
