import type { LocalDb } from '../db/local-db'
import { isText } from '../values/json'
import type { PulledChange } from './pulled-change'

/** What other phones changed. */
export interface PulledNews {
  tables: ReadonlySet<string>
  /** Bills of which something came: the bill itself, a line or a payment. */
  invoiceIds: readonly string[]
  /** Guardians whose row came, or something that was asked on their page or about them. */
  guardianIds: readonly string[]
}

/** Stored with the rows, so that it is followed up even when the app is closed a moment later. */
export function noteNews(
  db: LocalDb,
  changes: readonly Pick<PulledChange, 'table' | 'rowId' | 'data'>[],
) {
  const news = new Map<string, [table: string, rowId: string]>()
  const add = (table: string, rowId = '') => news.set(`${table} ${rowId}`, [table, rowId])
  for (const { table, rowId, data } of changes) {
    add(table.name)
    if (table.name === 'bill_invoices' || table.name === 'kos_guardians') add(table.name, rowId)
    else if (table.name.startsWith('bill_') && isText(data?.invoice_id)) {
      add('bill_invoices', data.invoice_id)
    } else if (table.name === 'kos_guardian_requests' && isText(data?.guardian_id)) {
      add('kos_guardians', data.guardian_id)
    }
  }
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
  const idsOf = (table: string) =>
    rows.flatMap(({ table_name, row_id }) => (table_name === table && row_id) || [])
  return {
    tables: new Set(rows.map(({ table_name }) => table_name)),
    invoiceIds: idsOf('bill_invoices'),
    guardianIds: idsOf('kos_guardians'),
    forget: () => db.execute('DELETE FROM sync_news WHERE rowid <= ?', [last.place]),
  }
}
