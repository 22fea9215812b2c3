import { nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import type { Phone } from '../../platform/phone'
import { kosPhotoPath } from './kos-photos'

/**
 * Removes from this phone the pictures whose time is over or that another phone deleted; what is known
 * of them stays.
 */
export async function purgeExpiredKosPhotos({ db, phone }: { db: LocalDb; phone: Phone }) {
  const expired = db.select<{ id: string }>(
    'SELECT id FROM kos_photos WHERE (purge_at < ? AND keep = 0) OR deleted_at IS NOT NULL',
    [nowIso()],
  )
  if (expired.length === 0) return 0
  // Most of them went long ago.
  const paths = new Set(expired.map(({ id }) => kosPhotoPath(id)))
  let removed = 0
  for (const { name } of await phone.files.list('kos_photos')) {
    const path = `kos_photos/${name}`
    if (!paths.has(path)) continue
    await phone.files.remove(path)
    removed += 1
  }
  return removed
}
