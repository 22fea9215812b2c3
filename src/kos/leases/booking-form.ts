/*
 * Prepares what the booking screen shows before anything is saved, and the message to send
 * afterwards. `bookingForm` joins the room, its settings, the user's rights and the proposed
 * values, and writes nothing. The rights steer the screen, while `validateAndBook` checks its own
 * again on saving.
 */
import type { StoreService } from '../../store/store-service'
import { laterDay } from '../../values/days'
import { takesOnlyCash } from '../billing/payments/pay-kos-bills'
import { bookingStart } from '../prospects/booking-start'
import { loadKosUnit } from '../rooms/room-records'
import { effectiveKosSettings } from '../settings/effective-settings'
import { bookingWaText } from './book-room'
import { loadLeaseBundle } from './lease-bundle'
import { unitFreeOn } from './room-availability'

export type BookingForm = ReturnType<typeof bookingForm>

export function bookingForm(store: StoreService, unitId: string, prospectId: string | null) {
  const { db } = store
  const unit = loadKosUnit(db, unitId)
  const { bookingRule } = effectiveKosSettings(db, unit.location_id)
  // Gives either a refusal or the day from which the room can be had. If the usual proposal is 11
  // January but the tenant leaves on the 30th, `laterDay` picks the 31st.
  const freeOn = unitFreeOn(db, unit)
  const start = bookingStart(store, unitId, prospectId)
  return {
    roomCode: unit.code,
    canSave: store.hasPermission('services.operate'),
    /** Why nobody can book it for any day. */
    refusal: freeOn.refusal,
    canTakeMoney: store.hasPermission('sales.checkout'),
    takesOnlyCash: takesOnlyCash(store),
    canPickTenants: store.hasPermission('customers.view'),
    becomesDeposit: bookingRule === 'JADI_DEPOSIT',
    values: { ...start, bookedUntil: laterDay(start.bookedUntil, freeOn.day) },
  }
}

/** What whoever booked a room is told, and where. */
export const bookingChat = (store: StoreService, leaseId: string) => ({
  phone: loadLeaseBundle(store, leaseId).occupants[0]?.phone ?? null,
  text: bookingWaText(store, leaseId),
})
