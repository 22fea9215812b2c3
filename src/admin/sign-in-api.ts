/*
 * Binds sign-in, sign-out and the setup of a new store to one app context. Setting up checks the
 * typed data, writes the store in one transaction and then signs its owner in.
 */
import type { AppContext } from '../app/app-context'
import { moduleCatalog } from '../app/catalog/module-catalog'
import { setKosMode } from '../kos/home/kos-settings'
import { presetPreview } from './business-preset'
import { hashPin } from './pin'
import { loadSession } from './session'
import { listLoginUsers, signIn } from './sign-in'
import { StoreService } from './store-service'
import { checkNewStore, createStore, type NewStore, recordTermsAcceptance } from './store-setup'

export const signInApi = (app: AppContext) => ({
  users: () => listLoginUsers(app.db),
  signIn: (userId: string, pin: string) => signIn(app, userId, pin),
  signOut: () => app.setUser(undefined),
  setupChoices: () => ({ kosModes: moduleCatalog.kos.modes, prepared: presetPreview }),
  createStore: async (typed: NewStore, kosMode: string) => {
    const store = checkNewStore(typed)
    // Hashing is awaited before the transaction, whose callback runs without any await.
    const pinHash = await hashPin(store.pin)
    const owner = app.db.transaction(() => {
      const ownerId = createStore(app.db, store, pinHash)
      recordTermsAcceptance(app.db, ownerId, app.device.model)
      const session = loadSession(app.db, ownerId)
      setKosMode(new StoreService(app.db, session), kosMode)
      return session
    })
    // Comes after the transaction, so an error inside it leaves the current user unchanged.
    app.setUser(owner)
  },
})
