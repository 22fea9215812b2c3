/*
 * Checks the right to back up, reads the clock and the business name, has the bundle built, then
 * logs the export and returns a delivery for sharing. One clock reading serves both the bundle and
 * the file name, so the two agree.
 */
import { appClock } from '../../db/clock'
import type { Delivery } from '../../printing/delivery'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { clockText, localDay } from '../../values/days'
import { appIdentity } from '../../values/identity'
import { buildExportBundle } from './export-bundle'

/** One archive of everything, for the share sheet. */
export async function exportAllData(store: StoreService): Promise<Delivery> {
  store.requirePermission('backup.manage')
  const { db } = store
  const now = appClock()
  // A missing profile row and a row with a null name both end as null.
  const storeName =
    db.selectOne<{ name: string | null }>('SELECT name FROM business_profile LIMIT 1')?.name ?? null
  const { bytes, tables, rows } = await buildExportBundle(db, now, storeName)
  const name = exportFileName(storeName, now)
  // Logged only once the bundle is built, so a failed build leaves no entry.
  db.transaction(() =>
    writeAudit(store, 'EXPORT_ALL_DATA', 'system', null, { file: name, tables, rows }),
  )
  return {
    subject: `Data ${appIdentity.productName}`,
    file: { name, type: 'application/zip', content: bytes },
  }
}

export function exportFileName(storeName: string | null, now: Date) {
  // Runs of other characters collapse into one hyphen, so trimming one at each end is enough: "Kos
  // Melati (Pusat)!" becomes kos-melati-pusat- and then kos-melati-pusat.
  const slug = (storeName ?? '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, 40)
  const day = localDay(now).replaceAll('-', '')
  return `dravio-data-${slug || 'usaha'}-${day}-${clockText(now, ':').replace(':', '')}.zip`
}
