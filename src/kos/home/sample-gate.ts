/*
 * Gives the sample house some life at its gate: vehicles on three leases, people going out and
 * coming in, and a guest. Tenants are picked by their position in listGateTenants, so the leases
 * must exist first, at least six of them.
 */
import { businessToday } from '../../store/business-zone'
import { currentLocationId } from '../../store/locations'
import type { StoreService } from '../../store/store-service'
import { listGateTenants } from '../gate/gate-tenants'
import { recordGuestArrival } from '../gate/gate-visitors'
import { saveLateEntry } from '../gate/late-entries'
import { saveGateSettings } from '../gate-pages/gate-settings'
import { addVehicle } from '../leases/lease-vehicles'

/**
 * The first number is a position in the list of gate tenants, not a room.
 */
const vehicles = [
  [0, 'MOTOR', 'D 4821 KQ', 'parkir_motor'],
  [2, 'MOTOR', 'B 3157 TZE', 'parkir_motor'],
  [5, 'MOBIL', 'D 1290 AFB', 'parkir_mobil'],
] as const

/** Somebody is out, somebody came home, and there is a visitor. */
export function seedSampleGate(store: StoreService) {
  saveGateSettings(store, { enabled: true }, currentLocationId(store.db) as string)
  const tenants = listGateTenants(store)
  for (const [index, kind, plate, feeCode] of vehicles) {
    const vehicle = { feeCode, kind, plate, note: null }
    addVehicle(store, tenants[index]!.leaseId, vehicle, businessToday(store.db))
  }
  const pass = (index: number, direction: string, minutesAgo: number) => {
    const { occupantId } = tenants[index]!
    saveLateEntry(store, { occupantId, direction, when: { minutesAgo }, reason: 'RAMAI' })
  }
  // Out 200 minutes ago and back 25 minutes ago, so this tenant is home again; 2 and 5 only leave
  // and stay out.
  pass(0, 'KELUAR', 200)
  pass(0, 'MASUK', 25)
  pass(2, 'KELUAR', 170)
  pass(5, 'KELUAR', 45)
  recordGuestArrival(store, { unitId: tenants[0]!.unitId, guestCount: 2, name: 'Dewi' })
}
