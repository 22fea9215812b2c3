import { updateRow } from '../../src/db/rows'
import { addGateTenant } from '../gate'
import type { TestApp } from '../store'

const people = [
  ['101', 'Rina Amelia', 'MOTOR', 'D 4821 KQ'],
  ['102', 'Budi Santoso', 'MOBIL', 'D 1190 ABC'],
  ['201', 'Maya Anggraini', 'SEPEDA', '-'],
] as const

/** A house with a gate book, whose tenants have a vehicle each. */
export function houseWithVehicles(store: TestApp) {
  for (const [code, name, kind, plate] of people) {
    const { vehicleIds } = addGateTenant(store, code, { name, vehicles: 1 })
    updateRow(store.db, 'kos_lease_vehicles', { kind, plate }, 'id = ?', [vehicleIds[0]!])
  }
}
