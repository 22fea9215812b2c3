/*
 * Clears a tenant's traces at the gate: their events are deleted outright, while the cards of
 * their vehicles are revoked and marked as deleted. It works from the ids gathered in
 * `TenantRecords`.
 */
import type { LocalDb } from '../../db/local-db'
import { deleteByIds } from '../../db/rows'
import { collectGateEventChain } from '../gate/gate-events'
import { eraseIn, type TenantRecords } from './erase-rows'

/** What the gate book knows of a tenant; who guarded them went with the personal columns. */
export function eraseTenantGateAndGuardians(db: LocalDb, tenant: TenantRecords, now: string) {
  const { heldLeases } = tenant
  // Events linked to the tenant's own go too, as `collectGateEventChain` finds them.
  deleteByIds(db, 'kos_gate_events', collectGateEventChain(db, gateEventsOf(db, tenant)))

  // Has no filter on `deleted_at`, so cards of vehicles already removed are reached as well.
  const vehicles = db.select<{ id: string }>(
    'SELECT id FROM kos_lease_vehicles WHERE lease_id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(heldLeases)],
  )
  // A card already deleted is left as it was, and an earlier revocation keeps its time and reason.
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
