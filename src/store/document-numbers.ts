import { appClock } from '../db/clock'
import type { LocalDb } from '../db/local-db'
import { localDay } from '../values/days'
import { currentLocationSummary } from './locations'
import { syncDeviceCode } from './sync-settings'

// All kinds of service orders share one daily sequence.
const sharedScopes: Record<string, string> = Object.fromEntries(
  ['LDR', 'WO', 'WRN', 'SRV', 'CW', 'MT'].map((prefix) => [prefix, 'SO']),
)

/**
 * "JKT-H1-20260315-0001": location or kind, phone, day and a counter of this phone. Call it in the
 * transaction of the document, so that an undone document gives its number back.
 */
export function nextDocumentNumber(
  db: LocalDb,
  prefix: string,
  { at = appClock(), scope = '' }: { at?: Date; scope?: string } = {},
) {
  const branch = currentLocationSummary(db)?.code?.trim().toUpperCase()
  const head = [branch || prefix, syncDeviceCode(db)].filter(Boolean).join('-')
  const day = localDay(at)
  const counted = branch ? `${scope || sharedScopes[prefix] || prefix}|${head}` : head
  const count = bumpCounter(db, `${counted}:${day}`)
  return `${head}-${day.replaceAll('-', '')}-${String(count).padStart(4, '0')}`
}

export const bumpCounter = (db: LocalDb, key: string) =>
  db.selectOne<{ value: number }>(
    'INSERT INTO counters(key, value) VALUES(?, 1) ON CONFLICT(key) DO UPDATE SET value = value + 1 RETURNING value',
    [key],
  )?.value ?? 1
