/*
 * Records that a tenant passes the gate, either now or afterwards with a time and a reason.
 * `recordTenantMovement` checks the right to work there, finds the tenant, and lets
 * `suggestTenantMovement` derive the next direction and the likely vehicle from their presence. A
 * given direction overrides the suggested one, and a given time must pass `lateEntryProblem`; only
 * then is one row written. The vehicle is handed back as an offer, and storing it takes a later
 * correction.
 */
import { labelOf } from '../../catalog/module-catalog'
import { nowIso } from '../../db/clock'
import { businessZone, clockTextInZone } from '../../store/business-zone'
import { HOUR } from '../../store/periodic-work'
import type { StoreService } from '../../store/store-service'
import { AppError, notFound } from '../../values/app-error'
import {
  effectiveGateSettings,
  gateConfig,
  gatePostLocationId,
  kosGateTextFilled,
} from '../settings/gate-config'
import { isAfterGate } from './gate-closing'
import { type Direction, insertGateEvent, isDirection } from './gate-events'
import { type PersonPresence, tenantPresence } from './gate-presence'
import { requireGateWork } from './gate-rights'
import { type GateTenant, listGateTenants, type TenantVehicle } from './gate-tenants'

/** What a tap records next, and which vehicle probably goes along. */
export function suggestTenantMovement(
  presence: PersonPresence | undefined,
  vehicleIds: readonly string[],
): { direction: Direction; vehicleId: string | undefined } {
  // Somebody without a standing movement counts as inside, so their first tap is KELUAR. Out and
  // gone home both lead to MASUK.
  const isOut = presence !== undefined && presence.status !== 'DI_DALAM'
  // The vehicle named by the presence counts only while it is still one of the tenant's. Failing
  // that, a sole vehicle is taken; with two or more there is no guess.
  const usual = vehicleIds.find((id) => id === presence?.vehicleId)
  return {
    direction: isOut ? 'MASUK' : 'KELUAR',
    vehicleId: usual ?? (vehicleIds.length === 1 ? vehicleIds[0] : undefined),
  }
}

/** Without a direction, the one that comes next; without a time, now. */
export interface TenantMovement {
  occupantId: string
  direction?: string
  /** Only of a movement that is entered afterwards. */
  time?: string
  /**
   * Kept only together with `time`, and LUPA when left out.
   */
  reason?: string
}

export interface RecordedMovement {
  eventId: string
  direction: Direction
  /**
   * When the movement happened: for a late entry the given time, not that of writing.
   */
  time: string
  tenant: GateTenant
  /** "Sari keluar 21.05" */
  message: string
  /** To be offered; none is recorded yet. */
  suggestedVehicle: TenantVehicle | undefined
}

export function recordTenantMovement(
  store: StoreService,
  { occupantId, direction, time, reason = 'LUPA' }: TenantMovement,
): RecordedMovement {
  const { db } = store
  const locationId = gatePostLocationId(db)
  requireGateWork(store, locationId)
  const tenant = listGateTenants(store, locationId).find((one) => one.occupantId === occupantId)
  if (!tenant) throw notFound('Penghuni')
  // Read once, so that presence, the limit for late entries and the recorded time of a tap agree.
  const now = nowIso()
  const next = suggestTenantMovement(
    tenantPresence(db, locationId, occupantId, now),
    tenant.vehicles.map(({ vehicleId }) => vehicleId),
  )
  // A given direction may repeat the last one; `reduceGateChain` then reports a gap or a
  // duplicate.
  const chosen = direction ?? next.direction
  if (!isDirection(chosen)) throw new AppError('INVALID', 'Pilih arah')
  const problem = time !== undefined && lateEntryProblem(time, now)
  if (problem) throw new AppError('INVALID', problem)
  const happened_at = time ?? now
  const eventId = db.transaction(() =>
    insertGateEvent(store, {
      location_id: locationId,
      direction: chosen,
      subject: 'PENGHUNI',
      occupant_id: occupantId,
      customer_id: tenant.customerId,
      lease_id: tenant.leaseId,
      unit_id: tenant.unitId,
      via: 'DAFTAR',
      happened_at,
      late_entry: time === undefined ? 0 : 1,
      late_reason: time === undefined ? null : reason,
      after_gate: Number(isAfterGate(db, { locationId, direction: chosen, at: happened_at })),
    }),
  )
  // Decides about the offer alone: with vehicles switched off the movement is recorded all the
  // same.
  const offersVehicle = effectiveGateSettings(db, locationId).vehicles
  return {
    eventId,
    direction: chosen,
    time: happened_at,
    tenant,
    message: kosGateTextFilled('recorded', {
      nama: tenant.displayName,
      arah: labelOf(gateConfig.directions, chosen).toLowerCase(),
      jam: clockTextInZone(new Date(happened_at), businessZone(db)),
    }),
    suggestedVehicle: offersVehicle
      ? tenant.vehicles.find(({ vehicleId }) => vehicleId === next.vehicleId)
      : undefined,
  }
}

const { lateMaxHours } = gateConfig.limits

/** Why a movement can't be entered for that time; undefined when it can. */
export function lateEntryProblem(time: string, now: string): string | undefined {
  // In milliseconds. With 12 hours allowed, at 10:00:00 a time of 22:00:00 the evening before
  // still passes, and 21:59:59 doesn't.
  const ago = Date.parse(now) - Date.parse(time)
  // An unreadable time gives NaN, for which both comparisons are false; without its own check it
  // would pass as allowed.
  if (Number.isNaN(ago) || ago < 0) return 'Jam itu belum terjadi'
  return ago > lateMaxHours * HOUR ? `Paling lama ${lateMaxHours} jam ke belakang` : undefined
}
