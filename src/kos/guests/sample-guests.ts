/*
 * Records two sample guest stays that start today, on the first two lease ids it is given; both
 * ids must be there. The price per night is saved before either stay, so that it already holds
 * when they are recorded.
 */
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { addDays } from '../../values/days'
import { saveKosSettings } from '../settings/kos-settings'
import { recordGuestStay } from './guest-stays'

/** Tonight two tenants have guests: one pays with the rent, the other has still to pay. */
export function seedSampleGuests(store: StoreService, [onBill, atDesk]: readonly string[]) {
  saveKosSettings(store, { rules: { overnightPriceIdr: 50_000 } })
  const fromOn = businessToday(store.db)
  // What both stays share. The day comes from the business's time zone, not from the device's.
  const stay = { guestCount: 1, fromOn, note: '' }
  recordGuestStay(store, {
    ...stay,
    leaseId: onBill!,
    guestName: 'Laila Rahmawati',
    relation: 'SAUDARA',
    guestGender: 'P',
    toOn: addDays(fromOn, 2),
    payMode: 'TAGIHAN',
  })
  recordGuestStay(store, {
    ...stay,
    leaseId: atDesk!,
    guestName: 'Dimas Ardi',
    relation: 'TEMAN',
    guestGender: 'L',
    toOn: addDays(fromOn, 1),
    payMode: 'LANGSUNG',
  })
}
