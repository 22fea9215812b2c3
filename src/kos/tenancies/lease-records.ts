import type { LocalDb } from '../../db/local-db'
import { requireRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'

export type KosLease = Row<'kos_leases'>

export const loadKosLease = (db: LocalDb, id: string): KosLease =>
  requireRow(db, 'kos_leases', id, 'Kontrak')

/** The lease that follows this one, whatever has become of it but for a cancelled one. */
export const loadRenewalOf = (db: LocalDb, leaseId: string) =>
  db.selectOne<KosLease>(
    `SELECT * FROM kos_leases
     WHERE prev_lease_id = ? AND deleted_at IS NULL AND status <> 'BATAL'
     ORDER BY created_at, id LIMIT 1`,
    [leaseId],
  )
