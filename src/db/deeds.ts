import { deedOfRow, doneElsewhere, stableIdFromText, withIdsFrom } from './ids'
import type { LocalDb } from './local-db'
import type { ContractTableName } from './schema/tables'

/** Where the money of one deed stands. All rows of it begin alike, as `withIdsFrom` has it. */
// biome-ignore format: a list to read along
export const deedTables: readonly ContractTableName[] = [
  'sales', 'sale_items', 'payments', 'receivables', 'refunds', 'refund_items',
  'account_transactions', 'customer_credits', 'cash_movements', 'bill_payments',
]

export const placeOfDeeds = (table: ContractTableName) =>
  `json_each(?) deed CROSS JOIN ${table} t ON t.id >= deed.value AND t.id < deed.value || 'g'
   WHERE substr(t.id, 15, 1) = '8'`

/** Whether any row of it is here, whoever wrote it. */
export function isBegun(db: LocalDb, key: string) {
  const deed = deedOfRow(stableIdFromText(key))
  return (
    deedTables.some((table) =>
      db.selectOne(`SELECT 1 FROM ${placeOfDeeds(table)} LIMIT 1`, [JSON.stringify([deed])]),
    ) ||
    db.selectOne('SELECT 1 FROM sync_other_versions WHERE deed = ? LIMIT 1', [deed]) !== undefined
  )
}

/**
 * For money that moves only once. Parts of it may have come from another phone before what tells that
 * it was done there: who did it again would count with half of it.
 */
export function withIdsOnce<T>(db: LocalDb, key: string, work: () => T): T {
  if (isBegun(db, key)) throw doneElsewhere()
  return withIdsFrom(key, work)
}
