import type { LocalDb } from '../../src/db/local-db'
import type { TableName } from '../../src/db/schema/tables'
import { syncStatus } from '../../src/sync/sync-status'
import { type SyncedTable, syncedTables } from '../../src/sync/synced-tables'
import { allFaults } from '../money/faults'
import type { House } from '../money/house'

// biome-ignore format: a list to read along
const numbered: readonly TableName[] = [
  'sales', 'shifts', 'refunds', 'expenses', 'bill_payments', 'kos_leases', 'kos_guest_stays',
  'kos_tickets', 'kos_packages',
]

/**
 * What people do twice, or against each other, on phones that have not heard of each other yet: both
 * happened, all rows of it are there, and somebody has to see to it.
 */
const upToPeople = [
  // Each phone took the money for one bill, or gave it back for one sale.
  'what was paid for a bill paid it or became credit',
  'what was not paid is owed until it is returned',
  'no more comes back than was sold and paid',
  'no more of a line comes back than was sold',
  'what came back whole gave back everything',
  // One gave back what the other kept or spent, or ended the lease that the other renewed.
  'booking money is held only for a booking',
  'held money is with the tenant as it came in and went out',
  'the deposit moves along with a renewal',
  / is below nothing$/,
  // A drawer was closed elsewhere while its owner went on, or a sale cancelled after the count.
  'cash is taken by who sells, in a shift that is open',
  /^(expected at the close|difference) of /,
  /^in no document: {"type":"shift_close"/,
]

const isUpToPeople = (fault: string) =>
  upToPeople.some((rule) => (typeof rule === 'string' ? fault.startsWith(rule) : rule.test(fault)))

/** What a phone has still to send or can't take over, and what contradicts itself there. */
export function unsettled(house: House): string[] {
  const { db } = house
  const { refused, unapplied, settings } = syncStatus(db)
  const asText = (what: string, rows: readonly unknown[]) =>
    rows.map((row) => `${what}: ${JSON.stringify(row)}`)
  return [
    ...asText('to be sent', db.select('SELECT DISTINCT table_name, row_id FROM sync_outbox')),
    ...asText('refused', refused),
    ...asText('not taken over', unapplied),
    ...asText('failed', settings.lastError ? [settings.lastError] : []),
    ...numbered.flatMap((table) =>
      asText(
        `twice in ${table}`,
        // Tenants' own reports are numbered by four characters of their ids, which may repeat.
        db
          .select<{ number: string }>(
            `SELECT number FROM ${table} GROUP BY number HAVING count(*) > 1`,
          )
          .filter(({ number }) => !/^[GT]-[0-9A-F]{4}$/.test(number)),
      ),
    ),
    ...allFaults(house).filter((fault) => !isUpToPeople(fault)),
  ]
}

type Rows = Map<string, Record<string, unknown>>

const rowsOf = (db: LocalDb, { name, key, filter }: SyncedTable): Rows =>
  new Map(
    db
      .select(`SELECT * FROM "${name}"`)
      .map((row) => [key.map((column) => row[column]).join('|'), row] as const)
      .filter(([id]) => !filter || filter.values.includes(id)),
  )

/** Rows that two phones don't have alike, with the columns that differ. */
export function differences(one: House, other: House): string[] {
  // Each phone forgets old corrections of merged customers in its own time.
  const tables = [...syncedTables().values()].filter(({ name }) => name !== 'customer_chain_fixes')
  return tables.flatMap((table) => {
    const [rows, others] = [rowsOf(one.db, table), rowsOf(other.db, table)]
    return [...new Set([...rows.keys(), ...others.keys()])].flatMap((id) => {
      const [row = {}, theirs = {}] = [rows.get(id), others.get(id)]
      const columns = [...table.columns.keys()].filter((column) => row[column] !== theirs[column])
      return columns.length === 0
        ? []
        : `${table.name} ${id}: ${columns.map((name) => `${name} ${row[name]} / ${theirs[name]}`)}`
    })
  })
}
