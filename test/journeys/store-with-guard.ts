import { updateComfortSettings } from '../../src/kos/settings/comfort-settings'
import { addLease, addRoom } from '../rooms'
import { addStaff, type TestApp } from '../store'

/** A house whose owner wants emergencies answered at once, and has a guard with the same PIN. */
export function houseWithGuard(store: TestApp) {
  updateComfortSettings(store.app.store(), { responseMinutes: { DARURAT: 0 } })
  const pin = store.db.selectOne<{ pin_hash: string }>('SELECT pin_hash FROM users')!
  addStaff(store, 'PETUGAS', { name: 'Budi', username: 'budi', ...pin })
  for (const code of ['101', '102', '103']) addRoom(store, { code, status: 'KOSONG' })
  const room = addRoom(store, { code: '104', status: 'TERISI' })
  addLease(store, room, { start_on: '2026-01-01' }, { name: 'Rina Amelia', nickname: 'Rina' })
}
