import { findRow } from '../../db/rows'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { canEditDirectoryProfile } from './edit-rights'
import { directoryListingStatus } from './listing-status'

/**
 * How a building stands on the map, beside its other data; undefined: there is nothing that this
 * person could change.
 */
export function profileTile(store: StoreService, locationId: string) {
  const row = findRow(store.db, 'locations', locationId)
  if (!row || row.archived_at || !canEditDirectoryProfile(store, locationId)) return undefined
  return {
    locationId,
    isListed: row.public_listed === 1,
    status: directoryListingStatus(row, businessToday(store.db)),
  }
}
