import { moduleCatalog } from '../../catalog/module-catalog'
import { isoUtc, nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { changeRow } from '../../db/rows'
import type { Row, RowChanges } from '../../db/schema/tables'
import { DAY } from '../../store/periodic-work'
import { packageIdsWithOpenClaims } from './open-claims'

/** When the photos may go of a parcel whose wait, or whose claim, ended at that time. */
export const photosPurgeAt = (endedAt: string) =>
  isoUtc(new Date(Date.parse(endedAt) + moduleCatalog.kos.packagePhotoDays * DAY))

type PhotoChanges = Pick<RowChanges<'kos_photos'>, 'purge_at' | 'keep'>

/** `keep: 1` holds the photos whatever the date, as while a tenant misses the parcel. */
export function changePackagePhotos(db: LocalDb, packageId: string, changes: PhotoChanges) {
  const photos = db.select<Row<'kos_photos'>>(
    `SELECT * FROM kos_photos
     WHERE owner_type = 'PACKAGE' AND owner_id = ? AND deleted_at IS NULL`,
    [packageId],
  )
  for (const photo of photos) changeRow(db, 'kos_photos', photo, changes)
}

type FinishedPhoto = Row<'kos_photos'> & { ended_at: string | null }

/**
 * Brings the photos of finished parcels in line with what other phones and tenants told since. Those
 * whose time is over have left the phone already.
 */
export function refreshPackagePhotoRetention(db: LocalDb) {
  db.transaction(() => {
    const missed = packageIdsWithOpenClaims(db)
    const photos = db.select<FinishedPhoto>(
      `SELECT f.*, coalesce((
           SELECT max(at) FROM kos_package_logs
           WHERE package_id = p.id AND event IN ('DIAMBIL', 'DIBUANG', 'KLAIM_SELESAI')
             AND deleted_at IS NULL),
         p.picked_at) AS ended_at
       FROM kos_photos f JOIN kos_packages p ON p.id = f.owner_id AND p.deleted_at IS NULL
       WHERE f.owner_type = 'PACKAGE' AND f.deleted_at IS NULL
         AND p.status IN ('DIAMBIL', 'DIBUANG', 'HILANG')
         AND (f.purge_at IS NULL OR f.purge_at > ? OR f.keep = 1
           OR p.id IN (SELECT value FROM json_each(?)))`,
      [nowIso(), JSON.stringify([...missed])],
    )
    for (const photo of photos) {
      changeRow(db, 'kos_photos', photo, {
        purge_at: photo.ended_at && photosPurgeAt(photo.ended_at),
        keep: missed.has(photo.owner_id) ? 1 : 0,
      })
    }
  })
}
