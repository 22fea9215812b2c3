/*
 * Deletes the identity documents of a customer and of all merged into them, and returns the file
 * paths so the caller can remove the pictures.
 */
import { allMergedCustomerIds } from '../../backoffice/customers/merged-customers'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'

/** A part of a larger transaction; the files of the pictures are still there afterwards. */
export function deleteIdentityRows(store: StoreService, customerId: string) {
  store.requirePermission('customers.sensitive')
  const { db } = store
  return db.transaction(() => {
    const docs = db.select<{ photo_file_enc: string | null }>(
      `DELETE FROM kos_identity_docs WHERE customer_id IN (SELECT value FROM json_each(?))
       RETURNING photo_file_enc`,
      [JSON.stringify(allMergedCustomerIds(db, customerId))],
    )
    // Somebody without documents leaves no audit entry, so a repeated call logs nothing.
    if (docs.length > 0) writeAudit(store, 'KTP_DELETE', 'kos_identity_docs', customerId)
    return docs
  })
}
