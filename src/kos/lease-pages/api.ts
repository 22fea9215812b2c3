/*
 * Gathers the calls for bookings, new leases, renewals and the lease page into one object and
 * hands it to `signedIn`. Callers see the short names used here, not those of the functions behind
 * them.
 */
import { signedIn } from '../../store/calls'
import { validateAndBook } from '../leases/book-room'
import { bookingChat, bookingForm } from '../leases/booking-form'
import { createLease } from '../leases/create-lease'
import { checkHouseRules } from '../leases/house-rule-check'
import { newLeaseForm, newLeaseRoom } from '../leases/new-lease-form'
import { validateBookingCancel, validateBookingExtend } from '../leases/open-booking'
import { renewalCalls } from '../leases/renewal-api'
import { leasePageCalls } from './lease-page-api'

/**
 * The spreads come last: a renewal or page call with a name already used above would replace that
 * entry.
 */
export const leasesApi = signedIn({
  bookingForm,
  book: validateAndBook,
  bookingChat,
  extendBooking: validateBookingExtend,
  cancelBooking: validateBookingCancel,
  newForm: newLeaseForm,
  newRoom: newLeaseRoom,
  checkHouseRules,
  create: createLease,
  ...renewalCalls,
  ...leasePageCalls,
})
