import type { StoreService } from '../../store/store-service'
import { insertKosPhoto, readKosPhoto, saveKosPhoto } from '../photos/kos-photos'
import { loadKosLease } from '../tenancies/lease-records'

/**
 * Photos of the paper that a tenant signed before the house used this app, oldest first; null: this
 * person may not see them.
 */
export const oldContractPhotos = (store: StoreService, leaseId: string) =>
  store.hasPermission('services.manage')
    ? store.db
        .select<{ id: string }>(
          `SELECT id FROM kos_photos
           WHERE owner_type = 'LEASE_DOC' AND owner_id = ? AND deleted_at IS NULL
           ORDER BY taken_at, id`,
          [leaseId],
        )
        .map(({ id }) => id)
    : null

export async function addOldContractPhoto(
  store: StoreService,
  leaseId: string,
  picture: Uint8Array,
) {
  store.requirePermission('services.manage')
  const { db } = store
  return saveKosPhoto(store.phone.files, [picture], ([photo]) =>
    db.transaction(() => {
      loadKosLease(db, leaseId)
      insertKosPhoto(db, photo!, {
        owner_type: 'LEASE_DOC',
        owner_id: leaseId,
        kind: 'KONTRAK_LAMA',
        cloud: 1,
      })
      return photo!.id
    }),
  )
}

/** null: the picture was taken on another phone. */
export async function readOldContractPhoto(store: StoreService, photoId: string) {
  store.requirePermission('services.manage')
  return readKosPhoto(store, 'LEASE_DOC', photoId)
}
