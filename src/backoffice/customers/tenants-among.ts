import type { LocalDb } from '../../db/local-db'

/** As SQL, for a column or value that names a customer: they have a profile or a place in a lease. */
export const isTenant = (id: string) => `(
  EXISTS (SELECT 1 FROM kos_tenant_profiles WHERE customer_id = ${id} AND deleted_at IS NULL)
  OR EXISTS (SELECT 1 FROM kos_lease_occupants WHERE customer_id = ${id} AND deleted_at IS NULL))`

/** Whether any of these records is a tenant's, each by itself. */
export const isAnyTenant = (db: LocalDb, customerIds: readonly string[]) =>
  db.selectOne(`SELECT 1 FROM json_each(?) WHERE ${isTenant('value')} LIMIT 1`, [
    JSON.stringify(customerIds),
  ]) !== undefined

/** Also by a record that was merged into theirs. */
export const tenantsAmong = (db: LocalDb, customerIds: readonly string[]) =>
  new Set(
    db
      .select<{ id: string }>(
        `SELECT value AS id FROM json_each(?) WHERE ${isTenant('value')} OR EXISTS (
           SELECT 1 FROM customers part WHERE part.merged_into = value AND ${isTenant('part.id')})`,
        [JSON.stringify(customerIds)],
      )
      .map(({ id }) => id),
  )
