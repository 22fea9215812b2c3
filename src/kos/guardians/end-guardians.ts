import type { LocalDb } from '../../db/local-db'
import { changeRow } from '../../db/rows'
import { businessToday } from '../../store/business-zone'
import { sameInTenancy } from '../tenancies/same-tenancy'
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
function occupantAfterRenewal(db: LocalDb, { occupant_id, phone }: GuardianRow) {
  const places = sameInTenancy(db, 'kos_lease_occupants', [occupant_id], businessToday(db))
  const renewed = db.selectOne<{ occupant_id: string; lease_id: string }>(
    `SELECT o.id AS occupant_id, o.lease_id
     FROM kos_lease_occupants o JOIN kos_leases l ON l.id = o.lease_id
     WHERE o.id IN (SELECT value FROM json_each(?)) AND l.status IN ('AKTIF', 'AKAN_KELUAR')
     ORDER BY l.start_on, o.id LIMIT 1`,
    [JSON.stringify(places.get(occupant_id))],
  )
  if (!renewed) return undefined
  // Somebody may have noted the same guardian there already.
  return phone && guardianPhoneTaken(db, renewed.occupant_id, phone) ? undefined : renewed
}
