import { moduleCatalog } from '../../catalog/module-catalog'
import { isoUtc } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { changeRow } from '../../db/rows'
import type { Row, RowChanges } from '../../db/schema/tables'

const DAY_MS = 24 * 60 * 60 * 1000

/** When the photos may go of a parcel whose wait, or whose claim, ended at that time. */
export const photosPurgeAt = (endedAt: string) =>
  isoUtc(new Date(Date.parse(endedAt) + moduleCatalog.kos.packagePhotoDays * DAY_MS))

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
