import { moduleCatalog } from '../../catalog/module-catalog'
import { appClock, isoUtc } from '../../db/clock'
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow } from '../../db/rows'
import type { NewRow } from '../../db/schema/tables'
import type { Files } from '../../platform/files'
import { type PhotoFile, savePhotoFiles } from '../../platform/photo-files'
import type { StoreService } from '../../store/store-service'

export type { PhotoFile }

export const kosPhotoPath = (id: string) => `kos_photos/${id}.jpg`

/** The files of some pictures, or of none; `keep` stores their rows with `insertKosPhoto`. */
export const saveKosPhoto = <T>(
  files: Files,
  pictures: readonly Uint8Array[],
  keep: (photos: PhotoFile[]) => T | Promise<T>,
) => savePhotoFiles(files, kosPhotoPath, pictures, keep)

export type PhotoOwnerType =
  | 'UNIT_TYPE'
  | 'METER'
  | 'TICKET'
  | 'PACKAGE'
  | 'FACILITY'
  | 'EMERGENCY_INFO'
  | 'LEASE_DOC'
  | 'INSPECTION_ITEM'
  | 'SIGNATURE'

type PhotoOwner = Pick<NewRow<'kos_photos'>, 'owner_id' | 'kind' | 'cloud' | 'show_on_link'> & {
  owner_type: PhotoOwnerType
}

/** For a caller that has checked who may see such photos. null: taken on another phone. */
export async function readKosPhoto(
  { db, phone }: StoreService,
  ownerType: PhotoOwnerType,
  photoId: string,
) {
  const photo = db.selectOne(
    'SELECT 1 FROM kos_photos WHERE id = ? AND owner_type = ? AND deleted_at IS NULL',
    [photoId, ownerType],
  )
  return (photo && (await phone.files.read(kosPhotoPath(photoId)))) ?? null
}

/** Belongs in the transaction that stores what the photo shows. */
export function insertKosPhoto(db: LocalDb, file: PhotoFile, owner: PhotoOwner) {
  const row = newRow()
  insertRow(db, 'kos_photos', {
    ...row,
    taken_at: row.created_at,
    purge_at: owner.owner_type === 'METER' ? meterPhotoPurgeAt() : null,
    ...owner,
    ...file,
  })
}

/** Nobody argues about a meter reading after that many months. */
function meterPhotoPurgeAt() {
  const now = appClock()
  const month = now.getMonth() + moduleCatalog.kos.meterPhotoMonths
  return isoUtc(new Date(now.getFullYear(), month, now.getDate()))
}
