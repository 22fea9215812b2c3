import type { LocalDb } from '../../db/local-db'
import { deleteByIds } from '../../db/rows'
import { collectGateEventChain } from '../gate/gate-events'
import { forgottenGuardian } from '../guardians/forgotten-guardian'
import { erasedTenant, eraseIn, type TenantRecords } from './erase-rows'

/** What the gate book and the guardians' pages know of a tenant. */
export function eraseTenantGateAndGuardians(db: LocalDb, tenant: TenantRecords, now: string) {
  const { people, occupants, heldLeases } = tenant
  deleteByIds(db, 'kos_gate_events', collectGateEventChain(db, gateEventsOf(db, tenant)))

  const vehicles = db.select<{ id: string }>(
    'SELECT id FROM kos_lease_vehicles WHERE lease_id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(heldLeases)],
  )
  eraseIn(
    db,
    'kos_gate_cards',
    'vehicle_id',
    vehicles.map(({ id }) => id),
    ({ deleted_at, revoked_at, revoke_reason }) =>
      deleted_at
        ? {}
        : {
            revoked_at: revoked_at ?? now,
            revoke_reason: revoke_reason ?? 'KELUAR_KOS',
            deleted_at: now,
          },
  )

  eraseIn(db, 'kos_guardians', 'occupant_id', occupants, ({ status }) => ({
    ...forgottenGuardian,
    requests_on: 0,
    ...((status === 'MENUNGGU' || status === 'AKTIF') && {
      status: 'DICABUT',
      revoked_at: now,
      revoked_by: 'HAPUS_DATA',
      revoke_reason: 'HAPUS_DATA',
    }),
  }))
  eraseIn(db, 'kos_guardian_requests', 'occupant_id', occupants, ({ kind, note }) => ({
    // Here the note is the id of the request that was read.
    note: kind === 'DIBACA_PENGHUNI' ? note : null,
    ip_hash: null,
    user_agent: null,
  }))
  eraseIn(db, 'kos_guard_tasks', 'occupant_id', occupants, { note: null })
  eraseIn(db, 'customer_consents', 'customer_id', people, ({ signer_name, guardian_name }) => ({
    signer_name: signer_name && erasedTenant,
    guardian_name: guardian_name && forgottenGuardian.name,
  }))
}

/** The tenant's own ways in and out, and those of their visitors. */
const gateEventsOf = (db: LocalDb, { people, occupants, heldLeases }: TenantRecords) =>
  db
    .select<{ id: string }>(
      `SELECT id FROM kos_gate_events
       WHERE customer_id IN (SELECT value FROM json_each(?))
         OR occupant_id IN (SELECT value FROM json_each(?))
         OR (subject = 'TAMU' AND lease_id IN (SELECT value FROM json_each(?)))`,
      [people, occupants, heldLeases].map((ids) => JSON.stringify(ids)),
    )
    .map(({ id }) => id)
