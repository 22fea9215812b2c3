import { findRow } from '../../db/rows'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { canEditDirectoryProfile } from './edit-rights'
import { directoryListingStatus } from './listing-status'

/**
 * How a building stands on the map, beside its other data; null: there is nothing that this
 * person could change.
 */
export async function profileTile(store: StoreService, locationId: string) {
  const needsAccount = !store.cloud.isSample && (await store.cloud.needsToken())
  const row = findRow(store.db, 'locations', locationId)
  if (!row || row.archived_at || !canEditDirectoryProfile(store, locationId)) return null
  const isListed = row.public_listed === 1
  return {
    locationId,
    isListed,
    /** Nobody can see it before there is an owner's account. */
    isWaiting: isListed && needsAccount,
    status: directoryListingStatus(row, businessToday(store.db)),
  }
}
