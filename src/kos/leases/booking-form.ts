import type { StoreService } from '../../store/store-service'
import { takesOnlyCash } from '../billing/payments/pay-kos-bills'
import { bookingStart } from '../prospects/booking-start'
import { loadKosUnit } from '../rooms/room-records'
import { effectiveKosSettings } from '../settings/effective-settings'
import { bookingWaText } from './book-room'
import { loadLeaseBundle } from './lease-bundle'

export type BookingForm = ReturnType<typeof bookingForm>

export function bookingForm(store: StoreService, unitId: string, prospectId: string | null) {
  const { code, location_id } = loadKosUnit(store.db, unitId)
  const { bookingRule } = effectiveKosSettings(store.db, location_id)
  return {
    roomCode: code,
    canSave: store.hasPermission('services.operate'),
    canTakeMoney: store.hasPermission('sales.checkout'),
    takesOnlyCash: takesOnlyCash(store),
    canPickTenants: store.hasPermission('customers.view'),
    becomesDeposit: bookingRule === 'JADI_DEPOSIT',
    values: bookingStart(store, unitId, prospectId),
  }
}

/** What whoever booked a room is told, and where. */
export const bookingChat = (store: StoreService, leaseId: string) => ({
  phone: loadLeaseBundle(store, leaseId).occupants[0]?.phone ?? null,
  text: bookingWaText(store, leaseId),
})
