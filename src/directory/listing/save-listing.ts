/*
 * Saves the public listing of a building and records the change. `saveDirectoryListing` checks the
 * rights, then who may switch the listing on, then the fields, and only after that writes the row.
 * A real change also gets a log entry and marks the profile as due for a push, all in one
 * transaction. `saveDirectoryProfile` wraps this for the page and adapts the message when several
 * fields are wrong. `requireValidListing` and `auditProfile` also serve the decision on a proposed
 * point.
 */
import { directoryCatalog } from '../../catalog/directory-catalog'
import { nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { changeRow, requireRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import { businessProfile } from '../../store/business-profile'
import { countActiveStores } from '../../store/locations'
import { ownSystemRole, type StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { markPublicProfileDue } from '../push/push-state'
import {
  type DirectoryListing,
  type LocationRow,
  listingColumns,
  listingForAudit,
  listingOf,
} from './directory-listing'
import { directoryListingOwnerBlocker, requireProfileEdit } from './edit-rights'
import { MissingFieldsError, validateDirectoryListing } from './listing-rules'

/** The text that the owner agrees to by switching the listing on. */
export const CONSENT_VERSION = 2

const ADDRESS_MAX = 300

/**
 * Says whether anything changed. Without an address the stored one stays; all that is wrong comes as
 * one `MissingFieldsError`.
 */
export function saveDirectoryListing(
  store: StoreService,
  locationId: string,
  listing: DirectoryListing,
  address?: string,
): boolean {
  requireProfileEdit(store, locationId)
  return store.db.transaction(() => {
    const row = requireRow(store.db, 'locations', locationId, 'Outlet')
    const wasListed = row.public_listed === 1
    const role = ownSystemRole(store.db, store.session.userId)
    // Needs the state before the save: a manager may keep a listed building listed, but may not
    // switch on one that is off.
    const blocker = directoryListingOwnerBlocker(listing.listed, role, wasListed)
    if (blocker) throw new AppError('FORBIDDEN', blocker)
    requireValidListing(listing, row)
    // An address left out is not touched, while a blank one clears the column. A listed building
    // keeps its own phone and takes that of the business only if it has none.
    const changes = {
      ...listingColumns(listing),
      ...(address !== undefined && { address: readAddress(address) }),
      ...(listing.listed && { phone: row.phone || phoneOfOnlyBuilding(store.db) }),
      ...listingStamps(store, listing.listed, wasListed),
    }
    // Saving the same values again ends here, without a log entry or a push.
    if (!changeRow(store.db, 'locations', row, changes)) return false
    // The state after the save is put together from the old row and the changes, so `row` must
    // still hold the values from before.
    auditListing(store, row, { ...row, ...changes }, address !== undefined)
    markPublicProfileDue(store.db)
    return true
  })
}

/**
 * The type comes from the stored row and not from the listing, as the rules differ by kind of
 * building: a warehouse cannot be listed.
 */
export function requireValidListing(listing: DirectoryListing, { type }: LocationRow) {
  const issues = validateDirectoryListing(listing, type)
  if (issues.length > 0) throw new MissingFieldsError(issues)
}

/** The set-up asks for one number, that of the business, and the map hears of buildings alone. */
const phoneOfOnlyBuilding = (db: LocalDb) =>
  countActiveStores(db) === 1 ? businessProfile(db).phone : null

function readAddress(typed: string) {
  const address = typed.trim()
  // The length counts after trimming: 300 characters pass and 301 do not. An address of spaces
  // alone becomes null.
  if (address.length <= ADDRESS_MAX) return address || null
  const message = `Alamat maksimal ${ADDRESS_MAX} huruf`
  throw new MissingFieldsError([{ field: 'address', code: 'TOO_LONG', message }])
}

/** Who switched it on, and when; nothing while it stays as it is. */
function listingStamps({ session }: StoreService, isListed: boolean, wasListed: boolean) {
  // The consent version is left out, so the row still tells which text was last agreed to.
  if (!isListed) return { public_listed_at: null, public_listed_by: null }
  // Editing a listed building must not change who switched it on or when, nor count as agreement
  // to a newer text.
  if (wasListed) return {}
  return {
    public_listed_at: nowIso(),
    public_listed_by: session.userId,
    public_consent_version: CONSENT_VERSION,
  }
}

function auditListing(
  store: StoreService,
  before: LocationRow,
  after: LocationRow,
  withAddress: boolean,
) {
  // The address appears in the log only if the caller passed one. Both copies follow the same
  // rule, so they can be compared.
  const copyOf = (row: LocationRow) => ({
    ...listingForAudit(listingOf(row)),
    ...(withAddress && { address: row.address }),
  })
  // The note is reserved for switching on or off; for other edits it is null, and the two copies
  // show what changed.
  const isSwitched = after.public_listed !== before.public_listed
  const note = isSwitched
    ? `Tampil di peta ${after.public_listed === 1 ? 'dinyalakan' : 'dimatikan'}`
    : null
  auditProfile(store, before.id, copyOf(after), { before: copyOf(before), note })
}

const { auditAction } = directoryCatalog.storeCategories

export const auditProfile = (
  store: StoreService,
  locationId: string,
  after: object,
  extras: { before: object; note: string | null },
) => writeAudit(store, auditAction, 'locations', locationId, after, extras)

/** "Simpan" on the profile's page, which marks every field at once. */
export function saveDirectoryProfile(
  store: StoreService,
  locationId: string,
  listing: DirectoryListing,
  address: string,
): boolean {
  try {
    return saveDirectoryListing(store, locationId, listing, address)
  } catch (error) {
    // One problem keeps its own message, while two become `Periksa 2 isian yang ditandai merah`.
    // The same error is thrown on, so its issues still reach the page for marking the fields.
    if (error instanceof MissingFieldsError && error.issues.length > 1) {
      error.message = `Periksa ${error.issues.length} isian yang ditandai merah`
    }
    throw error
  }
}
