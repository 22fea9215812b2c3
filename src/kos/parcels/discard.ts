/*
 * Records that a waiting parcel of food was thrown away, with a photo as proof. The rules are
 * checked before the photo is stored and again inside the transaction that writes the photo's row,
 * the parcel, its log and the purge date. The proof goes into the same columns that a pickup
 * fills, so picked_at here is the time of discarding.
 */
import { nextEntryAt } from '../../db/entry-time'
import type { Row } from '../../db/schema/tables'
import { businessZone } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { insertKosPhoto, saveKosPhoto } from '../photos/kos-photos'
import { isFood, packageAgeState, packageSettings } from './parcel-age'
import { addPackageLog, loadPackage, updatePackageRow } from './parcel-records'
import { changePackagePhotos, photosPurgeAt } from './photo-retention'
import { NOT_WAITING_TEXT } from './pickup-code'

/** Food that nobody fetched is thrown away; the photo shows what became of it. */
export async function discardPackage(store: StoreService, packageId: string, photo: Uint8Array) {
  store.requirePermission('services.operate')
  const { db, session } = store
  const check = () => checkDiscard(store, loadPackage(store, packageId).row)
  // Refuses early, before a file is written for nothing.
  check()
  if (photo.length === 0) throw new AppError('INVALID', 'Foto wajib')
  await saveKosPhoto(store.phone.files, [photo], ([file]) =>
    db.transaction(() => {
      // Storing the photo takes time, and meanwhile the parcel may have been handed out; this
      // check loads the row afresh.
      check()
      // The same time goes into the log entry and picked_at, and the purge date is counted from
      // it.
      const now = nextEntryAt(db, 'kos_package_logs', packageId)
      const purgeAt = photosPurgeAt(now)
      const owner = { owner_type: 'PACKAGE', owner_id: packageId } as const
      insertKosPhoto(db, file!, { ...owner, kind: 'DIBUANG' })
      updatePackageRow(db, packageId, {
        status: 'DIBUANG',
        handed_by: session.userId,
        picked_proof_photo_id: file!.id,
        picked_at: now,
        photo_purge_at: purgeAt,
      })
      addPackageLog(store, packageId, 'DIBUANG', { photo: file!.id }, now)
      changePackagePhotos(db, packageId, { purge_at: purgeAt })
    }),
  )
}

/**
 * Throws at the first rule that fails, so the order decides which text the person sees.
 */
function checkDiscard({ db }: StoreService, parcel: Row<'kos_packages'>) {
  const refuse = (text: string) => {
    throw new AppError('INVALID', text)
  }
  // Only this one status will do: a parcel locked as TERKUNCI can't be discarded either.
  if (parcel.status !== 'MENUNGGU') refuse(NOT_WAITING_TEXT)
  if (!isFood(parcel.kind)) refuse('Hanya makanan & minuman yang boleh dibuang')
  // Being food is not enough; the age is judged by the house's parcel settings and in the zone of
  // the business.
  if (!packageAgeState(parcel, packageSettings(db), businessZone(db)).canDiscard) {
    refuse('Belum lewat batas simpan')
  }
}
