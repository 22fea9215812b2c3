/*
 * Makes the export archive, keeps it in a folder on the phone and returns the opened file for
 * sharing. The permission is checked before any data is read. The bundle, its read-me and the file
 * name share one clock reading, and the audit entry follows the write, so it names an archive that
 * was stored.
 */
import { appClock } from '../../db/clock'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { buildExportBundle } from './export-bundle'

/**
 * Removed as a whole at each export, so nothing else may be kept in it.
 */
const FOLDER = 'ekspor'

/** "dravio-data-kos-melati-20260315-1430.zip" */
export function exportFileName(storeName: string | null, now: Date) {
  // Months count from 0, hence the + 1 below; padding turns 5 March, 04:05 into 0305-0405.
  const two = (value: number) => String(value).padStart(2, '0')
  const slug = (storeName ?? '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, 40)
  const day = `${now.getFullYear()}${two(now.getMonth() + 1)}${two(now.getDate())}`
  return `dravio-data-${slug || 'usaha'}-${day}-${two(now.getHours())}${two(now.getMinutes())}.zip`
}

/** All that the owner may take away, as one file for the share sheet; the one before is deleted. */
export async function exportAllData(store: StoreService) {
  store.requirePermission('backup.manage')
  const { db, phone } = store
  const storeName =
    db.selectOne<{ name: string }>('SELECT name FROM business_profile LIMIT 1')?.name ?? null
  const now = appClock()
  const { zip, tables, rows } = await buildExportBundle(db, now, storeName)
  const name = exportFileName(storeName, now)
  // Deleted only after the new bundle is built: if building fails, the earlier archive is still
  // there.
  await phone.files.remove(FOLDER)
  await phone.files.write(`${FOLDER}/${name}`, zip)
  db.transaction(() =>
    writeAudit(store, 'EXPORT_ALL_DATA', 'system', null, { file: name, tables, rows }),
  )
  const content = (await phone.files.open(`${FOLDER}/${name}`))!
  return { name, type: 'application/zip', content }
}
