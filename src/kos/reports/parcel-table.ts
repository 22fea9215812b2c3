/*
 * Tells for each kind of parcel how many came in a span and how many were picked up, thrown away
 * or lost, with the average wait of those picked up. One query reads the parcels by the moment
 * they came; the counting happens in memory, and the average is worked out by the same function
 * that serves the tickets.
 */
import { labelOf, moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import { groupBy } from '../../values/group-by'
import type { ReportSpan } from './report-span'
import { durationText, type ReportTable } from './report-table'
import { averageMinutes } from './ticket-tables'

interface Parcel {
  kind: string
  status: string
  createdAt: string
  pickedAt: string | null
  /** A tenant said that it was not there. */
  wasClaimed: 0 | 1
}

/** What came in these days, and what became of it. */
export function parcelTable(db: LocalDb, { start, end }: ReportSpan): ReportTable {
  // The end is excluded, so a parcel that comes exactly at the border falls in one span only.
  // EXISTS keeps a parcel with two claims as one row, where a join would give two.
  const parcels = db.select<Parcel>(
    `SELECT kind, status, created_at AS createdAt, picked_at AS pickedAt,
       EXISTS (SELECT 1 FROM kos_package_logs l
         WHERE l.package_id = p.id AND l.event = 'KLAIM' AND l.deleted_at IS NULL) AS wasClaimed
     FROM kos_packages p
     WHERE created_at >= ? AND created_at < ? AND deleted_at IS NULL ORDER BY created_at, id`,
    [start, end],
  )
  const claims = parcels.filter(({ wasClaimed }) => wasClaimed).length
  return {
    title: 'Paket masuk',
    headers: ['Jenis', 'Masuk', 'Diambil', 'Dibuang', 'Hilang', 'Menunggu rata-rata'],
    rows: [...groupBy(parcels, ({ kind }) => kind)].map(([kind, group]) => {
      // Only these give a waiting time, since a parcel that was thrown away can have a pickedAt
      // too.
      const pickedUp = group.filter(({ status }) => status === 'DIAMBIL')
      const count = (wanted: string) => group.filter(({ status }) => status === wanted).length
      // A parcel with another status is seen only in the total, so the three counts may add up to
      // less.
      return [
        labelOf(moduleCatalog.kos.packageKinds, kind),
        String(group.length),
        String(pickedUp.length),
        String(count('DIBUANG')),
        String(count('HILANG')),
        durationText(averageMinutes(pickedUp.map((parcel) => [parcel.createdAt, parcel.pickedAt]))),
      ]
    }),
    note: claims > 0 ? `${claims} paket pernah diklaim penghuni.` : undefined,
  }
}
