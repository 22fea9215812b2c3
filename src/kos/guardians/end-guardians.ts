import type { LocalDb } from '../../db/local-db'
import { changeRow } from '../../db/rows'
import type { GuardianRow } from './guardian-status'

/** Nobody watches over a tenant whose lease has ended; gives the number of guardians. */
export function endGuardiansOfEndedLeases(db: LocalDb) {
  const left = db.select<GuardianRow>(
    `SELECT g.* FROM kos_guardians g JOIN kos_leases l ON l.id = g.lease_id
     WHERE g.deleted_at IS NULL AND g.status IN ('MENUNGGU', 'AKTIF')
       AND l.status IN ('SELESAI', 'BATAL')`,
  )
  if (left.length === 0) return 0
  db.transaction(() => {
    for (const guardian of left) changeRow(db, 'kos_guardians', guardian, { status: 'SELESAI' })
  })
  return left.length
}
