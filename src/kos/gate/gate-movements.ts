import { isoUtc, nowIso } from '../../db/clock'
import { businessZone, localDateInZone, startOfDayInZone } from '../../store/business-zone'
import { HOUR, MINUTE } from '../../store/periodic-work'
import type { StoreService } from '../../store/store-service'
import { AppError, notFound } from '../../values/app-error'
import { addDays } from '../../values/days'
import { clockTextMinutes, isAfterGate } from './gate-closing'
import { effectiveGateSettings, gateConfig, gatePostLocationId } from './gate-config'
import { type Direction, insertGateEvent, isDirection } from './gate-events'
import { type PersonPresence, tenantPresence } from './gate-presence'
import { requireGateWork } from './gate-rights'
import { type GateTenant, listGateTenants } from './gate-tenants'

/** What a tap records next, and which vehicle probably goes along. */
export function suggestTenantMovement(
  presence: PersonPresence | undefined,
  vehicleIds: readonly string[],
): { direction: Direction; vehicleId: string | undefined } {
  const isOut = presence !== undefined && presence.status !== 'DI_DALAM'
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
  reason?: string
}

export interface RecordedMovement {
  eventId: string
  direction: Direction
  time: string
  tenant: GateTenant
  /** To be offered; none is recorded yet. */
  suggestedVehicleId: string | undefined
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
  const now = nowIso()
  const next = suggestTenantMovement(
    tenantPresence(db, locationId, occupantId, now),
    tenant.vehicles.map(({ vehicleId }) => vehicleId),
  )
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
  const offersVehicle = effectiveGateSettings(db, locationId).vehicles
  return {
    eventId,
    direction: chosen,
    time: happened_at,
    tenant,
    suggestedVehicleId: offersVehicle ? next.vehicleId : undefined,
  }
}

const { lateMaxHours, lateReasons } = { ...gateConfig.limits, ...gateConfig }

/** Why a movement can't be entered for that time; undefined when it can. */
export function lateEntryProblem(time: string, now: string): string | undefined {
  const ago = Date.parse(now) - Date.parse(time)
  if (Number.isNaN(ago) || ago < 0) return 'Jam itu belum terjadi'
  return ago > lateMaxHours * HOUR ? `Paling lama ${lateMaxHours} jam ke belakang` : undefined
}

export function recordLateEntry(store: StoreService, entry: Required<TenantMovement>) {
  if (!lateReasons.some(({ code }) => code === entry.reason)) {
    throw new AppError('INVALID', 'Pilih alasan')
  }
  return recordTenantMovement(store, entry)
}

/** When the clocks of the business last showed "23:45". */
export function previousClockTime({ db }: Pick<StoreService, 'db'>, clock: string, now = nowIso()) {
  const zone = businessZone(db)
  const today = localDateInZone(new Date(now), zone)
  const timeOn = (day: string) =>
    isoUtc(new Date(startOfDayInZone(day, zone).getTime() + clockTextMinutes(clock) * MINUTE))
  return timeOn(today) <= now ? timeOn(today) : timeOn(addDays(today, -1))
}
