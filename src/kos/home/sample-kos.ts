import type { StoreService } from '../../store/store-service'
import { saveUnitType } from '../room-types/room-type-form'
import { addRooms } from '../rooms/add-rooms'
import { bulkUpdateUnits } from '../rooms/bulk-change'
import { setKosMode } from '../settings/kos-settings'

/**
 * The house in which people try the app, made through the same functions as a real one. It comes in
 * one transaction with its store, so nothing here can wait: what reads a file or hashes a PIN needs
 * a synchronous function for its rows.
 */
export function seedSampleKos(store: StoreService): void {
  setKosMode(store, 'LENGKAP')
  const standard = saveUnitType(store, {
    name: 'Standar',
    prices: { 1: 1_200_000 },
    bed: 'SINGLE',
    window: 'ADA',
    bathroom: 'LUAR',
    ac: 'KIPAS',
    facilities: ['lemari', 'meja', 'kursi'],
    electricity: { mode: 'TERMASUK' },
    water: { mode: 'TERMASUK' },
  })
  const rooms = addRooms(store, {
    pattern: 'PER_LANTAI',
    typeId: standard,
    floors: [
      { floor: 1, rooms: 7 },
      { floor: 2, rooms: 7 },
    ],
  })
  const deluxe = saveUnitType(store, {
    name: 'Deluxe AC',
    prices: { 1: 1_650_000, 12: 18_000_000 },
    bed: 'QUEEN',
    window: 'ADA',
    bathroom: 'DALAM',
    ac: 'AC',
    facilities: ['meja', 'lemari'],
  })
  bulkUpdateUnits(store, rooms.slice(7), deluxe, {
    mode: 'SUBMETER',
    price_per_kwh_idr: 1700,
    fixed_idr: 0,
  })
}
