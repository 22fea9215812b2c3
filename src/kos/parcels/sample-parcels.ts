/*
 * Fills a store with three waiting parcels of different age, so lists and reminders have something
 * to show.
 */
import { hoursAgo } from '../../db/clock'
import type { StoreService } from '../../store/store-service'
import { recordPackage } from './intake'

/** What the couriers brought to the house in which people try the app; without pictures. */
export function seedSampleParcels(
  store: StoreService,
  rooms: readonly string[],
  nameIn: (room: number) => string,
) {
  for (const { room, kind, courier, isNamed, shelf, hours } of parcels) {
    const parcel = {
      kind,
      courier,
      shelf,
      recipientName: isNamed ? nameIn(room) : '',
      unitId: rooms[room]!,
      customerId: null,
      awb: '',
      codIdr: 0,
      codMode: null,
    }
    // `recordPackage` is given no time, so the age of the parcel comes from running it inside
    // `hoursAgo`.
    hoursAgo(hours, () => recordPackage(store, parcel))
  }
}

/**
 * `room` is an index into the caller's list, which therefore needs at least nine rooms.
 */
const parcels = [
  { room: 0, kind: 'BARANG', courier: 'JNE', isNamed: true, shelf: 'A-1', hours: 27 },
  { room: 7, kind: 'BARANG', courier: 'SiCepat', isNamed: true, shelf: 'A-2', hours: 6 },
  { room: 8, kind: 'MAKANAN', courier: 'GoFood', isNamed: false, shelf: '', hours: 0.5 },
]
