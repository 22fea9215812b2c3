/*
 * Reads the occupants of the given leases with one query and groups them into spans by lease, so
 * that callers look a lease up instead of asking the database for each.
 */
import type { OccupantSpan } from '../../billing/plan/rent-plan-types'
import type { LocalDb } from '../../db/local-db'
import type { Day } from '../../values/days'
import { groupBy } from '../../values/group-by'
import type { Stay } from './lease-stays'

/** Who lives there and when, by lease; none for a lease that names nobody. */
export function loadOccupants(
  db: LocalDb,
  stays: readonly Stay[],
): ReadonlyMap<string, OccupantSpan[]> {
  const starts = new Map(stays.map(({ leaseId, startOn }) => [leaseId, startOn]))
  const rows = db.select<{ leaseId: string; from_on: Day | null; toOn: Day | null }>(
    `SELECT lease_id AS leaseId, from_on, to_on AS toOn FROM kos_lease_occupants
     WHERE lease_id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL`,
    [JSON.stringify([...starts.keys()])],
  )
  // A row without a first day counts from the start of its own lease, which the query guarantees
  // to be in the map; a missing last day stays null.
  const spans = rows.map(({ leaseId, from_on, toOn }) => ({
    leaseId,
    fromOn: from_on ?? starts.get(leaseId)!,
    toOn,
  }))
  return groupBy(spans, ({ leaseId }) => leaseId)
}
