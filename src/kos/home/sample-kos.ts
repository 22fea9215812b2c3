import type { StoreService } from '../../store/store-service'
import { saveUnitType } from '../room-types/room-type-form'
import { addRooms } from '../rooms/add-rooms'
import { bulkUpdateUnits } from '../rooms/bulk-change'
import { setKosMode } from '../settings/kos-settings'
import { saveTenant } from '../tenants/save-tenant'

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
  people.forEach(([name, nickname, gender], index) => {
    // Nobody has these numbers.
    const phone = `0812000000${String(index).padStart(2, '0')}`
    saveTenant(store, { name, nickname, gender, phone })
  })
}

const people = [
  ['Wulan Safitri', 'Wulan', 'P'],
  ['Rizky Pratama', 'Rizky', 'L'],
  ['Siti Rahmawati', 'Siti', 'P'],
  ['Andi Saputra', 'Andi', 'L'],
  ['Maya Anggraini', 'Maya', 'P'],
  ['Fajar Nugroho', 'Fajar', 'L'],
  ['Putri Maharani', 'Putri', 'P'],
  ['Yoga Permana', 'Yoga', 'L'],
  ['Intan Kusuma', 'Intan', 'P'],
  ['Bayu Setiawan', 'Bayu', 'L'],
] as const
