import { moduleCatalog } from '../../catalog/module-catalog'
import type { DirectoryListing } from '../../directory/listing/directory-listing'
import { takeZoneOfBuildings, takeZoneOfPhone } from '../../kos/settings/house-zone'
import { setKosMode } from '../../kos/settings/kos-settings'
import type { AppContext } from '../../store/app-context'
import { hashPin } from '../../store/pin'
import { loadSession } from '../../store/session'
import { StoreService } from '../../store/store-service'
import { upgradeRoles } from '../staff/role-upgrades'
import { presetPreview } from './business-preset'
import { checkNewStore, createStore, type NewStore, recordTermsAcceptance } from './store-setup'

export const setupChoices = () => ({ kosModes: moduleCatalog.kos.modes, prepared: presetPreview })

/**
 * The first store of this phone, with its owner signed in. With a listing it gives what became of
 * that; what hinders it doesn't hinder the store.
 */
export async function createOwnStore(
  app: AppContext,
  typed: NewStore,
  kosMode: string,
  listing?: DirectoryListing,
): Promise<string | undefined> {
  const store = checkNewStore(typed)
  // On a new phone all code comes over the network: one after the other, each would be waited for.
  import('../../kos/home/api').catch(() => {}) // told when the home asks
  const [pinHash, { dropLeftJoin }, setupListing] = await Promise.all([
    hashPin(store.pin),
    import('../../sync/membership/left-join'),
    listing && import('../../directory/listing/setup-listing'),
  ])
  const owner = app.db.transaction(() => {
    dropLeftJoin(app)
    const ownerId = createStore(app.db, store, pinHash)
    // Not at the next start: it would give back what the owner takes from a role today.
    upgradeRoles(app.db, (error) => {
      throw error
    })
    recordTermsAcceptance(app.db, ownerId, app.device.model)
    const session = loadSession(app.db, ownerId)
    setKosMode(new StoreService(app, session), kosMode)
    return session
  })
  app.setUser(owner)
  const created = new StoreService(app, owner)
  let listed: string | undefined
  if (listing && setupListing) {
    listed = await setupListing.saveSetupListing(created, listing, store.address)
    takeZoneOfBuildings(created)
  }
  takeZoneOfPhone(created)
  return listed
}
