import { laterThan } from '../db/clock'
import type { LocalDb } from '../db/local-db'
import type { SqlValue } from '../db/table'
import { syncedTables } from './synced-tables'

/** Where the numbers of documents stand, also within the texts that name them. */
const columns = {
  shifts: ['number'],
  sales: ['number'],
  refunds: ['number'],
  receivables: ['number', 'note'],
  receivable_notes: ['note'],
  expenses: ['number'],
  reward_redemptions: ['number', 'note'],
  bill_payments: ['number'],
  kos_leases: ['number'],
  kos_guest_stays: ['number'],
  kos_tickets: ['number'],
  kos_packages: ['number'],
  cash_movements: ['reason'],
  account_transactions: ['note'],
  customer_credits: ['note'],
  loyalty_ledger: ['note'],
}

const places = Object.entries(columns).flatMap(([table, names]) =>
  names.map((column) => ({ table, column })),
)

/** Bills are numbered by room and month: two may well have the same. */
export const countsDocuments = (table: string) =>
  places.some((place) => place.table === table && place.column === 'number')

/** "INV-20260315-0001", "KS0001", "G-0001"; not those that have the code of a phone already. */
const codeless = /(?<![\w-])(?:([A-Z0-9]+)-(\d{8}-\d{4,})|(KS)(\d{4,})|([TGP])-(\d{4,}))(?![\w-])/g

export const withDeviceCode = (text: string, deviceCode: string) =>
  text.replace(codeless, (_match, ...parts: (string | undefined)[]) => {
    const [head, count] = parts.slice(0, 6).filter((part) => part !== undefined)
    return `${head}-${deviceCode}-${count}`
  })

interface Numbered {
  id: string
  text: SqlValue
  updated_at?: string
}

/**
 * Before this phone's store is mixed with another: both counted from 0001, and neither could take the
 * other's documents of the same number.
 */
export function putCodeIntoNumbers(db: LocalDb, deviceCode: string) {
  for (const { table, column } of places) {
    const isStamped = syncedTables().get(table)?.columns.has('updated_at')
    const rows = db.select<Numbered>(
      `SELECT id, "${column}" AS text${isStamped ? ', updated_at' : ''} FROM "${table}"`,
    )
    for (const { id, text, updated_at } of rows) {
      if (typeof text !== 'string') continue
      const changed = withDeviceCode(text, deviceCode)
      if (changed === text) continue
      db.execute(`UPDATE "${table}" SET "${column}" = ? WHERE id = ?`, [changed, id])
      if (updated_at === undefined) continue
      db.execute(`UPDATE "${table}" SET updated_at = ? WHERE id = ?`, [laterThan(updated_at), id])
    }
  }
}

/** A document of this phone that had to give its number to another. */
export interface Renumbered {
  from: string
  to: string
}

/** What was sent before, or came from others, may speak of the other document. */
export function renumberInUnsentTexts(db: LocalDb, documents: readonly Renumbered[]) {
  if (documents.length === 0) return
  const numbers = new Map(documents.map(({ from, to }) => [from, to]))
  for (const { table, column } of places.filter((place) => place.column !== 'number')) {
    const rows = db.select<{ id: string; text: string }>(
      `SELECT id, "${column}" AS text FROM "${table}" WHERE "${column}" IS NOT NULL
         AND id IN (SELECT row_id FROM sync_outbox WHERE table_name = ?)`,
      [table],
    )
    for (const { id, text } of rows) {
      const changed = text.replace(/[\w-]+/g, (word) => numbers.get(word) ?? word)
      if (changed === text) continue
      db.execute(`UPDATE "${table}" SET "${column}" = ? WHERE id = ?`, [changed, id])
    }
  }
}
