import { appClock } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { MINUTE } from '../../store/periodic-work'
import type { OpenStore } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { isObject } from '../../values/json'
import { cacheTickets, readCache } from './support-cache'
import { callSupport, hasInstallKey, isTicket } from './support-call'
import { readQueue } from './support-queue'
import { hasUnread, teamMessageCount, ticketFromJson } from './tickets'

const PAUSE = 15 * MINUTE
const answeredAt = new WeakMap<LocalDb, number>()

/**
 * Asks what the team has written. Gives the numbers of the reports with new replies that nobody has
 * seen; none when the makers can't be reached.
 */
export async function pullTickets(store: OpenStore, force = false): Promise<string[]> {
  const { db } = store
  const since = appClock().getTime() - (answeredAt.get(db) ?? Number.NEGATIVE_INFINITY)
  if (!force && since >= 0 && since < PAUSE) return []
  if (!(await mayHaveTickets(store))) return []
  const before = teamMessages(db)
  try {
    await pull(store)
  } catch (error) {
    if (error instanceof AppError) return []
    throw error
  }
  return [...teamMessages(db)]
    .filter(([number, { count }]) => count > (before.get(number)?.count ?? 0))
    .filter(([, { isUnread }]) => isUnread)
    .map(([number]) => number)
}

/** A phone that never reported anything has nothing to ask. */
const mayHaveTickets = async ({ db, cloud }: OpenStore) =>
  readCache(db).tickets.length > 0 ||
  readQueue(db).length > 0 ||
  hasInstallKey(db) ||
  (await cloud.apiToken()) !== undefined

const teamMessages = (db: LocalDb) =>
  new Map(
    readCache(db).tickets.map((json) => {
      const ticket = ticketFromJson(json)
      return [json.number, { count: teamMessageCount(ticket), isUnread: hasUnread(db, ticket) }]
    }),
  )

async function pull(store: OpenStore) {
  const { db } = store
  const { since, etag } = readCache(db)
  const { status, json, headers } = await callSupport(
    store,
    'GET',
    since && `?since=${encodeURIComponent(since)}`,
    { headers: since && etag ? { 'if-none-match': etag } : {} },
  )
  answeredAt.set(db, appClock().getTime())
  if (status === 304 || !isObject(json) || !Array.isArray(json.tickets)) return
  const changed = json.tickets.filter(isTicket)
  cacheTickets(db, changed, {
    etag: headers.get('etag'),
    since: changed.map(({ updatedAt }) => String(updatedAt ?? '')).reduce(later, since),
    at: json.at ?? null,
  })
}

const later = (one: string, other: string) => (one > other ? one : other)
