import type { AppContext } from '../../store/app-context'
import {
  type ProfileForm,
  profileForm,
  saveBusinessProfile,
  saveDiscountLimit,
} from '../../store/business-profile'
import { inviteLineView, setInviteLine } from './invite-line'
import {
  addTransferAccount,
  type OfferedMethod,
  offerMethod,
  paymentSettingsView,
  removeTransferAccount,
  savePaymentSettings,
  type TransferAccount,
} from './payment-settings'
import { saveQrisPicture } from './qris-picture'

export const profileApi = (app: AppContext) => ({
  view: () => {
    const store = app.store()
    store.requirePermission('settings.manage')
    return { form: profileForm(store.db), inviteLine: inviteLineView(store) }
  },
  save: (form: ProfileForm) => saveBusinessProfile(app.store(), form),
  setInviteLine: (show: boolean) => setInviteLine(app.store(), show),

  payments: () => paymentSettingsView(app.store(), app.phone.files),
  offerMethod: (method: OfferedMethod, offered: boolean) =>
    offerMethod(app.store(), method, offered),
  requireVerification: (requireVerification: boolean) =>
    savePaymentSettings(app.store(), () => ({ requireVerification })),
  saveQrisPicture: (picture: Uint8Array) => saveQrisPicture(app.store(), app.phone.files, picture),
  removeQrisPicture: () => savePaymentSettings(app.store(), () => ({ qrisImagePath: null })),
  addTransferAccount: (account: TransferAccount) => addTransferAccount(app.store(), account),
  removeTransferAccount: (account: TransferAccount) => removeTransferAccount(app.store(), account),
  saveDiscountLimit: (percent: string) => saveDiscountLimit(app.store(), percent),
})
