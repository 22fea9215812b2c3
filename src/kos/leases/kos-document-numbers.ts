import type { LocalDb } from '../../db/local-db'
import { nextFreeNumber } from '../../store/document-numbers'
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
