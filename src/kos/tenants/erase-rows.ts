import { allMergedCustomerIds } from '../../backoffice/customers/merged-customers'
import type { LocalDb } from '../../db/local-db'
import { changeRow, type StampedTable } from '../../db/rows'
import type { Row, RowChanges } from '../../db/schema/tables'

export const erasedTenant = 'Penghuni dihapus'

/** Ids of what belongs to a tenant. */
export interface TenantRecords {
  /** The customer, and whoever was merged into them. */
  people: string[]
  occupants: string[]
  /** The leases that they signed. */
  heldLeases: string[]
  /** Those in which they lived. */
  leases: string[]
}

export function tenantRecords(db: LocalDb, customerId: string): TenantRecords {
  const people = allMergedCustomerIds(db, customerId)
  const own = 'customer_id IN (SELECT value FROM json_each(?))'
  const occupants = db.select<{ id: string; lease_id: string; is_running: 0 | 1 }>(
    `SELECT id, lease_id, lease_id IN (SELECT id FROM kos_leases
       WHERE deleted_at IS NULL AND status IN ('DIPESAN', 'AKTIF', 'AKAN_KELUAR')) AS is_running
     FROM kos_lease_occupants WHERE ${own}`,
    [JSON.stringify(people)],
  )
  // Taken off the lease of others, who still need its room check.
  const lived = occupants.filter(({ is_running }) => !is_running)
  const held = db.select<{ id: string }>(`SELECT id FROM kos_leases WHERE ${own}`, [
    JSON.stringify(people),
  ])
  return {
    people,
    occupants: occupants.map(({ id }) => id),
    heldLeases: held.map(({ id }) => id),
    leases: [...new Set(lived.map(({ lease_id }) => lease_id))],
  }
}

/**
 * Puts something else in the place of what is personal. Deleted rows as well: they keep what was
 * written in them.
 */
export function eraseIn<T extends StampedTable>(
  db: LocalDb,
  table: T,
  column: keyof Row<T> & string,
  ids: readonly string[],
  changes: RowChanges<T> | ((row: Row<T>) => RowChanges<T>),
) {
  const rows = db.select<Row<T>>(
    `SELECT * FROM "${table}" WHERE "${column}" IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(ids)],
  )
  for (const row of rows) {
    changeRow(db, table, row, typeof changes === 'function' ? changes(row) : changes)
  }
}
