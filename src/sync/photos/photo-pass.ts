import { nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow } from '../../db/rows'
import type { PhoneNote } from '../../db/schema/phone-notes'
import type { Row } from '../../db/schema/tables'
import { ApiStatusError } from '../../platform/http-transport'
import type { AppContext } from '../../store/app-context'
import { HOUR, MINUTE } from '../../store/periodic-work'
import { loadSyncSettings } from '../../store/sync-settings'
import { AppError } from '../../values/app-error'
import { isText } from '../../values/json'
import { addId, dropId, storedIds } from './stored-ids'

export type PhotoTable = 'payment_proofs' | 'kos_photos'

/** Pictures with a row each, of which the cloud keeps a copy. */
export interface CloudPhotos<T extends PhotoTable> {
  table: T
  /** Under this key the phone lists those that the cloud will never take. */
  refusedKey: PhoneNote
  isWanted: (photo: Row<T>) => boolean
  filePath: (id: string) => string
  uploadPath: (photo: Row<T>) => string
  deletePath: (id: string) => string
}

type PhotoStore = Pick<AppContext, 'db' | 'phone' | 'cloud'>

const PHOTOS_IN_A_PASS = 10
const FAILED_REST = 10 * MINUTE

/**
 * Takes out of the cloud what was deleted, then sends what waits. The caller sees to it that no
 * other pass is on its way.
 */
export async function exchangePhotos<T extends PhotoTable>(
  store: PhotoStore,
  photos: CloudPhotos<T>,
) {
  const { db, cloud } = store
  const result = { failed: 0, isFull: false, deleted: 0, uploaded: 0 }
  if (!loadSyncSettings(db).enabled) return result
  noteUnansweredCopies(db, photos.table)
  if (!isAnyOpen(db, photos.table) || !(await cloud.apiToken())) return result
  const removal = await deletePhotos(store, photos)
  const upload = await uploadPhotos(store, photos)
  return { ...result, ...removal, ...upload, failed: removal.failed + upload.failed }
}

/** By these phrases indexes find the few rows among all others. */
const isLeaving = 'deleted_at IS NOT NULL AND uploaded_at IS NOT NULL'
const isWaiting = 'cloud = 1 AND uploaded_at IS NULL AND deleted_at IS NULL'

const isAnyOpen = (db: LocalDb, table: PhotoTable) =>
  [isLeaving, isWaiting].some((which) =>
    db.selectOne(`SELECT 1 FROM ${table} WHERE ${which} LIMIT 1`),
  )

async function deletePhotos<T extends PhotoTable>(
  { db, cloud }: PhotoStore,
  { table, deletePath }: CloudPhotos<T>,
) {
  const rests = restsOf(db)
  const result = { failed: 0, deleted: 0 }
  const ids = idsOf(db, `SELECT id FROM ${table} WHERE ${isLeaving} ORDER BY updated_at, id`)
  for (const id of ids.filter(rests.areOver).slice(0, PHOTOS_IN_A_PASS)) {
    const problem = await cloud.sendBytes('DELETE', deletePath(id)).then(() => undefined, appError)
    if (!problem || problem.code === 'PHOTO_NOT_FOUND') {
      noteCopy(db, table, id, null)
      result.deleted += 1
      continue
    }
    result.failed += 1
    if (concernsAll(problem)) break
    rests.begin(id, FAILED_REST)
  }
  return result
}

async function uploadPhotos<T extends PhotoTable>(store: PhotoStore, photos: CloudPhotos<T>) {
  const { db } = store
  const { table, refusedKey } = photos
  const rests = restsOf(db)
  const result = { failed: 0, uploaded: 0, isFull: false }
  if (!rests.areOver(table)) return result
  const refused = storedIds(db, refusedKey)
  for (const id of pendingIds(db, table)) {
    if (result.failed + result.uploaded === PHOTOS_IN_A_PASS) break
    if (refused.has(id) || !rests.areOver(id)) continue
    const bytes = await store.phone.files.read(photos.filePath(id)).catch(() => undefined)
    // Taken on another phone, which sends it.
    if (!bytes) rests.begin(id, Number.POSITIVE_INFINITY)
    const photo = findRow(db, table, id)
    if (!bytes || !photo || photo.deleted_at || photo.uploaded_at) continue
    if (!photos.isWanted(photo)) continue
    const problem = await upload(store, table, { id, path: photos.uploadPath(photo), bytes })
    if (!problem) {
      result.uploaded += 1
      continue
    }
    result.failed += 1
    if (concernsAll(problem)) {
      result.isFull = problem.code === 'PHOTO_QUOTA_FULL'
      // Each try costs a picture's worth of somebody's data plan.
      rests.begin(table, result.isFull ? HOUR : MINUTE)
      break
    }
    if (refusedForGood.includes(problem.code)) addId(db, refusedKey, id)
    else rests.begin(id, FAILED_REST)
  }
  return result
}

