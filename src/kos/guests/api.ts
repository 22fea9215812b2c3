import { signedIn } from '../../store/calls'
import { guestForm, guestQuoteView } from './guest-form'
import { guestDue, guestReceipt, payGuestStay } from './guest-payments'
import { cancelGuestStay, listGuestsTonight, recordGuestStay } from './guest-stays'

export const guestsApi = signedIn({
  form: guestForm,
  quote: guestQuoteView,
  record: recordGuestStay,
  due: guestDue,
  pay: payGuestStay,
  receipt: guestReceipt,
  cancel: cancelGuestStay,
  tonight: listGuestsTonight,
})
