/*
 * Looks up and records a tenant's agreement to the keeping of their data. Recording first asks
 * whether there is one already, so a repeated save adds no second row.
 */
import { mergedCustomerIds } from '../../backoffice/customers/merged-customers'
import { moduleCatalog } from '../../catalog/module-catalog'
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow } from '../../db/rows'
import type { StoreService } from '../../store/store-service'
import { sha256Hex } from '../../values/hash'

const KIND = 'KOS_DATA'

/** What tenants agree to. Another text needs another version. */
export const dataConsentText = moduleCatalog.kos.dataConsent
const TEXT_VERSION = 'k1'

/**
 * Searches under all ids that `mergedCustomerIds` gives, so a consent recorded under another of
 * them counts too. Withdrawn or deleted rows do not.
 */
export const hasDataConsent = (db: LocalDb, customerId: string) =>
  db.selectOne(
    `SELECT 1 FROM customer_consents WHERE customer_id IN (SELECT value FROM json_each(?))
       AND kind = ? AND granted = 1 AND deleted_at IS NULL`,
    [JSON.stringify(mergedCustomerIds(db, customerId)), KIND],
  ) !== undefined

/** Once for each tenant, in the transaction of the save at which they gave it. */
export function recordDataConsent(store: StoreService, customerId: string, signerName: string) {
  const { db, session } = store
  if (hasDataConsent(db, customerId)) return
  // Made beforehand because its `created_at` also serves as the time of consent.
  const row = newRow()
  insertRow(db, 'customer_consents', {
    ...row,
    customer_id: customerId,
    witness_user_id: session.userId,
    kind: KIND,
    granted: 1,
    text_version: TEXT_VERSION,
    text_hash: sha256Hex(dataConsentText),
    signer_name: signerName,
    channel: 'IN_STORE',
    at: row.created_at,
  })
}
