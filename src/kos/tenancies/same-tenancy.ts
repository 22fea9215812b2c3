import type { LocalDb } from '../../db/local-db'

/**
 * All leases that renew one another, by any of them: `asked` goes along with what was asked for.
 * Begins a query, before its SELECT.
 */
const tenancies = (first: string) => `WITH RECURSIVE tenancy(asked, id) AS (
  ${first}
  UNION SELECT asked, before.id FROM tenancy JOIN kos_leases l ON l.id = tenancy.id
    JOIN kos_leases before ON before.id = l.prev_lease_id
    WHERE before.deleted_at IS NULL AND before.status <> 'BATAL'
  UNION SELECT asked, next.id FROM tenancy JOIN kos_leases next ON next.prev_lease_id = tenancy.id
    WHERE next.deleted_at IS NULL AND next.status <> 'BATAL')`

/** From the first one on; a renewal changes nothing but the term. */
export const leasesOfTenancy = (db: LocalDb, leaseId: string): string[] =>
  db
    .select<{ id: string }>(
      `${tenancies('VALUES (?1, ?1)')}
       SELECT l.id FROM tenancy JOIN kos_leases l ON l.id = tenancy.id ORDER BY l.start_on, l.id`,
      [leaseId],
    )
    .map(({ id }) => id)

/** Each lease renews with rows of its own: by what they are known to be of one person or vehicle. */
const sameness = {
  kos_lease_occupants: 'same.customer_id = own.customer_id',
  kos_lease_vehicles: 'same.plate = own.plate AND same.kind IS own.kind',
}

export interface SameRow {
  /** The row that was asked for. */
  asked: string
  id: string
  leaseId: string
}

/** The rows of the same people or vehicles in all leases of their tenancies, the newest first. */
export const sameInTenancy = (
  db: LocalDb,
  table: keyof typeof sameness,
  ids: readonly string[],
): SameRow[] =>
  db.select<SameRow>(
    `${tenancies(`SELECT own.id, own.lease_id FROM json_each(?) JOIN ${table} own ON own.id = value`)}
     SELECT asked, same.id, same.lease_id AS leaseId FROM tenancy
       JOIN ${table} own ON own.id = asked
       JOIN ${table} same ON same.lease_id = tenancy.id AND ${sameness[table]}
       JOIN kos_leases l ON l.id = tenancy.id
     WHERE same.deleted_at IS NULL ORDER BY l.start_on DESC, l.id`,
    [JSON.stringify(ids)],
  )
