import { allMergedCustomerIds } from '../../backoffice/customers/merged-customers'
import { appClock } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import type { Files } from '../../platform/files'
import { type Actor, writeAudit } from '../../store/audit'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { PHOTO_FOLDER } from './identity-docs'

/** What was deleted; `removeIdentityPhotos` takes it after the commit. */
type DeletedDocs = { photo_file_enc: string | null }[]

const deleteDocs = (db: LocalDb, condition: string, value: string): DeletedDocs =>
  db.select(`DELETE FROM kos_identity_docs WHERE ${condition} RETURNING photo_file_enc`, [value])

/** A part of a larger transaction; the photo's file is still there afterwards. */
export function deleteIdentityRows(store: StoreService, customerId: string): DeletedDocs {
  store.requirePermission('customers.sensitive')
  return store.db.transaction(() => deleteCards(store, customerId))
}

function deleteCards(actor: Actor, customerId: string) {
  const { db } = actor
  const people = JSON.stringify(allMergedCustomerIds(db, customerId))
  const docs = deleteDocs(db, 'customer_id IN (SELECT value FROM json_each(?))', people)
  if (docs.length > 0) writeAudit(actor, 'KTP_DELETE', 'kos_identity_docs', customerId)
  return docs
}

/** Of somebody who was erased on another phone; gives the files that have to go after the commit. */
export const deleteIdentityCards = (db: LocalDb, customerId: string) =>
  deleteCards({ db }, customerId).flatMap(({ photo_file_enc }) => photo_file_enc ?? [])

export async function removeIdentityPhotos(files: Files, docs: DeletedDocs) {
  for (const { photo_file_enc: path } of docs) if (path) await files.remove(path)
}

export const deleteTenantIdentityDoc = (store: StoreService, customerId: string) =>
  removeIdentityPhotos(store.phone.files, deleteIdentityRows(store, customerId))

/** Deletes the cards of those who left long enough ago; gives their number. */
export async function purgeExpiredIdentityDocs({
  db,
  phone: { files },
}: Pick<StoreService, 'db' | 'phone'>) {
  const docs = db.transaction(() => {
    const due = deleteDocs(db, 'purge_at <= ?', businessToday(db))
    if (due.length > 0) {
      writeAudit({ db }, 'KTP_PURGE', 'kos_identity_docs', null, { count: due.length })
    }
    return due
  })
  await removeIdentityPhotos(files, docs)
  await removeLeftPhotos(db, files)
  return docs.length
}

const SAVING_MS = 60 * 60 * 1000

/** The app may end between a deletion and the removal of its file. */
async function removeLeftPhotos(db: LocalDb, files: Files) {
  const savedBefore = appClock().getTime() - SAVING_MS // a photo is written before its row
  for (const { name, modifiedAt } of await files.list(PHOTO_FOLDER)) {
    const path = `${PHOTO_FOLDER}/${name}`
    const isKept = db.selectOne('SELECT 1 FROM kos_identity_docs WHERE photo_file_enc = ?', [path])
    if (!isKept && modifiedAt.getTime() < savedBefore) await files.remove(path)
  }
}
