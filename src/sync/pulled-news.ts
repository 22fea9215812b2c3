import type { LocalDb } from '../db/local-db'
import type { ContractTableName, Row } from '../db/schema/tables'
import { isText } from '../values/json'
import { erasedAmong } from './erased-people'
import type { PulledChange } from './pulled-change'

/** What other phones changed. */
export interface PulledNews {
  tables: ReadonlySet<string>
  /**
   * Rows of which something came: the row itself, or what happened to it. Of customers only those who
   * were erased.
   */
  idsOf: (table: Followed | 'customers') => readonly string[]
}

// biome-ignore format: a list to read along
const followed = [
  'bill_invoices', 'kos_guardians', 'kos_tickets', 'kos_packages', 'kos_facilities',
  'kos_guest_stays',
] as const satisfies ContractTableName[]

type Followed = (typeof followed)[number]

/** Tables that tell what happened to a row, with the column that names it. */
const histories: { [T in ContractTableName]?: [table: Followed, column: keyof Row<T>] } = {
  bill_invoice_lines: ['bill_invoices', 'invoice_id'],
  bill_payments: ['bill_invoices', 'invoice_id'],
  kos_guardian_requests: ['kos_guardians', 'guardian_id'],
  kos_ticket_logs: ['kos_tickets', 'ticket_id'],
  kos_package_logs: ['kos_packages', 'package_id'],
  kos_facility_checks: ['kos_facilities', 'facility_id'],
}

function followedRow({ table: { name }, rowId, data }: Moved): [Followed, unknown] | undefined {
  const own = followed.find((table) => table === name)
  if (own) return [own, rowId]
  const [table, column = ''] = histories[name] ?? []
  if (table) return [table, data?.[column]]
  // The sale that a guest paid names the stay in its key.
  const [kind, stayId] = name === 'sales' ? String(data?.idempotency_key).split('|') : []
  if (kind === 'kos-guest') return ['kos_guest_stays', stayId]
  // The activity log says what a tenant has to pay for a repair.
  return data?.entity === 'kos_tickets' ? ['kos_tickets', data.entity_id] : undefined
}

type Moved = Pick<PulledChange, 'table' | 'rowId' | 'data'>

/** Stored with the rows, so that it is followed up even when the app is closed a moment later. */
export function noteNews(db: LocalDb, changes: readonly Moved[]) {
  const news = new Map<string, [table: string, rowId: string]>()
  const add = (table: string, rowId = '') => news.set(`${table} ${rowId}`, [table, rowId])
  for (const change of changes) {
    add(change.table.name)
    const [table, id] = followedRow(change) ?? []
    if (table && isText(id)) add(table, id)
  }
  for (const id of erasedAmong(db, changes)) add('customers', id)
  for (const entry of news.values()) {
    // Written anew, it comes after all that somebody may be following up just now.
    db.execute('INSERT OR REPLACE INTO sync_news (table_name, row_id) VALUES (?, ?)', entry)
  }
}

/** undefined: there is none. `forget` when it was followed up; what came meanwhile stays. */
export function readNews(db: LocalDb): (PulledNews & { forget: () => void }) | undefined {
  const rows = db.select<{ place: number; table_name: string; row_id: string }>(
    'SELECT rowid AS place, table_name, row_id FROM sync_news ORDER BY rowid',
  )
  const last = rows.at(-1)
  if (!last) return undefined
  return {
    tables: new Set(rows.map(({ table_name }) => table_name)),
    idsOf: (table) =>
      rows.flatMap(({ table_name, row_id }) => (table_name === table && row_id) || []),
    forget: () => db.execute('DELETE FROM sync_news WHERE rowid <= ?', [last.place]),
  }
}
