/*
 * Reads the location that staff proposed for a building and lets somebody with edit rights take it
 * or throw it away. The proposal lives in the `pending_point_` columns of the location's own row,
 * apart from the point that counts. A decision reads the row, compares the proposal with the one
 * that was looked at, clears it and, if taken, copies it into the listing's columns. Row, log
 * entry and push mark change in one transaction, so a refusal leaves the proposal waiting.
 */
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow, requireRow } from '../../db/rows'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { markPublicProfileDue } from '../push/push-state'
import {
  type DirectoryListing,
  type LocationRow,
  listingColumns,
  listingForAudit,
  listingOf,
  roundPointForAudit,
} from './directory-listing'
import { requireProfileEdit } from './edit-rights'
import { auditProfile, requireValidListing } from './save-listing'

/** Where staff say that the building stands; it counts once somebody in charge has taken it. */
export interface PendingPointProposal {
  locationId: string
  outletName: string
  /** In degrees times 1,000,000. */
  latitudeE6: number
  longitudeE6: number
  /** In metres. */
  accuracyM: number
  proposedBy: string | null
  proposerName: string
  /** '': unknown. */
  proposedAt: string
}

export function pendingPointOf(db: LocalDb, row: LocationRow): PendingPointProposal | undefined {
  const { pending_point_lat_e6: latitudeE6, pending_point_lng_e6: longitudeE6 } = row
  // Both coordinates must be there, otherwise there is no proposal at all. Testing for integers
  // instead of truth keeps 0 a valid coordinate.
  if (!Number.isInteger(latitudeE6) || !Number.isInteger(longitudeE6)) return undefined
  return {
    locationId: row.id,
    outletName: row.name,
    latitudeE6: latitudeE6!,
    longitudeE6: longitudeE6!,
    accuracyM: row.pending_point_accuracy_m ?? 0,
    proposedBy: row.pending_point_by,
    proposerName: findRow(db, 'users', row.pending_point_by)?.name || 'Staf',
    proposedAt: row.pending_point_at ?? '',
  }
}

/**
 * All five columns are cleared together, so nothing of an old proposal, such as its accuracy, can
 * be mixed with a later one.
 */
const noPendingPoint = {
  pending_point_lat_e6: null,
  pending_point_lng_e6: null,
  pending_point_accuracy_m: null,
  pending_point_by: null,
  pending_point_at: null,
}

/** `proposedAt` is that of the point which was looked at: another may have come in the meantime. */
export function decidePendingPoint(
  store: StoreService,
  locationId: string,
  { take, proposedAt }: { take: boolean; proposedAt: string },
) {
  requireProfileEdit(store, locationId)
  const { db } = store
  db.transaction(() => {
    // Read within the transaction, so that the check of the time and the write below concern the
    // same state of the row.
    const row = requireRow(db, 'locations', locationId, 'Outlet')
    const proposal = pendingPointOf(db, row)
    if (!proposal) {
      throw new AppError('NOT_FOUND', 'Tidak ada titik lokasi yang menunggu persetujuan')
    }
    // Compared as exact text. If a point of 09:00 was on the screen and one of 09:05 has replaced
    // it, neither taking nor rejecting goes through.
    if (proposal.proposedAt !== proposedAt) {
      throw new AppError(
        'CONFLICT',
        'Ada titik lokasi baru yang dikirim. Periksa lagi sebelum memutuskan',
      )
    }
    const before = listingOf(row)
    const after = take ? withApprovedPoint(before, proposal) : before
    // Only a taken point has to pass the rules. A rejected one can thus be cleared even when the
    // listing itself would not pass them.
    if (take) requireValidListing(after, row)
    // When `take` is false the spread adds nothing, so only the proposal is cleared.
    changeRow(db, 'locations', row, { ...noPendingPoint, ...(take && pointColumns(after)) })
    auditDecision(store, proposal, { take, before, after })
    // A rejected point changes nothing that the public sees, so no push is needed for it.
    if (take) markPublicProfileDue(db)
  })
}

/**
 * The rest of the listing stays as stored. The accuracy becomes whole metres, with halves going
 * up: 12.5 gives 13 and 12.4 gives 12.
 */
const withApprovedPoint = (
  listing: DirectoryListing,
  { latitudeE6, longitudeE6, accuracyM }: PendingPointProposal,
): DirectoryListing => ({
  ...listing,
  latitudeE6,
  longitudeE6,
  locationSource: 'GPS',
  locationAccuracyM: Math.floor(accuracyM + 0.5),
})

/**
 * Picks the four columns of the point, so that taking it does not write the listing's other
 * columns again.
 */
function pointColumns(listing: DirectoryListing) {
  const { latitude_e6, longitude_e6, location_source, location_accuracy_m } =
    listingColumns(listing)
  return { latitude_e6, longitude_e6, location_source, location_accuracy_m }
}

function auditDecision(
  store: StoreService,
  {
    locationId,
    latitudeE6,
    longitudeE6,
    accuracyM,
    proposedBy,
    proposerName,
  }: PendingPointProposal,
  { take, before, after }: { take: boolean; before: DirectoryListing; after: DirectoryListing },
) {
  // The log gets rounded coordinates here too, since the exact place should not be readable from
  // it through the proposal.
  const pendingPoint = {
    latitudeE6: roundPointForAudit(latitudeE6),
    longitudeE6: roundPointForAudit(longitudeE6),
    accuracyM,
    by: proposedBy,
  }
  auditProfile(
    store,
    locationId,
    { ...listingForAudit(after), pendingPoint: null },
    {
      before: { ...listingForAudit(before), pendingPoint },
      note: `Titik lokasi dari ${proposerName} ${take ? 'disetujui' : 'ditolak'}`,
    },
  )
}
