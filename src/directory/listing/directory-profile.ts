import { requireRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { businessToday } from '../../store/business-zone'
import { countActiveStores } from '../../store/locations'
import { ownSystemRole, type StoreService } from '../../store/store-service'
import type { Day } from '../../values/days'
import { type DirectoryStatus, directoryStatus } from '../push/push-status'
import { needsConsentRenewal } from './confirm-review'
import { type DirectoryListing, type LocationRow, listingOf } from './directory-listing'
import { directoryListingOwnerBlocker, requireProfileEdit } from './edit-rights'
import { type PendingPointProposal, pendingPointOf } from './pending-point'
import { proposeDirectoryListing } from './proposed-listing'

/** All that the page of a building's public profile shows. */
export interface DirectoryProfile {
  outletName: string
  businessName: string
  isWarehouse: boolean
  /** Then a building goes by its own name, too, and has its own address and phone. */
  hasSeveralOutlets: boolean
  /** As stored, or proposed from what the business is. */
  listing: DirectoryListing
  /** The stored one; `listing` may be changed on the page. */
  wasListed: boolean
  listedAt: string | null
  address: string
  /** Also shown where it has no other one for WhatsApp. */
  phone: string | null
  openingHoursJson: string | null
  mayChangeHours: boolean
  /** Why this person can't switch the listing on, if so. Switching it off is always possible. */
  switchOnBlocker: string | undefined
  mayChoosePrices: boolean
  /** It is shown under an older text: the owner is asked to look at it again. */
  needsReview: boolean
  pendingPoint: PendingPointProposal | undefined
  status: DirectoryStatus
  /** Where the business is: until then it may be closed. */
  today: Day
}

export async function directoryProfile(
  store: StoreService,
  locationId: string,
): Promise<DirectoryProfile> {
  requireProfileEdit(store, locationId)
  const status = await directoryStatus(store, locationId)
  const { db, session } = store
  const row = requireRow(db, 'locations', locationId, 'Outlet')
  const business = db.selectOne<Row<'business_profile'>>(
    'SELECT * FROM business_profile ORDER BY created_at, id LIMIT 1',
  )
  const hasSeveralOutlets = countActiveStores(db) >= 2
  const shared = hasSeveralOutlets ? undefined : business
  const isWarehouse = row.type === 'WAREHOUSE'
  const wasListed = row.public_listed === 1
  return {
    outletName: row.name,
    businessName: business?.name ?? '',
    isWarehouse,
    hasSeveralOutlets,
    listing: hasDirectoryData(row)
      ? listingOf(row)
      : proposeDirectoryListing(db, row, business?.business_type ?? null),
    wasListed,
    listedAt: row.public_listed_at,
    address: row.address ?? shared?.address ?? '',
    phone: row.phone || shared?.phone || null,
    openingHoursJson: row.opening_hours_json ?? business?.opening_hours_json ?? null,
    mayChangeHours: store.hasPermission('branches.manage'),
    switchOnBlocker: isWarehouse
      ? 'Outlet gudang tidak bisa ditampilkan di peta'
      : directoryListingOwnerBlocker(true, ownSystemRole(db, session.userId), wasListed),
    mayChoosePrices: store.hasPermission('catalog.manage'),
    needsReview: needsConsentRenewal(row),
    pendingPoint: pendingPointOf(db, row),
    status,
    today: businessToday(db),
  }
}

/** Whether anybody has described it yet, shown or not. */
export const hasDirectoryData = (row: LocationRow) =>
  row.public_listed === 1 ||
  [row.public_group, row.public_types_json, row.country_code, row.service_modes_json].some(
    (value) => value !== null,
  )
