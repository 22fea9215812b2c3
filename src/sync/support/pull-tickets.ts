/*
 * Fetches the tickets that changed since the last pull and merges them into the local cache. A
 * pull is skipped while the last answer is younger than 15 minutes, unless forced, or when nothing
 * suggests that there are tickets. The time of the last answer is held in memory for each
 * database.
 */
import { appClock } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { MINUTE } from '../../store/periodic-work'
import type { OpenStore } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { isObject } from '../../values/json'
import { cacheTickets, readCache } from './support-cache'
import { callSupport, hasInstallKey, isTicket } from './support-call'
import { readQueue } from './support-queue'

const PAUSE = 15 * MINUTE
const answeredAt = new WeakMap<LocalDb, number>()

/** Asks what the team has written. When the makers can't be reached, all stays as it is. */
export async function pullTickets(store: OpenStore, force = false): Promise<void> {
  const { db } = store
  // A database without an answer yet counts as infinitely long ago, so its first pull goes ahead.
  const since = appClock().getTime() - (answeredAt.get(db) ?? Number.NEGATIVE_INFINITY)
  // A negative age means that the clock was set back; without that test, pulls would pause until
  // it caught up.
  if (!force && since >= 0 && since < PAUSE) return
  if (!(await mayHaveTickets(store))) return
  try {
    await pull(store)
  } catch (error) {
    // An AppError leaves the cache as it was; other errors are passed on.
    if (!(error instanceof AppError)) throw error
  }
}

/** A phone that never reported anything has nothing to ask. */
const mayHaveTickets = async ({ db, cloud }: OpenStore) =>
  readCache(db).tickets.length > 0 ||
  readQueue(db).length > 0 ||
  hasInstallKey(db) ||
  (await cloud.apiToken()) !== undefined

async function pull(store: OpenStore) {
  const { db } = store
  const { since, etag } = readCache(db)
  const { status, json, headers } = await callSupport(
    store,
    'GET',
    since && `?since=${encodeURIComponent(since)}`,
    { headers: since && etag ? { 'if-none-match': etag } : {} },
  )
  // Not reached when the call throws, so a failed pull starts no pause.
  answeredAt.set(db, appClock().getTime())
  if (status === 304 || !isObject(json) || !Array.isArray(json.tickets)) return
  const changed = json.tickets.filter(isTicket)
  cacheTickets(db, changed, {
    etag: headers.get('etag'),
    since: changed.map(({ updatedAt }) => String(updatedAt ?? '')).reduce(later, since),
    at: json.at ?? null,
  })
}

/**
 * Compares as text, which finds the later time if both share one sortable format: "2026-03-05"
 * wins over "2026-02-28".
 */
const later = (one: string, other: string) => (one > other ? one : other)
