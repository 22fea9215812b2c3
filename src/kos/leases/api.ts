import { signedIn } from '../../store/calls'
import { validateAndBook } from './book-room'
import { createLease } from './create-lease'
import { checkHouseRules } from './house-rule-check'

export const leasesApi = signedIn({
  book: validateAndBook,
  checkHouseRules,
  create: createLease,
})
