import type { LocalDb } from '../../db/local-db'
import { bumpCounter, nextFreeNumber } from '../../store/document-numbers'
import { syncDeviceCode } from '../../store/sync-settings'

const tables = { KS: 'kos_leases', T: 'kos_guest_stays' } as const

/**
 * "KS0001", "T-0001", and with the code of this phone "KS-A1-0001": counted on for ever. In the
 * transaction of the document, so that an undone one gives its number back.
 */
export function nextKosDocumentNumber(db: LocalDb, prefix: keyof typeof tables) {
  const deviceCode = syncDeviceCode(db)
  const head = deviceCode ? `${prefix}-${deviceCode}` : prefix
  const separator = head === 'KS' ? '' : '-'
  return nextFreeNumber(
    db,
    tables[prefix],
    `kos:${head}`,
    (count) => `${head}${separator}${String(count).padStart(4, '0')}`,
  )
}

const phoneTables = { G: 'kos_tickets', P: 'kos_packages' } as const

/**
 * "G-0001", "P-0001", and with the code of this phone "G-K7-0001": one more than the highest that
 * was ever given with the same beginning, also if a restored backup does not know it. In the
 * transaction of the row.
 */
export function nextPhoneNumber(db: LocalDb, prefix: keyof typeof phoneTables) {
  const head = [prefix, syncDeviceCode(db), ''].filter((part) => part !== null).join('-')
  const highest = db.selectOne<{ count: number }>(
    `SELECT max(CAST(substr(number, ?) AS INTEGER)) AS count FROM ${phoneTables[prefix]}
     WHERE number >= ? AND number < ? AND substr(number, ?) NOT GLOB '*[^0-9]*'`,
    [head.length + 1, head, `${head}:`, head.length + 1],
  )
  const count = bumpCounter(db, `kos:${head}`, highest?.count ?? 0)
  return `${head}${String(count).padStart(4, '0')}`
}
