/*
 * Adds a guardian to the tenant of a lease and writes that to the audit log. The lease and its
 * occupant must be stored before, as the guardian hangs on the occupant's row. The result tells
 * whether one was added.
 */
import { moduleCatalog } from '../../catalog/module-catalog'
import { newRow } from '../../db/ids'
import { insertRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { guardianPhoneTaken } from '../guardians/guardian-records'
import { newTrackCode } from '../leases/lease-occupants'
import type { RunningLease } from './house-now'
import type { ImportedGuardian } from './import-row'

/**
 * Notes down who watches over the tenant of a lease, unless they are there already. Who imports may
 * approve guardians, too: only the tenant is still asked.
 */
export function importGuardian(
  store: StoreService,
  { id: leaseId, customer_id }: Pick<RunningLease, 'id' | 'customer_id'>,
  { name, phone, relation }: ImportedGuardian,
): boolean {
  const { db, session } = store
  const occupant = db.selectOne<Row<'kos_lease_occupants'>>(
    `SELECT * FROM kos_lease_occupants
     WHERE lease_id = ? AND customer_id = ? AND deleted_at IS NULL`,
    [leaseId, customer_id],
  )
  // Also false when the customer is no occupant of this lease, not only when the phone is taken.
  if (!occupant || guardianPhoneTaken(db, occupant.id, phone)) return false
  // Made apart from the insert because the audit entry needs its id.
  const row = newRow()
  insertRow(db, 'kos_guardians', {
    ...row,
    occupant_id: occupant.id,
    customer_id,
    lease_id: leaseId,
    name,
    phone,
    relation: relation.code,
    relation_note: relation.text,
    status: 'MENUNGGU',
    scope_json: JSON.stringify(moduleCatalog.kos.gate.guardianScopeDefault),
    track_code: newTrackCode(),
    added_by: session.userId,
    approved_by: session.userId,
  })
  // Name and phone of the guardian stay out of the audit entry.
  const after = { occupantId: occupant.id, relation: relation.code, status: 'MENUNGGU' }
  writeAudit(store, 'KOS_GUARDIAN_ADD', 'kos_guardians', row.id, after)
  return true
}
