/*
 * Adds, removes and reads the photos of a room type. The ids stand in a JSON list on the type,
 * which sets their order, while kos_photos holds a row for each and the phone holds the file. Rows
 * and list change in one transaction. The file is written before it and removed after it, so a
 * rollback does not leave a row whose file is already gone.
 */
import { nowIso } from '../../db/clock'
import { changeRow, findRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import type { StoreService } from '../../store/store-service'
import { AppError, notFound } from '../../values/app-error'
import { isText, readJsonList } from '../../values/json'
import { insertKosPhoto, kosPhotoPath, saveKosPhoto } from '../photos/kos-photos'
import { loadKosUnitType } from '../rooms/room-records'

export const MAX_TYPE_PHOTOS = 6

/** In the order in which they were added. */
export const typePhotoIds = ({ photo_ids_json }: Pick<Row<'kos_unit_types'>, 'photo_ids_json'>) =>
  readJsonList(photo_ids_json, 'kos_unit_types.photo_ids_json').filter(isText)

/** Also shown to people who look for a room, so it goes to the cloud and to the tenant link. */
export async function addTypePhoto(store: StoreService, typeId: string, picture: Uint8Array) {
  store.requirePermission('settings.manage')
  const { db } = store
  // The files are written first, then this callback runs. If it throws, saveKosPhoto takes the
  // files away again, so a refused seventh photo leaves nothing behind.
  return saveKosPhoto(store.phone.files, [picture], ([photo]) =>
    db.transaction(() => {
      // Read inside the transaction, so that the count and the new list start from what is stored
      // now and not from before the file was written.
      const type = loadKosUnitType(db, typeId)
      const ids = typePhotoIds(type)
      if (ids.length >= MAX_TYPE_PHOTOS) {
        throw new AppError('INVALID', `Paling banyak ${MAX_TYPE_PHOTOS} foto per jenis kamar`)
      }
      insertKosPhoto(db, photo!, {
        owner_type: 'UNIT_TYPE',
        owner_id: typeId,
        kind: 'UNIT_TYPE',
        cloud: 1,
        show_on_link: 1,
      })
      changeRow(db, 'kos_unit_types', type, { photo_ids_json: JSON.stringify([...ids, photo!.id]) })
      return photo!.id
    }),
  )
}

export async function removeTypePhoto(store: StoreService, typeId: string, photoId: string) {
  store.requirePermission('settings.manage')
  const { db } = store
  const wasRemoved = db.transaction(() => {
    // Unlike the loading in addTypePhoto, this also finds a deleted type, whose photos must still
    // be removable.
    const type = findRow(db, 'kos_unit_types', typeId)
    if (!type) throw notFound('Jenis kamar')
    const ids = typePhotoIds(type)
    const left = ids.filter((id) => id !== photoId)
    // An id that is not in the list leaves the type unwritten, so its version does not rise for
    // nothing.
    if (left.length < ids.length) {
      changeRow(db, 'kos_unit_types', type, { photo_ids_json: JSON.stringify(left) })
    }
    const photo = db.selectOne<Row<'kos_photos'>>(
      `SELECT * FROM kos_photos
       WHERE id = ? AND owner_type = 'UNIT_TYPE' AND owner_id = ? AND deleted_at IS NULL`,
      [photoId, typeId],
    )
    // Empty when the photo belongs to another type or is already deleted; the file then stays
    // untouched.
    return photo && changeRow(db, 'kos_photos', photo, { deleted_at: nowIso() })
  })
  if (wasRemoved) await store.phone.files.remove(kosPhotoPath(photoId))
}

/** null: the picture was taken on another phone. */
export async function readTypePhoto(store: StoreService, photoId: string) {
  const photo = store.db.selectOne(
    "SELECT 1 FROM kos_photos WHERE id = ? AND owner_type = 'UNIT_TYPE'",
    [photoId],
  )
  // The row is checked first, so the file of another kind of photo is not read by its id. The
  // result is null and not undefined, because TanStack Query does not accept undefined as data and
  // useTypePhoto takes it for still loading.
  return (photo && (await store.phone.files.read(kosPhotoPath(photoId)))) ?? null
}
