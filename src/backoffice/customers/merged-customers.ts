import type { LocalDb } from '../../db/local-db'

const LONGEST_CHAIN = 5

/**
 * Who a customer is now: merged records point to the one that took them over. A chain that is too
 * long or runs in a circle leads nowhere, and the customer stands for themselves.
 */
export function resolveMergedCustomerId(db: LocalDb, customerId: string): string {
  const seen = new Set([customerId])
  let current = customerId
  for (let step = 0; step < LONGEST_CHAIN; step++) {
    const next = db.selectOne<{ merged_into: string | null }>(
      'SELECT merged_into FROM customers WHERE id = ?',
      [current],
    )?.merged_into
    if (!next) return current
    if (seen.has(next)) return customerId
    seen.add(next)
    current = next
  }
  return customerId
}

/** The same for many at once. Hardly any of them was ever merged: the others are left out. */
export function resolveMergedCustomerIds(db: LocalDb, customerIds: readonly string[]) {
  const merged = db.select<{ id: string }>(
    `SELECT id FROM customers
     WHERE merged_into IS NOT NULL AND id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(customerIds)],
  )
  return new Map(merged.map(({ id }) => [id, resolveMergedCustomerId(db, id)]))
}

/** The same as a function that knows all of them. */
export function headsOf(db: LocalDb, customerIds: readonly string[]) {
  const merged = resolveMergedCustomerIds(db, customerIds)
  return (id: string) => merged.get(id) ?? id
}

/** The customer as they are now, followed by the records merged into them. */
export function mergedCustomerIds(db: LocalDb, customerId: string): string[] {
  const head = resolveMergedCustomerId(db, customerId)
  const merged = db.select<{ id: string }>(
    'SELECT id FROM customers WHERE merged_into = ? ORDER BY created_at, id',
    [head],
  )
  return [head, ...merged.map(({ id }) => id)]
}

/** The same with all that was ever merged, however long the chain: nothing may be left out. */
export const allMergedCustomerIds = (db: LocalDb, customerId: string): string[] =>
  db
    .select<{ id: string }>(
      `WITH RECURSIVE record(id) AS (
         VALUES (?) UNION SELECT c.id FROM record JOIN customers c ON c.merged_into = record.id)
       SELECT id FROM record`,
      [resolveMergedCustomerId(db, customerId)],
    )
    .map(({ id }) => id)
