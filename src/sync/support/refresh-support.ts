import { appClock } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import type { AppContext } from '../../store/app-context'
import { isStoreSetUp } from '../../store/first-screen'
import { MINUTE } from '../../store/periodic-work'
import type { OpenStore } from '../../store/store-service'
import { pullTickets } from './pull-tickets'
import { announceReply } from './reply-notice'
import { sendQueued } from './send-queue'
import { readCache, seenCount } from './support-cache'
import { teamMessageCount, ticketFromJson } from './tickets'

/** Sends what waits and asks for replies, of which the user is told. */
export async function refreshSupport(app: AppContext, force = false) {
  const { db } = app
  const before = teamMessageCounts(db)
  // Also on a phone without a store: whoever can't set one up reports just that.
  await sendQueued(app)
  if (!isStoreSetUp(db)) return
  await pullTickets(app, force)
  // What was sent may have been answered with a reply, too.
  const answered = [...teamMessageCounts(db)].find(
    ([number, count]) => count > Math.max(before.get(number) ?? 0, seenCount(db, number)),
  )
  if (answered && !isBeingRead(db, answered[0])) announceReply(db, answered[0])
}

/** By the numbers of the reports. */
const teamMessageCounts = (db: LocalDb) =>
  new Map(
    readCache(db).tickets.map((json) => [json.number, teamMessageCount(ticketFromJson(json))]),
  )

const READING_TIME = 2 * MINUTE
const openedFromNotification = new WeakMap<LocalDb, { number: string; at: number }>()

/** Somebody tapped the notification about a reply, which may not be here yet. */
export async function fetchReply(store: OpenStore, number: string) {
  openedFromNotification.set(store.db, { number, at: appClock().getTime() })
  await pullTickets(store, true)
}

function isBeingRead(db: LocalDb, number: string) {
  const opened = openedFromNotification.get(db)
  return opened?.number === number && appClock().getTime() - opened.at < READING_TIME
}
