import { moduleCatalog } from '../../catalog/module-catalog'
import { setKosMode } from '../../kos/settings/kos-settings'
import type { AppContext } from '../../store/app-context'
import { hashPin } from '../../store/pin'
import { loadSession } from '../../store/session'
import { StoreService } from '../../store/store-service'
import { presetPreview } from '../business/business-preset'
import {
  checkNewStore,
  createStore,
  type NewStore,
  recordTermsAcceptance,
} from '../business/store-setup'
import { listLoginUsers, signIn } from './sign-in'

export const signInApi = (app: AppContext) => ({
  users: () => listLoginUsers(app.db),
  signIn: (userId: string, pin: string) => signIn(app, userId, pin),
  signOut: () => app.setUser(undefined),
  setupChoices: () => ({ kosModes: moduleCatalog.kos.modes, prepared: presetPreview }),
  createStore: async (typed: NewStore, kosMode: string) => {
    const store = checkNewStore(typed)
    const pinHash = await hashPin(store.pin)
    const owner = app.db.transaction(() => {
      const ownerId = createStore(app.db, store, pinHash)
      recordTermsAcceptance(app.db, ownerId, app.device.model)
      const session = loadSession(app.db, ownerId)
      setKosMode(new StoreService(app.db, session), kosMode)
      return session
    })
    app.setUser(owner)
  },
})
