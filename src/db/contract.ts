/*
 * Turns the table definitions of the schema into what a database file is built from and compared
 * by: column lists and the SQL for tables, indexes and sync triggers. The one contract object is
 * shared by all callers of appContract; its table list is built when first read and then kept,
 * while hasTable answers from the definitions without building anything. describeTable does the
 * work for one table and depends on its arguments alone, so it can also describe a table that is
 * not in the contract. The triggers fill sync_outbox and read their two switches from sync_flags
 * each time they fire.
 */
import { sharedSettingKeys } from './schema/shared-settings'
import { type ContractTableName, contractTableNames, contractTables } from './schema/tables'
import type { Column, Table } from './table'

/** The names the desktop application gives its schema; other devices compare it. */
const CONTRACT_VERSION = '0096_sync_triggers_kos_gate'

// Databases record the tables in this order, and so do the desktop application's files. Newer tables
// follow by themselves.
// biome-ignore format: a list to read along
const order: readonly ContractTableName[] = [
  'business_profile', 'locations', 'roles', 'users', 'settings', 'units', 'categories',
  'module_flags', 'items', 'item_variants', 'customers', 'cash_accounts', 'shifts', 'sales',
  'sale_items', 'payments', 'cash_movements', 'account_transactions', 'receivables',
  'receivable_payments', 'customer_credits', 'customer_chain_fixes', 'refunds', 'refund_items',
  'receivable_notes', 'expenses', 'payment_proofs', 'variant_units', 'item_components',
  'approval_requests', 'price_tiers', 'location_prices', 'outlet_services', 'price_changes',
  'promotions', 'loyalty_ledger', 'loyalty_rewards', 'reward_redemptions', 'loyalty_vouchers',
  'stock_movements', 'stock_opnames', 'stock_opname_items', 'audit_logs', 'customer_reminders',
  'customer_consents', 'bill_schedules', 'bill_invoices', 'bill_invoice_lines', 'kos_unit_types',
  'kos_units', 'kos_tenant_profiles', 'kos_identity_cloud', 'kos_prospects', 'kos_leases',
  'kos_lease_occupants', 'kos_inspections', 'kos_inspection_items', 'kos_moveouts', 'kos_vendors',
  'kos_facilities', 'kos_facility_tasks', 'kos_tickets', 'kos_packages', 'kos_announcements',
  'kos_photos', 'kos_fee_catalog', 'kos_lease_vehicles', 'kos_guest_stays', 'bill_schedule_terms',
  'bill_payments', 'kos_lease_agreements', 'kos_meter_readings', 'kos_ticket_logs',
  'kos_package_logs', 'kos_announcement_acks', 'kos_facility_checks', 'kos_feedback',
  'kos_link_requests', 'kos_rule_notes', 'kos_cost_links', 'kos_gate_cards', 'kos_guardians',
  'kos_guard_tasks', 'kos_gate_events', 'kos_guardian_requests', 'sync_flags', 'sync_outbox',
  'counters', 'stock_levels', 'outgoing_messages',
]

export interface ContractTable<Name extends string = ContractTableName> {
  name: Name
  synced: boolean
  /**
   * The columns whose values name a row in the outbox, in this order. A table that gives none is
   * named by its id.
   */
  syncKey: readonly string[]
  syncFilter?: { column: string; values: readonly string[] }
  /**
   * Handed through as the definition has it; none of the SQL made here depends on it.
   */
  merge?: { terminal: { column: string; values: readonly string[] } }
  /**
   * pk counts from 1 within the primary key and is 0 for a column outside of it, as in SQLite's
   * own table_info.
   */
  columns: { name: string; type: string; notNull: boolean; default: string | null; pk: number }[]
  ddl: string
  indexes: string[]
  triggers: string[]
}

export interface MobileContract {
  application: string
  version: string
  sharedSettingKeys: readonly string[]
  tables: ContractTable[]
  hasTable(name: string): boolean
}

/**
 * Later readers get this same array, so whoever changed it would change it for all of them.
 */
let tables: ContractTable[] | undefined

const contract: MobileContract = {
  application: 'kos',
  version: CONTRACT_VERSION,
  sharedSettingKeys,
  // Only a file that is new or of another version needs them.
  get tables() {
    // A Set keeps the place where a name came first: listed tables stay in their order, and names
    // found only in contractTableNames follow at the end.
    tables ??= [...new Set([...order, ...contractTableNames])].map((name) =>
      describeTable(name, contractTables[name]),
    )
    return tables
  },
  // Own keys only, or a name such as toString would pass for a table.
  hasTable: (name) => Object.hasOwn(contractTables, name),
}

export const appContract = () => contract

