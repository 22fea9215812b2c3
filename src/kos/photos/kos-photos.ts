import { moduleCatalog } from '../../catalog/module-catalog'
import { appClock, isoUtc } from '../../db/clock'
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow } from '../../db/rows'
import type { NewRow } from '../../db/schema/tables'
import type { Files } from '../../platform/files'
import { stripPhotoMetadata } from '../../platform/photo-metadata'
import { AppError } from '../../values/app-error'
import { sha256Hex } from '../../values/hash'

const MAX_BYTES = 8 * 1024 * 1024

export const kosPhotoPath = (id: string) => `kos_photos/${id}.jpg`

export type PhotoFile = Pick<NewRow<'kos_photos'>, 'id' | 'bytes' | 'sha256'>

/**
 * Writes the files of some pictures, or of none, without what the camera noted in them, and then has
 * `keep` store their rows with `insertKosPhoto`. When anything fails, no file stays.
 */
export async function saveKosPhoto<T>(
  files: Files,
  pictures: readonly Uint8Array[],
  keep: (photos: PhotoFile[]) => T | Promise<T>,
): Promise<T> {
  const photos = pictures.map(cleanPhoto).map((clean) => ({ id: newRow().id, clean }))
  try {
    for (const { id, clean } of photos) await files.write(kosPhotoPath(id), clean)
    return await keep(
      photos.map(({ id, clean }) => ({ id, bytes: clean.length, sha256: sha256Hex(clean) })),
    )
  } catch (error) {
    await Promise.allSettled(photos.map(({ id }) => files.remove(kosPhotoPath(id))))
    throw error
  }
}

function cleanPhoto(picture: Uint8Array) {
  if (picture.length === 0) throw new AppError('INVALID', 'Foto kosong')
  if (picture.length > MAX_BYTES) throw new AppError('INVALID', 'Foto terlalu besar (maks. 8 MB)')
  const clean = stripPhotoMetadata(picture)
  if (!clean) throw new AppError('INVALID', 'Gambar ini tidak bisa dibaca. Pilih gambar lain.')
  return clean
}

type PhotoOwner = Pick<NewRow<'kos_photos'>, 'owner_id' | 'kind' | 'cloud' | 'show_on_link'> & {
  owner_type:
    | 'UNIT_TYPE'
    | 'METER'
    | 'TICKET'
    | 'PACKAGE'
    | 'FACILITY'
    | 'EMERGENCY_INFO'
    | 'LEASE_DOC'
    | 'INSPECTION_ITEM'
    | 'SIGNATURE'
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
