/*
 * Bundles the guard home's calls for plates and guests, wrapped together by signedIn.
 */
import { signedIn } from '../../store/calls'
import { guestsTonight, roomsForGuests } from './house-guests'
import { searchVehiclePlates } from './vehicle-plates'

export const guardHomeApi = signedIn({
  searchPlates: searchVehiclePlates,
  guestsTonight,
  roomsForGuests,
})
