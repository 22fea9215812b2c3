/*
 * Puts the guest operations under the short names callers use, wrapped as one map by signedIn.
 * followGuestDecisions and followGuestPayments stay out of it: they take a bare database, not a
 * store.
 */
import { signedIn } from '../../store/calls'
import { decideLinkGuest } from './decide-link-guest'
import { guestForm, guestQuoteView } from './guest-form'
import { guestDue, guestReceipt, payGuestStay } from './guest-payments'
import { cancelGuestStay, listGuestsTonight, recordGuestStay } from './guest-stays'
import { linkGuestList } from './link-guests'

export const guestsApi = signedIn({
  form: guestForm,
  quote: guestQuoteView,
  record: recordGuestStay,
  due: guestDue,
  pay: payGuestStay,
  receipt: guestReceipt,
  cancel: cancelGuestStay,
  tonight: listGuestsTonight,
  fromLinks: linkGuestList,
  decide: decideLinkGuest,
})
