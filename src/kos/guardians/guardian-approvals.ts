/*
 * Gives managers a short list of guardians to approve, and everybody else an empty one without a
 * query. It goes by the stored row: waiting, not yet approved, and noted down by somebody.
 */
import type { StoreService } from '../../store/store-service'
import { isKosManager } from '../gate/gate-rights'
import type { GuardianRow } from './guardian-status'
import { guardianRelationLabel } from './guardian-status'

/**
 * With five waiting, the fourth appears once one of the first three is approved.
 */
const SHOWN = 3

type Waiting = Pick<GuardianRow, 'id' | 'name' | 'relation' | 'relation_note' | 'occupant_id'> & {
  tenant: string
}

export type GuardianApproval = ReturnType<typeof guardianApprovals>[number]

/** Guardians whom a manager has to approve; who waits longest stands first. */
export function guardianApprovals(store: StoreService) {
  if (!isKosManager(store)) return []
  // A missing customer gives an empty tenant name, so the guardian is still listed.
  return store.db
    .select<Waiting>(
      `SELECT g.id, g.name, g.relation, g.relation_note, g.occupant_id, coalesce(c.name, '') AS tenant
       FROM kos_guardians g LEFT JOIN customers c ON c.id = g.customer_id
       WHERE g.status = 'MENUNGGU' AND g.approved_by IS NULL AND g.added_by IS NOT NULL
         AND g.deleted_at IS NULL
       ORDER BY g.created_at, g.id LIMIT ?`,
      [SHOWN],
    )
    .map(({ id, name, relation, relation_note, occupant_id, tenant }) => ({
      id,
      title: `${name} (${guardianRelationLabel(relation, relation_note)}) · ${tenant}`,
      occupantId: occupant_id,
    }))
}
