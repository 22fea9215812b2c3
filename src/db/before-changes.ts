import { rowIdSql } from './contract'
import type { LocalDb } from './local-db'
import { type ContractTableName, contractTables } from './schema/tables'
import type { Table } from './table'

/**
 * Rows that people fill in bit by bit, several of them at once: what two phones changed in one is merged
 * column by column. Bills, sales and stock are not among them, as their sums belong together.
 */
export const mergedTables: readonly ContractTableName[] = [
  ...(['business_profile', 'locations', 'roles', 'users', 'settings', 'customers'] as const),
  ...(['payment_proofs', 'kos_photos', 'kos_unit_types', 'kos_units'] as const),
  ...(['kos_tenant_profiles', 'kos_prospects', 'kos_leases', 'kos_lease_occupants'] as const),
  ...([
    'kos_lease_vehicles',
    'kos_fee_catalog',
    'kos_inspections',
    'kos_inspection_items',
  ] as const),
  ...(['kos_vendors', 'kos_tickets', 'kos_packages', 'kos_facilities'] as const),
  ...(['kos_facility_tasks', 'kos_announcements', 'kos_guest_stays', 'kos_gate_cards'] as const),
  ...(['kos_guardians', 'kos_guard_tasks'] as const),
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
  mergedTables.flatMap((name) => {
    const { columns, syncKey = ['id'], syncFilter }: Table = contractTables[name]
    const names = Object.keys(columns)
    const parts = Array.from({ length: Math.ceil(names.length / MOST_COLUMNS) }, (_, at) =>
      names.slice(at * MOST_COLUMNS, (at + 1) * MOST_COLUMNS),
    ).map(
      (some) => `json_object(${some.map((column) => `'${column}', OLD."${column}"`).join(', ')})`,
    )
    const row = parts.reduce((whole, part) => `json_patch(${whole}, ${part})`)
    const trigger = (event: 'BEFORE UPDATE' | 'AFTER INSERT', noted: string[]) => {
      const as = event === 'BEFORE UPDATE' ? 'OLD' : 'NEW'
      const id = rowIdSql(syncKey, as)
      const shared = syncFilter?.values.map((value) => `'${value}'`).join(', ')
      return `CREATE TRIGGER ${PREFIX}${as.toLowerCase()}_${name} ${event} ON "${name}"
        WHEN (SELECT value FROM sync_flags WHERE key = 'applying') IS NOT '1'
          AND EXISTS (SELECT 1 FROM sync_flags WHERE key = 'enabled')
          ${syncFilter ? `AND ${as}."${syncFilter.column}" IN (${shared})` : ''}
          AND NOT EXISTS (SELECT 1 FROM sync_before WHERE table_name = '${name}' AND row_id = ${id})
        BEGIN
          INSERT INTO sync_before (table_name, row_id, updated_at, known_since, noted_at, row_json)
          VALUES ('${name}', ${id}, ${noted[0]}, '', '', ${noted[1]});
        END`
    }
    return [
      trigger('BEFORE UPDATE', ['OLD.updated_at', row]),
      ...(madeTwice.includes(name) ? [trigger('AFTER INSERT', ["''", "'{}'"])] : []),
    ]
  })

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
