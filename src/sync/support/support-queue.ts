import { nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import type { OpenStore } from '../../store/store-service'
import { isObject, isText, type JsonObject, readJsonList } from '../../values/json'

const QUEUE = 'support_queue'

/** Why the makers' cloud did not take something. */
export interface Refusal {
  code: string
  message: string
  status: number
}

/** A report or a reply that is not all there yet. */
export interface QueueItem {
  kind: 'ticket' | 'reply'
  clientId: string
  /** Of the report; a new one gets it when it has arrived. */
  number?: string
  at: string
  /** As it is sent. */
  body: JsonObject
  /** The pictures that are still to go. */
  files: string[]
  /** The text has arrived. */
  sent?: boolean
  /** It rests until somebody sends it again or removes it. */
  error?: Refusal
  /** The same for single pictures. */
  fileErrors?: Record<string, Refusal>
}

/** Oldest first. */
export const readQueue = (db: LocalDb): QueueItem[] =>
  readJsonList(db.readMeta(QUEUE), QUEUE).filter(isItem)

const isItem = (value: unknown): value is QueueItem =>
  isObject(value) && isText(value.clientId) && isObject(value.body) && Array.isArray(value.files)

const writeQueue = (db: LocalDb, items: QueueItem[]) => db.writeMeta(QUEUE, JSON.stringify(items))

export const addToQueue = (db: LocalDb, item: Omit<QueueItem, 'at'>) =>
  writeQueue(db, [...readQueue(db), { ...item, at: nowIso() }])

export const findQueued = (db: LocalDb, clientId: string) =>
  readQueue(db).find((item) => item.clientId === clientId)

/** Read anew each time: others are added while one is on its way. One that is all there goes. */
export function changeQueued(
  db: LocalDb,
  clientId: string,
  change: (item: QueueItem) => QueueItem,
) {
  const items = readQueue(db).map((item) => (item.clientId === clientId ? change(item) : item))
  writeQueue(
    db,
    items.filter(({ sent, files }) => !sent || files.length > 0),
  )
}

export async function removeQueued({ db, phone }: OpenStore, clientId: string) {
  const files = findQueued(db, clientId)?.files ?? []
  writeQueue(
    db,
    readQueue(db).filter((item) => item.clientId !== clientId),
  )
  await deletePictures(phone, files)
}

export const picturePath = (id: string) => `support/${id}.jpg`

/** One that stays behind disturbs nobody. */
export const deletePictures = ({ files }: OpenStore['phone'], ids: string[]) =>
  Promise.allSettled(ids.map((id) => files.remove(picturePath(id))))

export const withoutPictures = (item: QueueItem, ids: string[]): QueueItem => ({
  ...item,
  files: item.files.filter((id) => !ids.includes(id)),
})

export const refusedPictures = ({ files, fileErrors = {} }: QueueItem) =>
  files.filter((id) => fileErrors[id])
