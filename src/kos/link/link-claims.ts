/*
 * Plans what comes of a tenant's claim about a parcel: a log entry on the parcel if its row is on
 * this phone, or an item for people if the row is unknown or deleted. Planning only reads; rows
 * change once the returned write runs.
 */
import type { LocalDb } from '../../db/local-db'
import { findRow, insertRow } from '../../db/rows'
import { sharedIds } from '../../db/shared-ids'
import { textOrNull } from '../../values/json'
import { type LinkRequest, publicTextOf } from '../link-requests/link-requests'
import { changePackagePhotos } from '../parcels/photo-retention'
import type { LinkPlan } from './link-plan'

const MAX_NOTE = 300

/** A tenant misses a parcel. One that nobody here has seen is for people to look for. */
export function planParcelClaim(db: LocalDb, { id, at, payload }: LinkRequest): LinkPlan {
  const parcel = findRow(db, 'kos_packages', textOrNull(payload.packageId))
  if (!parcel || parcel.deleted_at) return { item: 'KLAIM_PAKET' }
  // Derived from the request id, so planning the same request again finds this log and skips it
  // instead of logging the claim twice.
  const logId = sharedIds.linkParcelClaim(id)
  if (findRow(db, 'kos_package_logs', logId)) return { skipped: 'ALREADY' }
  return {
    write() {
      insertRow(db, 'kos_package_logs', {
        id: logId,
        package_id: parcel.id,
        event: 'KLAIM',
        detail_json: JSON.stringify({
          note: publicTextOf(payload.note, MAX_NOTE),
          awb: publicTextOf(payload.awb, MAX_NOTE),
          by: 'TAUTAN',
          request: id,
        }),
        at,
        created_at: at,
        updated_at: at,
      })
      changePackagePhotos(db, parcel.id, { keep: 1 })
    },
  }
}
