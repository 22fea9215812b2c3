/*
 * Gathers the calls of the business settings, for profile, invite line and payments, in one
 * object. The functions take the store as their first argument; `signedIn` supplies it, so callers
 * pass only the rest, as in `setInviteLine(false)`.
 */
import { saveBusinessProfile, saveDiscountLimit } from '../../store/business-profile'
import { signedIn } from '../../store/calls'
import { setInviteLine } from './invite-line'
import {
  addTransferAccount,
  offerMethod,
  paymentSettingsView,
  removeTransferAccount,
  setVerification,
} from './payment-settings'
import { profileView } from './profile-view'
import { removeQrisPicture, saveQrisPicture } from './qris-picture'

export const businessApi = signedIn({
  profile: profileView,
  saveProfile: saveBusinessProfile,
  setInviteLine,
  payments: paymentSettingsView,
  offerMethod,
  setVerification,
  saveQrisPicture,
  removeQrisPicture,
  addTransferAccount,
  removeTransferAccount,
  saveDiscountLimit,
})
