/*
 * Builds rows with ready texts for two questions at the gate: who stays tonight, and which room a
 * new guest can belong to. The first starts from the guest stays, the second from the room board.
 */
import type { StoreService } from '../../store/store-service'
import { shortDateText } from '../../values/days'
import { listGuestsTonight } from '../guests/guest-stays'
import { listRoomBoard } from '../rooms/room-listing'
import { isLivedIn } from '../rooms/room-uses'
import { listActiveLocations } from '../settings/kos-settings'

export type GuestTonightRow = ReturnType<typeof guestsTonight>[number]

/** Who sleeps here tonight without living here. */
export const guestsTonight = (store: StoreService) =>
  listGuestsTonight(store).map(({ id, roomCode, guestName, guestCount, toOn }) => ({
    id,
    title: `Kamar ${roomCode}: ${guestName}`,
    details: `${guestCount} orang · pulang ${shortDateText(toOn)}`,
  }))

/** Where somebody lives who can have guests. */
export function roomsForGuests(store: StoreService) {
  // Comes before the board is read, so a person without the right gets no tenant names.
  store.requirePermission('services.operate')
  // With a single active location the building name would tell nothing, so it is left out.
  const severalBuildings = listActiveLocations(store.db).length > 1
  // Returning `[]` drops a unit that has no lease or isn't lived in.
  return listRoomBoard(store).flatMap(({ unit, lease, buildingName }) =>
    lease && isLivedIn(unit.status)
      ? {
          unitId: unit.id,
          leaseId: lease.id,
          title: `Kamar ${unit.code}`,
          details: [lease.tenantName, severalBuildings && buildingName].filter(Boolean).join(' · '),
        }
      : [],
  )
}
