import type { LocalDb } from '../../db/local-db'
import { isObject, type JsonObject, readJsonObject } from '../../values/json'
import { isTicket, type TicketJson } from './support-call'

const CACHE = 'support_cache'
const SEEN = 'support_seen'

interface SupportCache {
  /** Newest first. */
  tickets: TicketJson[]
  etag: string | null
  /** The last change that a list told of. The answer to a report or a reply tells of that one only. */
  since: string
  /** The makers' time of the last list. */
  at: unknown
}

export function readCache(db: LocalDb): SupportCache {
  const { tickets, etag, since, at = null } = readJsonObject(db.readMeta(CACHE), CACHE)
  return {
    tickets: Array.isArray(tickets) ? tickets.filter(isTicket) : [],
    etag: typeof etag === 'string' ? etag : null,
    since: typeof since === 'string' ? since : '',
    at,
  }
}

/** The later of two with one number stays. */
export function cacheTickets(
  db: LocalDb,
  fresh: TicketJson[],
  list: Partial<Omit<SupportCache, 'tickets'>> = {},
) {
  const { tickets, ...rest } = readCache(db)
  const byNumber = new Map([...tickets, ...fresh].map((ticket) => [ticket.number, ticket]))
  const sorted = [...byNumber.values()].sort(
    (one, other) => Date.parse(createdAt(other)) - Date.parse(createdAt(one)),
  )
  db.writeMeta(CACHE, JSON.stringify({ ...rest, ...list, tickets: sorted }))
}

const createdAt = (ticket: TicketJson) => String(ticket.createdAt ?? '')

/** The makers tell of it with the next change of the report, which may be long in coming. */
export function notePictureArrived(db: LocalDb, number: string | undefined, pictureId: string) {
  const ticket = readCache(db).tickets.find((known) => known.number === number)
  if (!ticket) return
  const messages = objectsIn(ticket.messages).map((message) => ({
    ...message,
    attachments: objectsIn(message.attachments).map((picture) =>
      picture.id === pictureId ? { ...picture, uploaded: true } : picture,
    ),
  }))
  cacheTickets(db, [{ ...ticket, messages }])
}

export const objectsIn = (list: unknown): JsonObject[] =>
  Array.isArray(list) ? list.filter(isObject) : []

/** How many of the team's messages in a report somebody here has seen. */
export function seenCount(db: LocalDb, number: string) {
  const count = Number(readJsonObject(db.readMeta(SEEN), SEEN)[number])
  return Number.isFinite(count) ? Math.trunc(count) : 0
}

export const noteSeen = (db: LocalDb, number: string, count: number) =>
  db.writeMeta(
    SEEN,
    JSON.stringify({ ...readJsonObject(db.readMeta(SEEN), SEEN), [number]: count }),
  )
