import type { LocalDb } from '../../db/local-db'
import type { UserSession } from '../../store/session'
import { type JsonObject, textOrNull } from '../../values/json'
import { objectsIn, readCache, seenCount } from './support-cache'
import { type QueueItem, readQueue } from './support-queue'

/** A report of somebody on this phone, and what the team says about it. */
export interface SupportTicket {
  /** null: it has not arrived yet. */
  number: string | null
  clientId: string
  /** PENDING while it waits here. */
  status: string
  category: string
  reporterUserId: string | null
  lastReplyAt: string | null
  canReopen: boolean
  /** Oldest first. */
  messages: SupportMessage[]
  /** Why the makers' cloud did not take it. */
  sendError: string | null
}

export interface SupportMessage {
  text: string
  fromTeam: boolean
  /** It is still on this phone. */
  pending: boolean
  at: string | null
  /** The makers' cloud did not take it. */
  refused: boolean
  pictures: SupportPicture[]
}

interface SupportPicture {
  id: string
  uploaded: boolean
  /** The makers no longer keep it. */
  removed: boolean
}

const textOr = (value: unknown, missing: string) => textOrNull(value) ?? missing

export const ticketFromJson = (json: JsonObject): SupportTicket => ({
  number: textOrNull(json.number),
  clientId: textOr(json.clientId, ''),
  status: textOr(json.status, 'RECEIVED'),
  category: textOr(json.category, 'OTHER'),
  reporterUserId: textOrNull(json.reporterUserId),
  lastReplyAt: textOrNull(json.lastReplyAt),
  canReopen: json.canReopen === true,
  messages: objectsIn(json.messages).map((message) => ({
    text: textOr(message.text, ''),
    fromTeam: message.from === 'TEAM',
    pending: false,
    refused: false,
    at: textOrNull(message.at),
    pictures: objectsIn(message.attachments).map(({ id, uploaded, removed }) => ({
      id: textOr(id, ''),
      uploaded: uploaded === true,
      removed: removed === true,
    })),
  })),
  sendError: null,
})

const waitingTicket = (item: QueueItem): SupportTicket => ({
  number: null,
  clientId: item.clientId,
  status: 'PENDING',
  category: textOr(item.body.category, 'OTHER'),
  reporterUserId: textOrNull(item.body.reporterUserId),
  lastReplyAt: null,
  canReopen: false,
  messages: [waitingMessage(item)],
  sendError: item.error?.message ?? null,
})

const waitingMessage = ({ body, at, files, error }: QueueItem): SupportMessage => ({
  text: textOr(body.text, ''),
  fromTeam: false,
  pending: true,
  refused: error !== undefined,
  at,
  pictures: files.map((id) => ({ id, uploaded: false, removed: false })),
})

/** Those that wait here, then those that the makers have, newest first. */
function allTickets(db: LocalDb): SupportTicket[] {
  const arrived = readCache(db).tickets.map(ticketFromJson)
  const ids = new Set(arrived.map(({ clientId }) => clientId))
  const waiting = readQueue(db).filter(
    ({ kind, clientId }) => kind === 'ticket' && !ids.has(clientId),
  )
  return [...waiting.map(waitingTicket), ...arrived]
}

/** Who may change the settings sees every report of this phone, others their own. */
export const myTickets = (db: LocalDb, { userId, permissions }: UserSession) =>
  allTickets(db).filter(
    ({ reporterUserId }) => permissions.has('settings.manage') || reporterUserId === userId,
  )

/** By its number or, before it has one, by the id that this phone gave it. */
export function findTicket(
  db: LocalDb,
  session: UserSession,
  key: string,
): SupportTicket | undefined {
  const ticket = myTickets(db, session).find(
    ({ number, clientId }) => number === key || clientId === key,
  )
  if (!ticket?.number) return ticket
  const replies = readQueue(db).filter(
    ({ kind, number, sent }) => kind === 'reply' && number === ticket.number && !sent,
  )
  return { ...ticket, messages: [...ticket.messages, ...replies.map(waitingMessage)] }
}

export const teamMessageCount = ({ messages }: SupportTicket) =>
  messages.filter(({ fromTeam }) => fromTeam).length

export const hasUnread = (db: LocalDb, ticket: SupportTicket) =>
  ticket.number !== null && seenCount(db, ticket.number) < teamMessageCount(ticket)
