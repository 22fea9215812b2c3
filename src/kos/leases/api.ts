import { signedIn } from '../../store/calls'
import { validateAndBook } from './book-room'
import { createLease } from './create-lease'
import { checkHouseRules } from './house-rule-check'
import { validateBookingCancel, validateBookingExtend } from './open-booking'

export const leasesApi = signedIn({
  book: validateAndBook,
  extendBooking: validateBookingExtend,
  cancelBooking: validateBookingCancel,
  checkHouseRules,
  create: createLease,
})
