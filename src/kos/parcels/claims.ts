/*
 * Opens a claim on a parcel and settles it. An open claim puts a note on the parcel and holds its
 * photos; settling clears the note, lets the photos go and records the result in the parcel's log
 * and the audit. A parcel that went to the wrong person is also put back to waiting under its
 * right owner. Each of the two runs in one transaction, so a refusal halfway leaves nothing
 * written.
 */
import { moduleCatalog } from '../../catalog/module-catalog'
import { nextEntryAt } from '../../db/entry-time'
import type { Row } from '../../db/schema/tables'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { ownerColumns, ownerOf } from './change-recipient'
import { packageClaimIsOpen } from './open-claims'
import { isWaiting } from './parcel-age'
import { addPackageLog, loadPackage, updatePackageRow } from './parcel-records'
import { changePackagePhotos, photosPurgeAt } from './photo-retention'
import { currentOccupants, matchPackageRecipient } from './recipients'

const CLAIM_NOTE = 'Disampaikan langsung ke petugas'

/** A tenant says that their parcel isn't there; its photos stay until that is settled. */
export function recordPackageClaim(store: StoreService, packageId: string) {
  store.requirePermission('services.operate')
  const { db } = store
  db.transaction(() => {
    loadPackage(store, packageId)
    // One open claim at a time, so that settling has a single one to close.
    if (packageClaimIsOpen(db, packageId)) {
      throw new AppError('INVALID', 'Klaim paket ini masih terbuka')
    }
    updatePackageRow(db, packageId, { claim_note: CLAIM_NOTE })
    addPackageLog(store, packageId, 'KLAIM', { note: CLAIM_NOTE, by: 'PETUGAS' })
    // Holds the photos until resolvePackageClaim sets keep back to 0.
    changePackagePhotos(db, packageId, { keep: 1 })
  })
}

/** `unitId`: where a parcel belongs that went to the wrong person. */
export function resolvePackageClaim(
  store: StoreService,
  packageId: string,
  result: string,
  unitId?: string,
) {
  store.requirePermission('services.manage')
  const { db } = store
  db.transaction(() => {
    // The row as it was before settling: its old owner goes into the log, and its old status
    // decides below whether the parcel is finished.
    const { row } = loadPackage(store, packageId)
    if (!packageClaimIsOpen(db, packageId)) {
      throw new AppError('INVALID', 'Tidak ada klaim terbuka untuk paket ini')
    }
    // An unknown result would match none of the cases below and still close the claim, so it is
    // refused first.
    if (!moduleCatalog.kos.packageClaimResults.some(({ code }) => code === result)) {
      throw new AppError('INVALID', 'Pilih hasil klaim')
    }
    // One time for both log entries and for the start of the photos' remaining days.
    const now = nextEntryAt(db, 'kos_package_logs', packageId)
    const changes = result === 'TERTUKAR' ? returnToWaiting(store, row, unitId, now) : {}
    // Whatever was finished has its photos for as long again as after a pickup.
    const isOver = result === 'HILANG' || (result === 'DITEMUKAN' && !isWaiting(row.status))
    // DITEMUKAN for a parcel already picked up sets a purge date; for one still waiting it gives
    // null, as TERTUKAR does, since the parcel has yet to be fetched.
    const purgeAt = isOver ? photosPurgeAt(now) : null
    updatePackageRow(db, packageId, {
      ...changes,
      ...(result === 'HILANG' && { status: result }),
      claim_note: null,
      photo_purge_at: purgeAt,
    })
    addPackageLog(store, packageId, 'KLAIM_SELESAI', { result, note: null }, now)
    changePackagePhotos(db, packageId, { keep: 0, purge_at: purgeAt })
    writeAudit(store, 'KOS_PACKAGE_CLAIM', 'kos_packages', packageId, { result })
  })
}

/** For the people of the right room, as if nobody had fetched it. */
function returnToWaiting(
  store: StoreService,
  parcel: Row<'kos_packages'>,
  unitId: string | undefined,
  now: string,
) {
  const { db } = store
  // Only TERTUKAR gets here, so the other results need no room.
  if (!unitId) throw new AppError('INVALID', 'Pilih penerima yang benar')
  const match = matchPackageRecipient({ unitId }, currentOccupants(db))
  const to = { unitId: match.unitId, customerId: match.customerId }
  const detail = { from: ownerOf(parcel), to, claim: true }
  // Comes before the columns, since its id yields the new pickup code when the room changes.
  const entryId = addPackageLog(store, parcel.id, 'UBAH_PENERIMA', detail, now)
  return {
    ...ownerColumns(db, parcel, match, entryId),
    status: 'MENUNGGU',
    code_fails: 0,
    handed_by: null,
    picked_by_name: null,
    picked_proof: null,
    picked_proof_photo_id: null,
    picked_at: null,
  }
}
