/*
 * Gathers the lease calls under the names that screens use, such as `book` for `validateAndBook`.
 * `signedIn` stands between them and the caller: `validateAndBook` takes the store first, while
 * callers pass just the booking.
 */
import { signedIn } from '../../store/calls'
import { validateAndBook } from './book-room'
import { bookingChat, bookingForm } from './booking-form'
import { createLease } from './create-lease'
import { checkHouseRules } from './house-rule-check'
import { leasePageCalls } from './lease-page-api'
import { newLeaseForm, newLeaseRoom } from './new-lease-form'
import { validateBookingCancel, validateBookingExtend } from './open-booking'
import { renewalCalls } from './renewal-api'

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
