import { newRow } from '../../src/db/ids'
import { findRow, insertRow, updateRow } from '../../src/db/rows'
import { saveBuildingSettings } from '../../src/kos/settings/building-settings'
import { addGateTenant } from '../gate'
import { addStaff, type TestStore } from '../store'

const people = [
  ['101', 'Rina Amelia', 'D 4821 KQ'],
  ['102', 'Budi Santoso', undefined],
  ['201', 'Maya Anggraini', 'B 3157 TZE'],
] as const

/** On Maya's motorbike. */
const stickerCode = 'DK1.aB3_-xYzQw9LmNoP'

/** The phone at the gate of a house, which two guards share; their PIN is that of the owner. */
export function guardPostPhone(store: TestStore) {
  const { db, core, ownerId } = store
  const { pin_hash } = findRow(db, 'users', ownerId)!
  addStaff(store, 'PETUGAS', { name: 'Agus', username: 'agus', pin_hash })
  addStaff(store, 'PETUGAS', { name: 'Joko', username: 'joko', pin_hash })
  for (const [code, name, plate] of people) {
    const { vehicleIds, locationId } = addGateTenant(store, code, { name, vehicles: plate ? 1 : 0 })
    core.gate.setPost({ post: true, locationId })
    // At four the night ends, too: this gate is never open.
    saveBuildingSettings(store.app.store(), locationId, { rules: { gate: '04:00' } })
    if (!plate) continue
    const [vehicle_id] = vehicleIds as [string]
    updateRow(db, 'kos_lease_vehicles', { plate }, 'id = ?', [vehicle_id])
    if (code === '201') {
      insertRow(db, 'kos_gate_cards', { ...newRow(), vehicle_id, code: stickerCode })
    }
  }
}
