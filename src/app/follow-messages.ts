import type { Push, PushData, PushEvent } from '../platform/push'
import type { AppContext } from '../store/app-context'
import { SECOND } from '../store/periodic-work'
import { newsFollowedUp } from '../sync/news-listeners'

interface TappedMessage {
  /** Counts them, so that the page sees when another one comes. */
  id: number
  data: PushData
}

/** By the phone's own store, though the sample store may be open. */
const tapped = new WeakMap<AppContext, TappedMessage>()
let count = 0

const ownOf = (app: AppContext) => app.own ?? app

/** Follows the phone's messages as long as the core lives, in whichever store is then open. */
export async function followMessages(push: Push, openStore: () => AppContext) {
  // Nobody is told: most phones that get no messages never will.
  push.start().catch((error) => console.debug(`Push mati: ${error}`))
  for (;;) {
    const event = await push.next()
    const app = openStore()
    follow(app, event).catch((error) => app.errorLog.record(error, 'push'))
  }
}

async function follow(app: AppContext, event: PushEvent) {
  if (event.kind === 'token') {
    const { registerPushToken } = await import('../sync/push-token/register-push-token')
    return registerPushToken(app)
  }
  if (event.kind === 'opened') {
    count += 1
    tapped.set(ownOf(app), { id: count, data: event.data })
    app.db.touch('tapped_message')
  }
  const { isHouseMessage, isSupportReply } = await import('../kos/notifications/message-page')
  if (event.kind === 'received' && isSupportReply(event.data)) {
    const { refreshSupport } = await import('../sync/support/refresh-support')
    return refreshSupport(app, true)
  }
  if (!isHouseMessage(event.data)) return
  await fetchNews(app)
}

/** With what follows from it: a tenant's report becomes a ticket only here. */
async function fetchNews(app: AppContext) {
  const { runSync } = await import('../sync/sync-run')
  await runSync(app)
  await newsFollowedUp(app.db)
}

/** null: no tapped message waits to be opened. */
export const tappedMessage = (app: AppContext) => tapped.get(ownOf(app))?.id ?? null

const PATIENCE = 2 * SECOND

/** The page that the last tapped message leads to; each is opened once, by who is signed in then. */
export async function takeTappedPage(app: AppContext): Promise<string | null> {
  const message = tapped.get(ownOf(app))
  if (!message || !app.session) return null
  tapped.delete(ownOf(app))
  const { isStillToCome, messagePage } = await import('../kos/notifications/message-page')
  if (isStillToCome(app.store(), message.data)) {
    await Promise.race([fetchNews(app), new Promise((resolve) => setTimeout(resolve, PATIENCE))])
  }
  return app.session && messagePage(app.store(), message.data)
}
