import { signedIn } from '../../store/calls'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { newOwnerStart, ownerAccountView, snoozeOwnerPrompt } from './account-view'
import {
  changeOwnerEmail,
  changeOwnerPassword,
  refreshOwner,
  registerOwner,
  resendConfirmation,
  sendPasswordLink,
  signInOwner,
  signOutOwner,
  signOutOwnerEverywhere,
} from './owner-account'

/** Staff share the phone with its owner, but not the account. */
const forOwner =
  <Args extends unknown[], Result>(service: (store: StoreService, ...args: Args) => Result) =>
  (store: StoreService, ...args: Args): Result => {
    if (store.session.systemRole === 'OWNER') return service(store, ...args)
    throw new AppError('FORBIDDEN', 'Hanya pemilik yang bisa membuka akun pemilik')
  }

export const ownerAccountApi = signedIn({
  view: ownerAccountView,
  newOwnerStart: forOwner(newOwnerStart),
  signIn: forOwner(signInOwner),
  register: forOwner(registerOwner),
  sendPasswordLink: forOwner(sendPasswordLink),
  refresh: forOwner(refreshOwner),
  changeEmail: forOwner(changeOwnerEmail),
  resendConfirmation: forOwner(resendConfirmation),
  changePassword: forOwner(changeOwnerPassword),
  signOut: forOwner(signOutOwner),
  signOutEverywhere: forOwner(signOutOwnerEverywhere),
  openEmailApp: ({ phone }: StoreService) => phone.device.openEmailApp().catch(() => false),
  snoozePrompt: forOwner(snoozeOwnerPrompt),
})
