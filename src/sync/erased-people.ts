/*
 * Finds which erased customers a batch of pulled changes touches. It reads the erasures from the
 * audit log, gathers the customer ids that the changes name, directly or through a lease or
 * occupant, and gives back the erased ids among them.
 */
import { allMergedCustomerIds } from '../backoffice/customers/merged-customers'
import type { LocalDb } from '../db/local-db'
import { isText } from '../values/json'
import type { PulledChange } from './pulled-change'

type Moved = Pick<PulledChange, 'table' | 'rowId' | 'data'>

/**
 * Customers whose data was erased, and of whom something came all the same: a phone that had not heard
 * of it may have changed them.
 */
export function erasedAmong(db: LocalDb, changes: readonly Moved[]): string[] {
  // Each record merged with an erased customer leads to the id in the log, so a change to a merged
  // record is found too.
  const erased = new Map(
    db
      .select<{ id: string }>(
        "SELECT DISTINCT entity_id AS id FROM audit_logs WHERE action = 'ERASE' AND entity_id IS NOT NULL",
      )
      .flatMap(({ id }) => allMergedCustomerIds(db, id).map((record) => [record, id] as const)),
  )
  if (erased.size === 0) return []
  const named = (column: string) => changes.flatMap(({ data }) => textIn(data?.[column]))
  const people = db.select<{ id: string }>(
    `SELECT customer_id AS id FROM kos_leases WHERE id IN (SELECT value FROM json_each(?1))
     UNION SELECT customer_id FROM kos_lease_occupants
     WHERE lease_id IN (SELECT value FROM json_each(?1)) OR id IN (SELECT value FROM json_each(?2))`,
    [JSON.stringify(named('lease_id')), JSON.stringify(named('occupant_id'))],
  )
  const own = changes.flatMap(({ table, rowId, data }) =>
    table.name === 'customers' ? rowId : data?.action === 'ERASE' ? textIn(data.entity_id) : [],
  )
  // The same id may come out several times, once for each mention.
  return [...own, ...named('customer_id'), ...people.map(({ id }) => id)].flatMap(
    (id) => erased.get(id) ?? [],
  )
}

const textIn = (value: unknown) => (isText(value) ? [value] : [])
