/*
 * Writes parcels from the oldest to the newest in one transaction, each with its log entries. The
 * countdown `left` is the age in hours and also decides tenant, kind, status and claim.
 */
import { appClock, isoUtc } from '../src/db/clock'
import { newRow } from '../src/db/ids'
import type { LocalDb } from '../src/db/local-db'
import { insertRow } from '../src/db/rows'

const WAITING = 150
const HOUR_MS = 60 * 60 * 1000

/** All that couriers have brought, an hour apart; the last ones wait, and every hundredth was missed. */
export function fillWithParcels(db: LocalDb, count: number) {
  const tenants = db.select<{ unit_id: string; customer_id: string }>(
    "SELECT unit_id, customer_id FROM kos_leases WHERE status = 'AKTIF' ORDER BY unit_id",
  )
  db.transaction(() => {
    for (let left = count; left > 0; left--) {
      const row = newRow()
      const created_at = isoUtc(new Date(appClock().getTime() - left * HOUR_MS))
      // With count = 200, P-0001 to P-0050 are picked up and the 150 after them wait.
      const status = left <= WAITING ? 'MENUNGGU' : 'DIAMBIL'
      insertRow(db, 'kos_packages', {
        ...row,
        ...tenants[left % tenants.length],
        created_at,
        number: `P-${String(count - left + 1).padStart(4, '0')}`,
        kind: left % 3 ? 'BARANG' : 'MAKANAN',
        status,
        picked_at: status === 'DIAMBIL' ? created_at : null,
      })
      // Conditions that fail leave false in the list, which the loop skips. A claim does not
      // depend on the status: at left = 100 the parcel still waits and is claimed too.
      const events = ['MASUK', status === 'DIAMBIL' && 'DIAMBIL', left % 100 === 0 && 'KLAIM']
      for (const event of events) {
        if (!event) continue
        const log = { ...newRow(), package_id: row.id, event, at: created_at }
        insertRow(db, 'kos_package_logs', log)
      }
    }
  })
}
