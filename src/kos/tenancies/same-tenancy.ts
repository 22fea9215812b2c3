import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import type { Day } from '../../values/days'

/**
 * All leases that renew one another, by any of them: `asked` goes along with what was asked for.
 * Begins a query, before its SELECT.
 */
export const tenancies = (first: string, earlier = '') => `WITH RECURSIVE tenancy(asked, id) AS (
  ${first}
  UNION SELECT asked, before.id FROM tenancy JOIN kos_leases l ON l.id = tenancy.id
    JOIN kos_leases before ON before.id = l.prev_lease_id
    WHERE before.deleted_at IS NULL AND before.status <> 'BATAL' ${earlier}
  UNION SELECT asked, next.id FROM tenancy JOIN kos_leases next ON next.prev_lease_id = tenancy.id
    WHERE next.deleted_at IS NULL AND next.status <> 'BATAL')`

type Lease = Row<'kos_leases'>

/** From the first one on; a renewal changes nothing but the term. */
export const leasesOfTenancy = (db: LocalDb, leaseId: string | null): Lease[] =>
  db.select<Lease>(
    `${tenancies('VALUES (?1, ?1)')}
     SELECT l.* FROM tenancy JOIN kos_leases l ON l.id = tenancy.id ORDER BY l.start_on, l.id`,
    [leaseId],
  )

/** The lease itself and those that came after it, such as the deposit goes along with them. */
export function leaseWithRenewals(db: LocalDb, leaseId: string): string[] {
  const ids = leasesOfTenancy(db, leaseId).map(({ id }) => id)
  // Whoever asks may know of it before it has arrived itself.
  return [leaseId, ...ids.slice(ids.indexOf(leaseId) + 1)]
}

/** Each lease renews with rows of its own: by what they are known to be of one person or vehicle. */
const sameness = {
  kos_lease_occupants: 'same.customer_id = own.customer_id',
  kos_lease_vehicles: 'same.plate = own.plate AND same.kind IS own.kind',
}

/**
 * The rows of the same person or vehicle in all leases of the tenancy, by each row that is asked for,
 * the newest first. Only those that were still there on a day, or came later: somebody may have
 * renewed every month for years. What was found holds until one of these tables is written.
 */
export function sameInTenancy(
  db: LocalDb,
  table: keyof typeof sameness,
  ids: readonly string[],
  since: Day,
): ReadonlyMap<string, readonly string[]> {
  const known = db.remember(`same ${table} ${since}`, () => new Map<string, string[]>(), [
    'kos_leases',
    table,
  ])
  const unknown = ids.filter((id) => !known.has(id))
  if (unknown.length === 0) return known
  const rows = db.select<{ asked: string; id: string }>(
    `${tenancies(
      `SELECT own.id, own.lease_id FROM json_each(?1) JOIN ${table} own ON own.id = value`,
      'AND coalesce(before.move_out_on, before.end_on, ?2) >= ?2',
    )}
     SELECT asked, same.id FROM tenancy
       JOIN ${table} own ON own.id = asked
       JOIN ${table} same ON same.lease_id = tenancy.id AND ${sameness[table]}
       JOIN kos_leases l ON l.id = tenancy.id
     WHERE same.deleted_at IS NULL AND coalesce(same.to_on, ?2) >= ?2
     ORDER BY l.start_on DESC, l.id`,
    [JSON.stringify(unknown), since],
  )
  for (const id of unknown) known.set(id, [])
  for (const { asked, id } of rows) known.get(asked)!.push(id)
  return known
}

/** As which row somebody or something goes on, that day or later; undefined: they have left. */
export const sameRowOn = (db: LocalDb, table: keyof typeof sameness, id: string, day: Day) =>
  sameInTenancy(db, table, [id], day).get(id)!.at(-1)
