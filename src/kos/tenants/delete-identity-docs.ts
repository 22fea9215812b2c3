import type { LocalDb } from '../../db/local-db'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'

/** In a transaction. Gives the files of the encrypted pictures, which go after the commit. */
export function deleteIdentityDocs(db: LocalDb, customerId: string): string[] {
  const docs = db.select<{ photo_file_enc: string | null }>(
    'SELECT photo_file_enc FROM kos_identity_docs WHERE customer_id = ?',
    [customerId],
  )
  db.execute('DELETE FROM kos_identity_docs WHERE customer_id = ?', [customerId])
  return docs.flatMap(({ photo_file_enc }) => photo_file_enc ?? [])
}

/** The same on somebody's wish; what comes after the commit is up to the caller as well. */
export function deleteIdentityDocsByHand(store: StoreService, customerId: string): string[] {
  store.requirePermission('customers.sensitive')
  return store.db.transaction(() => {
    writeAudit(store, 'KTP_DELETE', 'kos_identity_docs', customerId)
    return deleteIdentityDocs(store.db, customerId)
  })
}

export async function deleteTenantIdentityDoc(store: StoreService, customerId: string) {
  await removeFiles(store, deleteIdentityDocsByHand(store, customerId))
}

/** Each is tried, also when another can't be removed. */
export const removeFiles = ({ phone }: StoreService, paths: readonly string[]) =>
  Promise.all(paths.map((path) => phone.files.remove(path)))
