/*
 * Puts a check of the caller's role in front of the owner account services and hands them out as
 * one object. One wrapper demands a store and its owner's session, the other asks for the owner
 * just when a store is set up. Both check before the service starts, so a refusal is thrown at the
 * call itself, not as a rejected promise. The view needs no wrapper: it answers staff with
 * isOffered false and no account.
 */
import type { AppContext } from '../../store/app-context'
import { isStoreSetUp } from '../../store/first-screen'
import type { OpenStore, StoreService } from '../../store/store-service'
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

/**
 * Staff share the phone with its owner, but not the account. On a phone without a store nobody has
 * signed in yet: there the account leads to the store of the owner's other phones.
 */
const forOwner =
  <Args extends unknown[], Result>(service: (store: OpenStore, ...args: Args) => Result) =>
  (app: AppContext, ...args: Args): Result => {
    if (isStoreSetUp(app.db)) requireOwner(app.store())
    return service(app, ...args)
  }

const inStore =
  <Args extends unknown[], Result>(service: (store: StoreService, ...args: Args) => Result) =>
  (app: AppContext, ...args: Args): Result => {
    // Fetched without asking isStoreSetUp first: these services work on the store and its session,
    // as newOwnerStart does when it falls back on session.name.
    const store = app.store()
    requireOwner(store)
    return service(store, ...args)
  }

function requireOwner({ session }: StoreService) {
  if (session.systemRole !== 'OWNER') {
    throw new AppError('FORBIDDEN', 'Hanya pemilik yang bisa membuka akun pemilik')
  }
}

export const ownerAccountApi = {
  view: ownerAccountView,
  newOwnerStart: inStore(newOwnerStart),
  signIn: forOwner(signInOwner),
  register: inStore(registerOwner),
  sendPasswordLink: forOwner(sendPasswordLink),
  refresh: forOwner(refreshOwner),
  changeEmail: forOwner(changeOwnerEmail),
  resendConfirmation: forOwner(resendConfirmation),
  changePassword: forOwner(changeOwnerPassword),
  signOut: forOwner(signOutOwner),
  signOutEverywhere: forOwner(signOutOwnerEverywhere),
  openEmailApp: ({ phone }: AppContext) => phone.device.openEmailApp().catch(() => false),
  snoozePrompt: inStore(snoozeOwnerPrompt),
}
