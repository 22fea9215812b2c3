import type { StoreService } from '../../store/store-service'
import { listRoomBoard } from '../rooms/room-listing'
import { unitStatusLabel } from '../rooms/room-status'
import { listActiveLocations } from '../settings/kos-settings'

export interface VacantRoom {
  id: string
  /** With its building where another one may have a room of this code. */
  name: string
  typeName: string
  /** "Kosong", or "Akan kosong" */
  status: string
}

/** What somebody who asks for a room can be offered, and the room that they asked for already. */
export function vacantRooms(store: StoreService, wantedId?: string | null): VacantRoom[] {
  const severalBuildings = listActiveLocations(store.db).length > 1
  return listRoomBoard(store)
    .filter(({ unit: { id, status } }) => /^(AKAN_)?KOSONG$/.test(status) || id === wantedId)
    .map(({ unit: { id, code, status }, typeName, buildingName }) => ({
      id,
      name: severalBuildings && buildingName ? `${code} · ${buildingName}` : code,
      typeName: typeName ?? '',
      status: unitStatusLabel(status),
    }))
}
