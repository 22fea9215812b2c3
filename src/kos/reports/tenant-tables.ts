/*
 * Turns tenancies, prospects, guest stays and vehicles into tables for the report. Each function
 * reads its rows and puts the values in the order of the headers, which is all that ties a cell to
 * its column. Only the guests follow the month of the report; the other tables come out the same
 * whichever month is asked for.
 */
import { labelOf, moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import { shortDateText } from '../../values/days'
import { prospectSourceStats } from '../prospects/prospect-list'
import { listLeasesEnding } from '../tenancies/ending-leases'
import { ENDS_SOON_DAYS } from '../tenancies/ends-soon'
import { RUNNING } from '../tenancies/lease-statuses'
import type { ReportSpan } from './report-span'
import type { ReportTable } from './report-table'

const { kos } = moduleCatalog

/** Who leaves soon, as of today. */
export const endingLeasesTable = (db: LocalDb): ReportTable => ({
  title: `Kontrak akan habis ${ENDS_SOON_DAYS} hari`,
  headers: ['Kamar', 'Penghuni', 'Sampai'],
  rows: listLeasesEnding(db).map(({ unitCode, tenantName, endsOn }) => [
    unitCode,
    tenantName,
    shortDateText(endsOn),
  ]),
})

/** Of all times. */
export const prospectsTable = (db: LocalDb): ReportTable => ({
  title: 'Calon penghuni per sumber',
  headers: ['Sumber', 'Calon', 'Jadi masuk'],
  rows: prospectSourceStats(db).map(({ source, prospects, movedIn }) => [
    source ? labelOf(kos.prospectSources, source) : 'Tidak diketahui',
    prospects,
    movedIn,
  ]),
})

/**
 * A stay belongs wholly to the month in which it begins: one from 30 March with four nights puts
 * all four, and its full amount, into March. BETWEEN includes both ends, so this takes the days of
 * the span and not its moments. Rooms without a stay do not appear, and those with the most stays
 * come first. Only the last header says money, so guests and nights are shown as plain counts.
 */
export const guestsTable = (db: LocalDb, { from, to }: ReportSpan): ReportTable => ({
  title: 'Tamu menginap',
  headers: ['Kamar', 'Tamu', 'Malam', { money: 'Biaya' }],
  rows: db
    .select<{ code: string; guests: number; nights: number; amount: number }>(
      // By room, as another building may have the same codes.
      `SELECT u.code, count(*) AS guests, sum(g.nights) AS nights, sum(g.amount_idr) AS amount
       FROM kos_units u CROSS JOIN kos_guest_stays g ON g.unit_id = u.id
       WHERE g.from_on BETWEEN ? AND ? AND g.deleted_at IS NULL
         AND g.status NOT IN ('BATAL', 'DITOLAK')
       GROUP BY u.id ORDER BY guests DESC, u.code, u.id`,
      [from, to],
    )
    .map(({ code, guests, nights, amount }) => [code, guests, nights, amount]),
})

/** Of those who live here now. */
export const vehiclesTable = (db: LocalDb): ReportTable => ({
  title: 'Kendaraan terdaftar',
  headers: ['Jenis', 'Jumlah'],
  rows: db
    .select<{ kind: string; count: number }>(
      `SELECT v.kind, count(*) AS count
       FROM kos_leases l CROSS JOIN kos_lease_vehicles v ON v.lease_id = l.id
       WHERE l.status IN ${RUNNING} AND l.deleted_at IS NULL
         AND v.to_on IS NULL AND v.deleted_at IS NULL
       GROUP BY v.kind ORDER BY v.kind`,
    )
    .map(({ kind, count }) => [labelOf(kos.vehicleKinds, kind), count]),
})
