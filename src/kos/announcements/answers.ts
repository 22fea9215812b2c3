import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import { sameInTenancy } from '../tenancies/same-tenancy'
import type { AudienceRoom } from './audience'

export type RoomState = 'HELP' | 'NONE' | 'PARTIAL' | 'SAFE' | 'OPENED'

/** Who has an entry has opened it; what was answered last counts. */
export type Answers = Map<string, { kind: 'AMAN' | 'BUTUH_BANTUAN' | null; at: string }>

interface AnswerRow {
  announcement_id: string
  occupant_id: string
  kind: string
  at: string
}

/** To all of these announcements at once, by occupant. */
export function answersTo(db: LocalDb, announcementIds: readonly string[]) {
  const rows = db.select<AnswerRow>(
    `SELECT announcement_id, occupant_id, kind, at FROM kos_announcement_acks
     WHERE announcement_id IN (SELECT value FROM json_each(?))
       AND occupant_id IS NOT NULL AND deleted_at IS NULL
     ORDER BY at, id`,
    [JSON.stringify(announcementIds)],
  )
  const answers = new Map(announcementIds.map((id): [string, Answers] => [id, new Map()]))
  // Whoever renews in the meantime has another place in the new lease.
  const places = sameInTenancy(
    db,
    'kos_lease_occupants',
    rows.map(({ occupant_id }) => occupant_id),
    businessToday(db),
  )
  for (const { announcement_id, occupant_id, kind, at } of rows) {
    const people = answers.get(announcement_id)!
    for (const id of places.get(occupant_id)!) {
      if (kind === 'AMAN' || kind === 'BUTUH_BANTUAN') people.set(id, { kind, at })
      else if (!people.has(id)) people.set(id, { kind: null, at })
    }
  }
  return answers
}

export interface RoomAnswers<Room> {
  room: Room
  state: RoomState
  /** Occupants from whom nothing was heard. */
  waiting: string[]
  /** "": nobody there needs help. */
  firstHelpAt: string
}

/** An emergency asks who is safe; anything else only who has opened it. */
export function answersOfRoom<Room extends Pick<AudienceRoom, 'occupants'>>(
  level: string,
  room: Room,
  answers: Answers,
): RoomAnswers<Room> {
  const { occupants } = room
  const isEmergency = level === 'DARURAT'
  const waiting = occupants.filter((id) =>
    isEmergency ? !answers.get(id)?.kind : !answers.has(id),
  )
  const calls = occupants
    .map((id) => answers.get(id))
    .flatMap((answer) => (answer?.kind === 'BUTUH_BANTUAN' ? answer.at : []))
    .sort()
  const state =
    isEmergency && calls.length > 0
      ? 'HELP'
      : waiting.length === occupants.length
        ? 'NONE'
        : waiting.length > 0
          ? 'PARTIAL'
          : isEmergency
            ? 'SAFE'
            : 'OPENED'
  return { room, state, waiting, firstHelpAt: isEmergency ? (calls[0] ?? '') : '' }
}

const urgency: Record<RoomState, number> = { HELP: 0, NONE: 1, PARTIAL: 2, SAFE: 3, OPENED: 3 }

/** Whoever needs somebody first; the rest stays in the order of the rooms. */
export function summarizeAnswers<Room extends Pick<AudienceRoom, 'occupants'>>(
  level: string,
  audience: readonly Room[],
  answers: Answers,
) {
  const rooms = audience
    .map((room) => answersOfRoom(level, room, answers))
    .sort(
      (a, b) =>
        urgency[a.state] - urgency[b.state] ||
        (a.firstHelpAt < b.firstHelpAt ? -1 : a.firstHelpAt > b.firstHelpAt ? 1 : 0),
    )
  const count: Record<RoomState, number> = { HELP: 0, NONE: 0, PARTIAL: 0, SAFE: 0, OPENED: 0 }
  for (const { state } of rooms) count[state] += 1
  return {
    rooms,
    count,
    notAnswered: rooms.filter(({ state }) => state === 'NONE' || state === 'PARTIAL'),
  }
}