/** Gives what went wrong. */
async function upload(
  { db, cloud }: PhotoStore,
  table: PhotoTable,
  { id, path, bytes }: { id: string; path: string; bytes: Uint8Array },
): Promise<AppError | undefined> {
  addId(db, unanswered(table), id)
  const contentType = isPng(bytes) ? 'image/png' : 'image/jpeg'
  const answer = await cloud
    .sendBytes('PUT', path, { bytes, contentType, timeoutMs: MINUTE })
    .catch(appError)
  const isTaken = !(answer instanceof AppError)
  db.transaction(() => {
    // Also when it was deleted meanwhile: so the next pass finds what has to leave the cloud.
    if (isTaken) noteCopy(db, table, id, isText(answer.uploadedAt) ? answer.uploadedAt : nowIso())
    if (isTaken || answer instanceof ApiStatusError) dropId(db, unanswered(table), id)
  })
  return isTaken ? undefined : answer
}

const unanswered = (table: PhotoTable) => `unanswered_uploads.${table}` as const

/**
 * A picture may have arrived although no answer came, or the app was closed before it did. It is sent
 * again; when it was deleted first, its copy has to leave the cloud.
 */
function noteUnansweredCopies(db: LocalDb, table: PhotoTable) {
  for (const id of storedIds(db, unanswered(table))) {
    if (!findRow(db, table, id)?.deleted_at) continue
    noteCopy(db, table, id, nowIso())
    dropId(db, unanswered(table), id)
  }
}

const refusedForGood = ['PHOTO_EXPIRED', 'PHOTO_NOT_CLOUD', 'FILE_TOO_LARGE', 'FILE_TYPE_INVALID']

/** The cloud takes a picture only when it has its row. */
const pendingIds = (db: LocalDb, table: PhotoTable) =>
  idsOf(
    db,
    `SELECT id FROM ${table} p WHERE ${isWaiting}
       AND NOT EXISTS (SELECT 1 FROM sync_outbox WHERE table_name = '${table}' AND row_id = p.id)
       AND NOT EXISTS (
         SELECT 1 FROM sync_refused_rows WHERE table_name = '${table}' AND row_id = p.id)
     ORDER BY created_at, id`,
  )

const idsOf = (db: LocalDb, sql: string) => db.select<{ id: string }>(sql).map(({ id }) => id)

/** The row is read anew: it may have changed while the picture travelled. */
function noteCopy<T extends PhotoTable>(
  db: LocalDb,
  table: T,
  id: string,
  uploaded_at: string | null,
) {
  const photo = findRow(db, table, id)
  if (photo) changeRow(db, table, photo, { uploaded_at } as never)
}

const isPng = ([first, second]: Uint8Array) => first === 0x89 && second === 0x50

function appError(error: unknown): AppError {
  if (error instanceof AppError) return error
  throw error
}

/** The next photo would meet the same. */
const concernsAll = (error: AppError) =>
  ['SERVER_UNREACHABLE', 'ANSWER_UNREADABLE', 'PHOTO_QUOTA_FULL'].includes(error.code) ||
  (error instanceof ApiStatusError && [401, 403, 429, 503].includes(error.status))

const restsByStore = new WeakMap<LocalDb, Map<string, number>>()

/** What failed lets all others go first. The next start of the app forgets it. */
function restsOf(db: LocalDb) {
  const ends = restsByStore.get(db) ?? new Map<string, number>()
  restsByStore.set(db, ends)
  return {
    begin: (name: string, ms: number) => void ends.set(name, performance.now() + ms),
    areOver: (name: string) => performance.now() >= (ends.get(name) ?? 0),
  }
}
