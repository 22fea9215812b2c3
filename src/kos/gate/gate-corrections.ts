/*
 * Corrects movements in the gate book by adding rows. Flipping, marking as away and choosing a
 * vehicle first read how the movement stands with its corrections and check that the change fits;
 * cancelling goes straight to the stored row. `recordGateCorrection` then appends a row that names
 * the original in `fix_of`. No kind of fix carries a vehicle, so for that the movement is
 * cancelled and a corrected copy inserted, in one transaction.
 */
import { nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { findRow } from '../../db/rows'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { AppError, notFound } from '../../values/app-error'
import type { Day } from '../../values/days'
import {
  correctionsOf,
  type Direction,
  type GateEvent,
  insertGateEvent,
  loadGateEvent,
  oppositeOf,
} from './gate-events'
import { applyGateFixes } from './gate-fixes'
import { requireGateWork } from './gate-rights'
import { listGateTenants, vehiclesOfPerson } from './gate-tenants'

type Fix =
  | { fix_kind: 'BATAL' }
  | { fix_kind: 'UBAH_ARAH'; direction: Direction }
  | { fix_kind: 'PULANG_KAMPUNG'; away_until: Day | null }

/** Carries who and what the corrected row is about, so that the same look-ups find both. */
function recordGateCorrection(store: StoreService, event: GateEvent, fix: Fix) {
  // `insertGateEvent` leaves this check to its caller.
  requireGateWork(store, event.location_id)
  // `applyGateFixes` lets no row with `fix_of` stand, so a correction of a correction would find
  // nothing to change.
  if (event.fix_of) {
    throw new AppError('INVALID', 'Catatan koreksi tidak bisa dikoreksi lagi')
  }
  // `fix` comes last so that the direction of UBAH_ARAH replaces the copied one. The time is that
  // of the correction, which orders it among the others.
  return insertGateEvent(store, {
    ...subjectOf(event),
    happened_at: nowIso(),
    fix_of: event.id,
    ...fix,
  })
}

const subjectOf = (event: GateEvent) => ({
  location_id: event.location_id,
  direction: event.direction as Direction,
  subject: event.subject as 'PENGHUNI' | 'KENDARAAN' | 'TAMU',
  occupant_id: event.occupant_id,
  customer_id: event.customer_id,
  lease_id: event.lease_id,
  unit_id: event.unit_id,
  vehicle_id: event.vehicle_id,
  plate: event.plate,
  via: event.via,
})

/** The movement as its corrections left it; undefined when it was cancelled or is none. */
export function standingGateEvent(db: LocalDb, id: string): GateEvent | undefined {
  const event = findRow(db, 'kos_gate_events', id)
  if (!event || event.deleted_at) return undefined
  // No time is given, so a movement ahead of this phone's clock counts too. The id of a correction
  // gives undefined, as only rows without `fix_of` can stand.
  return applyGateFixes([event, ...correctionsOf(db, [id])])[0]
}

const wasCancelled = () => new AppError('INVALID', 'Catatan ini sudah dibatalkan')

/**
 * Works on a movement that is already cancelled too: a second BATAL adds a row but changes no
 * outcome.
 */
export const cancelGateEvent = (store: StoreService, id: string) =>
  store.db.transaction(() =>
    recordGateCorrection(store, loadGateEvent(store.db, id), { fix_kind: 'BATAL' }),
  )

/** Writes where the movement went, not that it turned: two phones that do so at once agree. */
export function flipGateEvent(store: StoreService, id: string) {
  const standing = standingGateEvent(store.db, id)
  // An unknown id and the id of a correction end here as well.
  if (!standing) throw wasCancelled()
  // Taken from the corrected direction: a KELUAR that was flipped to MASUK turns back to KELUAR.
  const direction = oppositeOf(standing.direction)
  return store.db.transaction(() =>
    recordGateCorrection(store, loadGateEvent(store.db, id), { fix_kind: 'UBAH_ARAH', direction }),
  )
}

/** Somebody went home until that day; without one they are only out. */
export function markGateEventAway(store: StoreService, id: string, until: Day | null = null) {
  // A cancelled or unknown movement has no direction and fails here too.
  if (standingGateEvent(store.db, id)?.direction !== 'KELUAR') {
    throw new AppError('INVALID', 'Pulang kampung hanya untuk catatan keluar')
  }
  if (until !== null && until < businessToday(store.db)) {
    throw new AppError('INVALID', 'Pilih tanggal hari ini atau sesudahnya')
  }
  // A null day is written as well, and so clears one that was set earlier.
  return store.db.transaction(() =>
    recordGateCorrection(store, loadGateEvent(store.db, id), {
      fix_kind: 'PULANG_KAMPUNG',
      away_until: until,
    }),
  )
}

/** Another record takes the place of the first one, since rows never change. Gives its id. */
export function setGateEventVehicle(
  store: StoreService,
  id: string,
  vehicleId: string | null = null,
) {
  const { db } = store
  const event = loadGateEvent(db, id)
  // A correction copies the subject of its movement, so the subject alone wouldn't keep it out.
  if (event.subject !== 'PENGHUNI' || event.fix_of) {
    throw new AppError('INVALID', 'Kendaraan hanya untuk catatan penghuni')
  }
  const standing = standingGateEvent(db, id)
  if (!standing) throw wasCancelled()
  const tenants = listGateTenants(store, event.location_id ?? undefined)
  const tenant = tenants.find(
    // Their lease may have been renewed since.
    ({ occupantId, customerId }) =>
      occupantId === event.occupant_id || customerId === event.customer_id,
  )
  if (!tenant) throw notFound('Penghuni')
  const vehicle = vehiclesOfPerson(tenants, tenant).find((one) => one.vehicleId === vehicleId)
  if (vehicleId !== null && !vehicle) throw notFound('Kendaraan')
  return db.transaction(() => {
    // Both rows or neither: otherwise the movement could be lost or stand twice.
    recordGateCorrection(store, event, { fix_kind: 'BATAL' })
    // Built from the corrected movement, so a flipped direction carries over. Time and late marks
    // come from the original, since no correction touches them.
    const newId = insertGateEvent(store, {
      ...subjectOf(standing),
      vehicle_id: vehicle?.vehicleId ?? null,
      plate: vehicle?.plate ?? null,
      happened_at: event.happened_at,
      late_entry: event.late_entry,
      late_reason: event.late_reason,
      after_gate: event.after_gate,
    })
    // `subjectOf` leaves the away day out, so the new row gets it through a correction of its own.
    if (standing.away_until) {
      const { away_until } = standing
      recordGateCorrection(store, loadGateEvent(db, newId), {
        fix_kind: 'PULANG_KAMPUNG',
        away_until,
      })
    }
    return newId
  })
}
