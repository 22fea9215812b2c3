/*
 * Lets the user settle what the support service refused: queue it again or remove it. Both ways
 * first check that the item is in the queue and belongs to a report this user may see.
 */
import type { StoreService } from '../../store/store-service'
import { notFound } from '../../values/app-error'
import { sendQueued } from './send-queue'
import {
  changeQueued,
  deletePictures,
  findQueued,
  type QueueItem,
  refusedPictures,
  removeQueued,
  withoutPictures,
} from './support-queue'
import { findTicket } from './tickets'

export async function sendRefusedAgain(store: StoreService, clientId: string) {
  requireOwnItem(store, clientId)
  // Without its two error fields the item waits like a new one.
  changeQueued(store.db, clientId, ({ error, fileErrors, ...item }) => item)
  await sendQueued(store)
}

/** A refused report or reply goes whole; of one that has arrived, the refused pictures. */
export async function removeRefused(store: StoreService, clientId: string) {
  const item = requireOwnItem(store, clientId)
  if (item.error) return removeQueued(store, clientId)
  const pictures = refusedPictures(item)
  // The queue lets go of the pictures before they are deleted, so it doesn't point at missing
  // files.
  changeQueued(store.db, clientId, (queued) => withoutPictures(queued, pictures))
  await deletePictures(store.phone, pictures)
}

function requireOwnItem({ db, session }: StoreService, clientId: string): QueueItem {
  const item = findQueued(db, clientId)
  // A queued report without a number is found by its client id; somebody else's gives the same
  // error as a missing one.
  if (!item || !findTicket(db, session, item.number ?? clientId)) throw notFound('Laporan')
  return item
}
