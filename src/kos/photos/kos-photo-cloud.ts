/*
 * Tells the shared photo exchange how kos photos are chosen, stored and addressed, and marks those
 * that must go up. syncKosPhotos marks first and exchanges afterwards, so photos from before sync
 * was turned on are included in the same run. The cloud column carries the decision from one step
 * to the other.
 */
import type { LocalDb } from '../../db/local-db'
import { changeRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import type { AppContext } from '../../store/app-context'
import { loadSyncSettings } from '../../store/sync-settings'
import { type CloudPhotos, exchangePhotos } from '../../sync/photos/photo-pass'
import { kosPhotoPath, type PhotoOwnerType } from './kos-photos'

/**
 * METER and FACILITY are absent, so isWanted turns them down whatever their cloud column says.
 */
const sentTypes: PhotoOwnerType[] = [
  'UNIT_TYPE',
  'INSPECTION_ITEM',
  'LEASE_DOC',
  'SIGNATURE',
  'EMERGENCY_INFO',
  'PACKAGE',
  'TICKET',
]

const PATH = '/api/v1/photos/kos'

const kosPhotos: CloudPhotos<'kos_photos'> = {
  table: 'kos_photos',
  refusedKey: 'kos_photo_upload_skip',
  isWanted: ({ owner_type }) => sentTypes.some((type) => type === owner_type),
  filePath: kosPhotoPath,
  uploadPath: ({ id, owner_type }) =>
    `${owner_type === 'EMERGENCY_INFO' ? '/api/v1/kos/emergency-photos' : PATH}/${id}`,
  // Only the id is known here, so emergency photos share this path although they go up by another.
  deletePath: (id) => `${PATH}/${id}`,
}

export async function syncKosPhotos(app: AppContext) {
  if (loadSyncSettings(app.db).enabled) markKosPhotosForCloud(app.db)
  return exchangePhotos(app, kosPhotos)
}

/** What a tenant may have to be shown later goes to the cloud, also when sync came after the photo. */
export function markKosPhotosForCloud(db: LocalDb) {
  db.transaction(() => {
    const photos = db.select<Row<'kos_photos'>>(
      `SELECT * FROM kos_photos WHERE cloud = 0 AND deleted_at IS NULL
       AND (owner_type IN ('INSPECTION_ITEM', 'SIGNATURE')
         OR (owner_type = 'PACKAGE' AND kind = 'LABEL'))`,
    )
    // Marked rows no longer match the query, so a second run changes nothing.
    for (const photo of photos) changeRow(db, 'kos_photos', photo, { cloud: 1 })
  })
}
