import { signedIn } from '../../store/calls'
import { validateAndBook } from './book-room'
import { bookingChat, bookingForm } from './booking-form'
import { createLease } from './create-lease'
import { checkHouseRules } from './house-rule-check'
import { leasePageCalls } from './lease-page-api'
import { validateBookingCancel, validateBookingExtend } from './open-booking'
import { renewalCalls } from './renewal-api'

export const leasesApi = signedIn({
  bookingForm,
  book: validateAndBook,
  bookingChat,
  extendBooking: validateBookingExtend,
  cancelBooking: validateBookingCancel,
  checkHouseRules,
  create: createLease,
  ...renewalCalls,
  ...leasePageCalls,
})
