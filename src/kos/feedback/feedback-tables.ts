/*
 * Turns the feedback of a period into three tables of plain text: scores by building, suggestions,
 * and rooms at risk. The first two share one reading of `feedbackStats`.
 */
import type { LocalDb } from '../../db/local-db'
import type { Day } from '../../values/days'
import { listActiveLocations } from '../settings/kos-settings'
import { feedbackStats, type Score, tenthsText } from './feedback-stats'
import { leasesAtRisk } from './leaving-risk'

/** For the report of a month: what tenants said in it, and who may leave as of today. */
export function feedbackTables(db: LocalDb, { from, to }: { from: Day; to: Day }) {
  // An array, because two tables go through it. It is sorted by building id, so both follow the
  // same order.
  const buildings = [...feedbackStats(db, from, to)]
  // Holds active buildings only. Feedback without a building, or of one not in this list, appears
  // as "Lainnya".
  const names = new Map(listActiveLocations(db).map(({ id, name }) => [id, name]))
  // A score without answers reads "- (0)". A suggestion whose room was withheld is listed as
  // "Tanpa nama".
  return [
    {
      title: 'Kepuasan penghuni',
      // biome-ignore format: a list to read along
      headers: [
        'Gedung', 'Nilai sesudah beres', 'Nyaman tinggal', 'Mau perpanjang', 'Mungkin', 'Tidak',
      ],
      rows: buildings.map(([locationId, { ratings, comfort, stay }]) => [
        names.get(locationId) ?? 'Lainnya',
        scoreText(ratings),
        scoreText(comfort),
        ...[stay.YA, stay.MUNGKIN, stay.TIDAK].map(String),
      ]),
      note: 'Nilai 1 sampai 5. Saran tanpa nama tidak pernah ditampilkan per kamar.',
    },
    {
      title: 'Saran penghuni',
      headers: ['Kamar', 'Saran'],
      rows: buildings.flatMap(([, { notes }]) =>
        notes.map(({ room, text }) => [room ?? 'Tanpa nama', text]),
      ),
    },
    {
      title: 'Kamar berisiko pindah',
      headers: ['Kamar', 'Kontrak habis'],
      rows: leasesAtRisk(db).map(({ unitCode, daysLeft }) => [unitCode, `${daysLeft} hari lagi`]),
    },
  ]
}

/** "4,3 (12)" */
const scoreText = ({ avg10, count }: Score) => `${tenthsText(avg10)} (${count})`
