import { moduleCatalog } from '../../catalog/module-catalog'
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { normalizePhone } from '../../values/account-rules'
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
  if (!occupant || isKnown(db, occupant.id, phone)) return false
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
  const after = { occupantId: occupant.id, relation: relation.code, status: 'MENUNGGU' }
  writeAudit(store, 'KOS_GUARDIAN_ADD', 'kos_guardians', row.id, after)
  return true
}

const isKnown = (db: LocalDb, occupantId: string, phone: string) =>
  db
    .select<{ phone: string | null }>(
      `SELECT phone FROM kos_guardians WHERE occupant_id = ? AND deleted_at IS NULL
         AND status NOT IN ('DICABUT', 'DITOLAK', 'SELESAI')`,
      [occupantId],
    )
    .some((other) => normalizePhone(other.phone) === normalizePhone(phone))
