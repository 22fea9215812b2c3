import { allMergedCustomerIds } from '../../backoffice/customers/merged-customers'
import type { LocalDb } from '../../db/local-db'
import type { Phone } from '../../platform/phone'
import { deleteIdentityCards } from '../identity/delete-identity-docs'
import { OPEN } from '../tenancies/lease-statuses'
import { tenantRecords } from './erase-rows'
import { eraseTenantRecords } from './erase-tenant'

/**
 * What another phone wrote of somebody before it heard that they were erased goes as well, and what
 * only this phone had of them. Whoever lives here again stays known.
 */
export async function eraseAgain(
  { db, phone }: { db: LocalDb; phone: Phone },
  customerIds: readonly string[],
) {
  const files = db.transaction(() =>
    customerIds
      .filter((id) => !hasSignedSince(db, id))
      .flatMap((id) => [
        ...deleteIdentityCards(db, id),
        ...eraseTenantRecords(db, tenantRecords(db, id)),
      ]),
  )
  await Promise.all(files.map((path) => phone.files.remove(path)))
}

const hasSignedSince = (db: LocalDb, customerId: string) =>
  db.selectOne(
    `SELECT 1 FROM kos_leases
     WHERE deleted_at IS NULL AND (status IN ${OPEN} OR created_at > (
         SELECT max(at) FROM audit_logs
         WHERE entity = 'customers' AND entity_id = ?1 AND action = 'ERASE'))
       AND (customer_id IN (SELECT value FROM json_each(?2)) OR id IN (
         SELECT lease_id FROM kos_lease_occupants
         WHERE customer_id IN (SELECT value FROM json_each(?2)) AND deleted_at IS NULL))`,
    [customerId, JSON.stringify(allMergedCustomerIds(db, customerId))],
  ) !== undefined
