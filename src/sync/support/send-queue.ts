/*
 * Sends waiting reports and replies, then their pictures, and writes each outcome back to the
 * stored queue. Both loops read the queue anew on each turn, so they pick up what was added
 * meanwhile. A refusal is stored with the item or picture and takes it out of the running, while a
 * failure that may pass ends the loop and leaves the rest for a later call. Pictures wait until
 * their item is marked as sent, as their address needs the report's number.
 */
import type { LocalDb } from '../../db/local-db'
import { ApiStatusError } from '../../platform/http-transport'
import { MINUTE } from '../../store/periodic-work'
import type { OpenStore } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { cacheTickets, notePictureArrived, readCache } from './support-cache'
import { callForTicket, callSupport } from './support-call'
import {
  changeQueued,
  deletePictures,
  picturePath,
  type QueueItem,
  type Refusal,
  readQueue,
  withoutPictures,
} from './support-queue'

export async function sendQueued(store: OpenStore) {
  await sendMessages(store)
  await sendPictures(store)
}

/** Texts go first: a report arrives at once, however slowly its pictures travel. */
export const sendMessages = oneAtATime(async (store) => {
  // Allows one attempt per item and run, so the loop ends even if an item still looks unsent after
  // its turn.
  const tried = new Set<string>()
  for (;;) {
    const item = readQueue(store.db).find(
      ({ clientId, sent, error }) => !sent && !error && !tried.has(clientId),
    )
    if (!item) return
    tried.add(item.clientId)
    try {
      await sendMessage(store, item)
    } catch (error) {
      const refusal = refusalIn(error)
      // A 429 makes a reply wait for a later run, but is stored as a refusal on a new report.
      const isLater = !refusal || (refusal.status === 429 && item.kind === 'reply')
      if (isLater) return
      changeQueued(store.db, item.clientId, (queued) => ({ ...queued, error: refusal }))
    }
  }
})

async function sendMessage(store: OpenStore, { kind, clientId, number, body }: QueueItem) {
  const path = kind === 'reply' ? `/${encodeURIComponent(number ?? '')}/messages` : ''
  // The answer to an earlier try was lost, and the report came back with the list.
  const known = readCache(store.db).tickets.find((ticket) => ticket.clientId === clientId)
  // Posting again is skipped if the report is already known by its client id, which avoids a
  // duplicate.
  const ticket = known ?? (await callForTicket(store, path, body))
  // In one transaction, so the queue never drops a report that the cache does not have yet.
  store.db.transaction(() => {
    cacheTickets(store.db, [ticket])
    changeQueued(store.db, clientId, (item) => ({ ...item, sent: true, number: ticket.number }))
  })
}

export const sendPictures = oneAtATime(async (store) => {
  for (;;) {
    const next = nextPicture(store.db)
    if (!next) return
    const { item, id } = next
    try {
      await sendPicture(store, item, id)
    } catch (error) {
      const refusal = refusalIn(error)
      // Unlike with texts, a 429 postpones any picture, whatever its kind of item.
      if (!refusal || refusal.status === 429) return
      changeQueued(store.db, item.clientId, (queued) => ({
        ...queued,
        fileErrors: { ...queued.fileErrors, [id]: refusal },
      }))
    }
  }
})

function nextPicture(db: LocalDb) {
  for (const item of readQueue(db)) {
    const id = item.sent && item.files.find((file) => !item.fileErrors?.[file])
    if (id) return { item, id }
  }
}

async function sendPicture(store: OpenStore, { clientId, number = '' }: QueueItem, id: string) {
  const { db, phone } = store
  // A file that cannot be read counts as gone: it is not uploaded, but still leaves the queue, or
  // it would come up on each turn.
  const bytes = await phone.files.read(picturePath(id)).catch(() => undefined)
  if (bytes) {
    await callSupport(store, 'PUT', `/${encodeURIComponent(number)}/attachments/${id}`, {
      bytes,
      contentType: 'image/jpeg',
      timeoutMs: MINUTE,
    })
  }
  db.transaction(() => {
    if (bytes) notePictureArrived(db, number, id)
    changeQueued(db, clientId, (item) => withoutPictures(item, [id]))
  })
  // Deleted last: a stop before this leaves a stray file, not a queue entry without its picture.
  await deletePictures(phone, [id])
}

/** undefined: another time it may be taken. */
function refusalIn(error: unknown): Refusal | undefined {
  // Anything but an `AppError` is thrown on and ends the run with a rejection.
  if (!(error instanceof AppError)) throw error
  // No answer from the server or a 503 gives undefined, while a 413 becomes a refusal.
  if (!(error instanceof ApiStatusError) || error.status >= 500) return undefined
  const { code, message, status } = error
  // Its token has to be renewed first, or the line was too slow.
  return status === 401 || status === 408 ? undefined : { code, message, status }
}

/** Who asks meanwhile waits for the running one, which takes along what was added. */
function oneAtATime(work: (store: OpenStore) => Promise<void>) {
  // Each wrapped function has its own map, so messages and pictures can run side by side, but
  // neither twice for one database.
  const running = new WeakMap<LocalDb, Promise<void>>()
  return (store: OpenStore): Promise<void> => {
    // `finally` calls back asynchronously, so the delete comes after the `set` below even when the
    // work ends at once.
    const run = running.get(store.db) ?? work(store).finally(() => running.delete(store.db))
    running.set(store.db, run)
    return run
  }
}
