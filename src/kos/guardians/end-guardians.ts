import type { LocalDb } from '../../db/local-db'
import { changeRow } from '../../db/rows'
import { leaseWithRenewals } from '../billing/payments/lease-payments'
import { guardianPhoneTaken } from './guardian-records'
import type { GuardianRow } from './guardian-status'

/**
 * Nobody watches over a tenant whose lease has ended. Who goes on living there under a renewal keeps
 * the guardians, with the consent and the link that they have. Gives the number of those who ended.
 */
export function endGuardiansOfEndedLeases(db: LocalDb) {
  const left = db.select<GuardianRow>(
    `SELECT g.* FROM kos_guardians g JOIN kos_leases l ON l.id = g.lease_id
     WHERE g.deleted_at IS NULL AND g.status IN ('MENUNGGU', 'AKTIF')
       AND l.status IN ('SELESAI', 'BATAL')`,
  )
  if (left.length === 0) return 0
  return db.transaction(
    () =>
      left.filter((guardian) => {
        const renewed = occupantAfterRenewal(db, guardian)
        changeRow(db, 'kos_guardians', guardian, renewed ?? { status: 'SELESAI' })
        return !renewed
      }).length,
  )
}

/** The same tenant in the lease that runs now. */
function occupantAfterRenewal(db: LocalDb, { occupant_id, lease_id, phone }: GuardianRow) {
  const renewed = db.selectOne<{ occupant_id: string; lease_id: string }>(
    `SELECT next.id AS occupant_id, next.lease_id
     FROM kos_lease_occupants old
     JOIN kos_lease_occupants next ON next.customer_id = old.customer_id
     JOIN kos_leases l ON l.id = next.lease_id
     WHERE old.id = ? AND next.lease_id IN (SELECT value FROM json_each(?))
       AND l.status IN ('AKTIF', 'AKAN_KELUAR') AND next.deleted_at IS NULL
     ORDER BY l.start_on, next.id LIMIT 1`,
    [occupant_id, JSON.stringify(leaseWithRenewals(db, lease_id ?? ''))],
  )
  if (!renewed) return undefined
  // Somebody may have noted the same guardian there already.
  return phone && guardianPhoneTaken(db, renewed.occupant_id, phone) ? undefined : renewed
}