export function describeTable<Name extends string>(name: Name, table: Table): ContractTable<Name> {
  const { columns, primaryKey = [], synced, syncKey = ['id'], syncFilter, merge } = table
  // With the primary key a, b the column b gets 2 and a column outside gets 0, as indexOf gives
  // -1. A key rule at the column itself makes it the only one, so 1.
  const position = (column: string) => (columns[column]?.key ? 1 : primaryKey.indexOf(column) + 1)
  return {
    name,
    synced,
    syncKey,
    ...(syncFilter && { syncFilter }),
    ...(merge && { merge }),
    columns: Object.entries(columns).map(([column, { type, notNull, default: def }]) => ({
      name: column,
      type,
      notNull,
      default: def,
      pk: position(column),
    })),
    ddl: createTable(name, table),
    indexes: [
      ...createIndexes(name, 'UNIQUE INDEX', table.unique),
      ...createIndexes(name, 'INDEX', table.indexes),
    ],
    triggers: synced ? syncTriggers(name, syncKey, syncFilter) : [],
  }
}

const quoted = (names: readonly string[]) => names.map((name) => `\`${name}\``).join(', ')

/**
 * The default is SQL text and goes in as it stands, so a text value has to bring its own quotes. A
 * default of 0 with notNull gives DEFAULT 0 NOT NULL, with a space in front to follow the type.
 */
export const columnRule = ({ default: def, notNull }: Pick<Column, 'default' | 'notNull'>) =>
  `${def === null ? '' : ` DEFAULT ${def}`}${notNull ? ' NOT NULL' : ''}`

/**
 * SQLite records the text of this statement in the file, so line breaks, tabs and quotes here
 * become part of what the file says about its table.
 */
function createTable(name: string, { columns, primaryKey }: Table) {
  const lines = Object.entries(columns).map(
    ([column, rule]) =>
      `\`${column}\` ${rule.type}${rule.key ? ` ${rule.key}` : ''}${columnRule(rule)}`,
  )
  // A key over several columns can't stand at one of them, so it closes the list.
  if (primaryKey) lines.push(`PRIMARY KEY(${quoted(primaryKey)})`)
  return `CREATE TABLE \`${name}\` (\n\t${lines.join(',\n\t')}\n)`
}

/**
 * Index names come from the definition's keys and must differ across the whole database, not just
 * within a table.
 */
const createIndexes = (table: string, kind: string, indexes: Table['indexes'] = {}) =>
  Object.entries(indexes).map(
    ([name, columns]) => `CREATE ${kind} \`${name}\` ON \`${table}\` (${quoted(columns)})`,
  )

/** The text by which the outbox names a row: its key values, joined by a bar. */
export const rowIdSql = (syncKey: readonly string[], row: string) =>
  syncKey.map((column) => `${row}."${column}"`).join(" || '|' || ")

/** Queue a changed row while sync is on, but not while pulled rows are being written. */
function syncTriggers(table: string, syncKey: readonly string[], filter: Table['syncFilter']) {
  // A missing flag counts as 0, so a file without any flags queues nothing. Both must hold:
  // enabled is 1 and applying is not.
  const active =
    "COALESCE((SELECT value FROM sync_flags WHERE key='applying'),'0') <> '1'" +
    " AND COALESCE((SELECT value FROM sync_flags WHERE key='enabled'),'0') = '1'"
  const now = "strftime('%Y-%m-%dT%H:%M:%fZ','now')"
  // Begins with AND, so it can only follow another condition. The values are put between single
  // quotes unchanged and must contain none themselves.
  const passes = (row: 'OLD' | 'NEW') =>
    filter
      ? ` AND ${row}."${filter.column}" IN (${filter.values.map((value) => `'${value}'`).join(', ')})`
      : ''
  // These four columns must stay in the order in which entry lists its values.
  const queue = 'INSERT INTO sync_outbox (table_name, row_id, op, at)'
  const entry = (row: 'OLD' | 'NEW', op: string) =>
    `'${table}', ${rowIdSql(syncKey, row)}, '${op}', ${now}`
  // IS NOT gives true or false even when one side is NULL; with <> the result would be NULL and
  // the DELETE for the old key would be left out.
  const keyChanged = syncKey.map((column) => `OLD."${column}" IS NOT NEW."${column}"`).join(' OR ')
  // An update that turns id a into b queues DELETE for a and then UPSERT for b; with the id
  // unchanged only the UPSERT remains. The filter is asked inside the body there, as the old and
  // the new row may differ in it. WHERE 1 is there for the filter's AND to follow.
  return [
    `CREATE TRIGGER sync_${table}_ad AFTER DELETE ON "${table}" WHEN ${active}${passes('OLD')} ` +
      `BEGIN ${queue} VALUES (${entry('OLD', 'DELETE')}); END`,
    `CREATE TRIGGER sync_${table}_ai AFTER INSERT ON "${table}" WHEN ${active}${passes('NEW')} ` +
      `BEGIN ${queue} VALUES (${entry('NEW', 'UPSERT')}); END`,
    `CREATE TRIGGER sync_${table}_au AFTER UPDATE ON "${table}" WHEN ${active} ` +
      `BEGIN ${queue} SELECT ${entry('OLD', 'DELETE')} WHERE (${keyChanged})${passes('OLD')}; ` +
      `${queue} SELECT ${entry('NEW', 'UPSERT')} WHERE 1${passes('NEW')}; END`,
  ]
}
