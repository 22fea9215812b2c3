import { appClock } from '../db/clock'
import type { LocalDb } from '../db/local-db'
import type { Row, TableName } from '../db/schema/tables'
import { localDay } from '../values/days'
import { currentLocationSummary } from './locations'
import { syncDeviceCode } from './sync-settings'

// All kinds of service orders share one daily sequence.
const sharedScopes: Record<string, string> = Object.fromEntries(
  ['LDR', 'WO', 'WRN', 'SRV', 'CW', 'MT'].map((prefix) => [prefix, 'SO']),
)

type NumberedTable = {
  [T in TableName]: Row<T> extends { number: string | null } ? T : never
}[TableName]

/**
 * "JKT-H1-20260315-0001": location or kind, phone, day and a counter of this phone. `table` holds
 * the documents that are numbered. Call it in the transaction of the document, so that an undone
 * document gives its number back.
 */
export function nextDocumentNumber(
  db: LocalDb,
  prefix: string,
  table: NumberedTable,
  { at = appClock(), scope = '' }: { at?: Date; scope?: string } = {},
) {
  const { branch, device } = db.remember('document place', () => ({
    branch: currentLocationSummary(db)?.code?.trim().toUpperCase(),
    device: syncDeviceCode(db),
  }))
  const head = [branch || prefix, device].filter(Boolean).join('-')
  const day = localDay(at)
  const counted = branch ? `${scope || sharedScopes[prefix] || prefix}|${head}` : head
  return nextFreeNumber(
    db,
    table,
    `${counted}:${day}`,
    (count) => `${head}-${day.replaceAll('-', '')}-${String(count).padStart(4, '0')}`,
  )
}

/**
 * Counts on until no document has the number. On a phone that joined again, or after a backup was
 * restored, the counter is behind the documents.
 */
export function nextFreeNumber(
  db: LocalDb,
  table: NumberedTable,
  counter: string,
  numberOf: (count: number) => string,
) {
  for (;;) {
    const number = numberOf(bumpCounter(db, counter))
    if (!db.selectOne(`SELECT 1 FROM "${table}" WHERE number = ?`, [number])) return number
  }
}

/** `given` is the highest count that is known from elsewhere. */
export const bumpCounter = (db: LocalDb, key: string, given = 0) =>
  db.selectOne<{ value: number }>(
    `INSERT INTO counters(key, value) VALUES(?1, ?2 + 1)
     ON CONFLICT(key) DO UPDATE SET value = max(value, ?2) + 1 RETURNING value`,
    [key, given],
  )?.value ?? given + 1
