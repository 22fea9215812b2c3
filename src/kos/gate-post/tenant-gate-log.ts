/*
 * Gathers what is needed to show a tenant's last gate movement and to put it right. The tenant is
 * sought among those of the post's location, after the check of the right to do gate work. Their
 * presence then gives the text, and `lastMovement` derives the possible corrections from it.
 */
import { businessToday, businessZone, clockTextInZone } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { notFound } from '../../values/app-error'
import { addDays } from '../../values/days'
import { type PersonPresence, tenantPresence } from '../gate/gate-presence'
import { requireGateWork } from '../gate/gate-rights'
import { listGateTenants, type TenantVehicle, vehiclesOfPerson } from '../gate/gate-tenants'
import { gatePresenceText, gateVehicleLabel, isOut } from '../gate/presence-summary'
import { gateConfig, gatePostLocationId } from '../settings/gate-config'

/** A tenant with what can be put right about their last movement. */
export type TenantGateLog = ReturnType<typeof tenantGateLog>

export function tenantGateLog(store: StoreService, occupantId: string) {
  const { db } = store
  const locationId = gatePostLocationId(db)
  requireGateWork(store, locationId)
  const tenants = listGateTenants(store, locationId)
  const tenant = tenants.find((one) => one.occupantId === occupantId)
  if (!tenant) throw notFound('Penghuni')
  // Without a known presence there is no movement to correct, so `last` stays as empty as
  // `presence` is.
  const presence = tenantPresence(db, locationId, occupantId)
  return {
    title: `${tenant.displayName} · ${tenant.unitCode}`,
    presenceText: gatePresenceText(presence, businessZone(db)),
    last: presence && lastMovement(store, vehiclesOfPerson(tenants, tenant), presence),
  }
}

/**
 * Offers the opposite of what is recorded: for somebody who is out, the flip leads to 'Masuk',
 * otherwise to 'Keluar'.
 */
function lastMovement(
  { db }: StoreService,
  vehicles: readonly TenantVehicle[],
  presence: PersonPresence,
) {
  // The days away count from the business day of today, not from the movement: 7 chosen on 3 March
  // gives 10 March, under the label '1 minggu'.
  const today = businessToday(db)
  const out = isOut(presence)
  return {
    eventId: presence.eventId,
    vehicleId: presence.vehicleId,
    /** Empty when there is nothing to choose. */
    vehicles: vehicles.map((vehicle) => ({
      vehicleId: vehicle.vehicleId,
      label: gateVehicleLabel(vehicle),
    })),
    flip: {
      title: `Ubah catatan terakhir ke ${out ? 'Masuk' : 'Keluar'}`,
      details: `Catatan ${clockTextInZone(new Date(presence.since), businessZone(db))} salah arah`,
    },
    /** Only who is out may have gone home. */
    away: out
      ? {
          choices: gateConfig.awayQuickDays.map((days) => ({
            days,
            label: days === 7 ? '1 minggu' : `${days} hari`,
            until: addDays(today, days),
          })),
          until: presence.awayUntil,
        }
      : undefined,
  }
}
