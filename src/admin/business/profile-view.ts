/*
 * Gathers what the profile screen needs, for users with the settings permission only: the form
 * values, the invite line and the location whose public profile can be opened.
 */
import type { LocalDb } from '../../db/local-db'
import { findRow } from '../../db/rows'
import { profileForm } from '../../store/business-profile'
import { countActiveStores, singleOrCurrentLocationId } from '../../store/locations'
import type { StoreService } from '../../store/store-service'
import { inviteLineView } from './invite-line'

export function profileView(store: StoreService) {
  store.requirePermission('settings.manage')
  return {
    form: profileForm(store.db),
    inviteLine: inviteLineView(store),
    /** The building whose public profile is offered here. */
    outlet: outletOf(store.db),
  }
}

function outletOf(db: LocalDb) {
  const outlet = findRow(db, 'locations', singleOrCurrentLocationId(db))
  if (!outlet) return undefined
  // The name is given only from two active stores on; with one, lead is undefined.
  return { id: outlet.id, lead: countActiveStores(db) >= 2 ? `Outlet ${outlet.name}` : undefined }
}
