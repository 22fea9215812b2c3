import { rowIdSql } from './contract'
import type { LocalDb } from './local-db'
import { type ContractTableName, contractTables } from './schema/tables'
import type { Table } from './table'

/**
 * Rows that people fill in bit by bit, several of them at once: what two phones changed in one is merged
 * column by column. Bills, sales and stock are not among them, as their sums belong together.
 */
// biome-ignore format: a list to read along
export const mergedTables: readonly ContractTableName[] = [
  'business_profile', 'locations', 'roles', 'users', 'settings', 'customers', 'payment_proofs',
  'kos_photos', 'kos_unit_types', 'kos_units', 'kos_tenant_profiles', 'kos_prospects', 'kos_leases',
  'kos_lease_occupants', 'kos_lease_vehicles', 'kos_fee_catalog', 'kos_inspections',
  'kos_inspection_items', 'kos_vendors', 'kos_tickets', 'kos_packages', 'kos_facilities',
  'kos_facility_tasks', 'kos_announcements', 'kos_guest_stays', 'kos_gate_cards', 'kos_guardians',
  'kos_guard_tasks',
]

/** Two phones may make the same one, each with what is known there. */
const madeTwice: readonly ContractTableName[] = ['settings', 'kos_tenant_profiles']

/** Older versions of SQLite can't open a file in which a function has more than 127 arguments. */
const MOST_COLUMNS = 60

const PREFIX = 'before_'

/**
 * Each change notes how the row was, unless that is noted already; also while sync is switched off for
 * a time, but not on a phone that never shared anything.
 */
export const beforeTriggers = () =>
  mergedTables.flatMap((name) => [
    beforeTrigger(name, 'BEFORE UPDATE', 'OLD', `OLD.updated_at, '', '', ${oldRowJson(name)}`),
    ...(madeTwice.includes(name)
      ? [beforeTrigger(name, 'AFTER INSERT', 'NEW', "'', '', '', '{}'")]
      : []),
  ])

function beforeTrigger(name: ContractTableName, event: string, row: 'OLD' | 'NEW', noted: string) {
  const { syncKey = ['id'], syncFilter }: Table = contractTables[name]
  const id = rowIdSql(syncKey, row)
  const shared = syncFilter?.values.map((value) => `'${value}'`).join(', ')
  return `CREATE TRIGGER ${PREFIX}${row.toLowerCase()}_${name} ${event} ON "${name}"
    WHEN (SELECT value FROM sync_flags WHERE key = 'applying') IS NOT '1'
      AND EXISTS (SELECT 1 FROM sync_flags WHERE key = 'enabled')
      ${syncFilter ? `AND ${row}."${syncFilter.column}" IN (${shared})` : ''}
      AND NOT EXISTS (SELECT 1 FROM sync_before WHERE table_name = '${name}' AND row_id = ${id})
    BEGIN
      INSERT INTO sync_before (table_name, row_id, updated_at, known_since, noted_at, row_json)
      VALUES ('${name}', ${id}, ${noted});
    END`
}

function oldRowJson(name: ContractTableName) {
  const pairs = Object.keys(contractTables[name].columns).map(
    (column) => `'${column}', OLD."${column}"`,
  )
  const parts: string[] = []
  for (let at = 0; at < pairs.length; at += MOST_COLUMNS) {
    parts.push(`json_object(${pairs.slice(at, at + MOST_COLUMNS).join(', ')})`)
  }
  return parts.reduce((row, part) => `json_patch(${row}, ${part})`)
}

/** Made anew for each version of the tables. */
export function installBeforeTriggers(db: LocalDb) {
  for (const trigger of beforeTriggers()) db.execute(trigger)
}

export function dropBeforeTriggers(db: LocalDb) {
  const triggers = db.select<{ name: string }>(
    "SELECT name FROM sqlite_master WHERE type = 'trigger' AND substr(name, 1, ?) = ?",
    [PREFIX.length, PREFIX],
  )
  for (const { name } of triggers) db.execute(`DROP TRIGGER "${name}"`)
}
