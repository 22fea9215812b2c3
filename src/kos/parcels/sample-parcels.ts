import type { StoreService } from '../../store/store-service'
import { recordPackage } from './intake'

/** What the couriers brought today to the house in which people try the app; without pictures. */
export function seedSampleParcels(
  store: StoreService,
  rooms: readonly string[],
  nameIn: (room: number) => string,
) {
  for (const { room, kind, courier, isNamed, shelf } of parcels) {
    recordPackage(store, {
      kind,
      courier,
      shelf,
      recipientName: isNamed ? nameIn(room) : '',
      unitId: rooms[room]!,
      customerId: null,
      awb: '',
      codIdr: 0,
      codMode: null,
    })
  }
}

const parcels = [
  { room: 0, kind: 'BARANG', courier: 'JNE', isNamed: true, shelf: 'A-1' },
  { room: 7, kind: 'BARANG', courier: 'SiCepat', isNamed: true, shelf: 'A-2' },
  { room: 8, kind: 'MAKANAN', courier: 'GoFood', isNamed: false, shelf: '' },
]
