/*
 * Builds the spreadsheet of gate movements for a span of days. The right and the span are checked
 * first; then movements and corrections are read apart and joined by standingMoves, each remaining
 * movement becomes one row, and the export is entered in the audit log before the file is packed.
 */
import { labelOf } from '../../catalog/module-catalog'
import { type CellValue, packXlsxWorkbook } from '../../data_io/xlsx-writer'
import type { Delivery } from '../../printing/delivery'
import { writeAudit } from '../../store/audit'
import { businessZone, clockTextInZone, localDateInZone } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { dayMonthShortText } from '../../values/days'
import { correctionsBetween, type GateEvent } from '../gate/gate-events'
import { gateConfig, gatePostLocationId, kosGateText } from '../settings/gate-config'
import { awayUntilOf, isTurned } from './day-log'
import { canExportGateReport, checkGateHistoryRange, type DaySpan } from './gate-history'
import { standingMoves } from './standing-moves'

// biome-ignore format: a list to read along
const headings = [
  'Tanggal', 'Jam', 'Arah', 'Jenis', 'Nama', 'Kamar', 'Plat', 'Jumlah tamu', 'Cara', 'Petugas',
  'Keterangan',
]
/**
 * One width for each heading, in the same order; exportedRow fills its cells in that order too, so
 * a new column has to be added in all three places.
 */
const widths = [12, 8, 9, 12, 28, 10, 14, 13, 10, 20, 44]

// biome-ignore format: a list to read along
const columns = [
  'id', 'direction', 'subject', 'occupant_id', 'happened_at', 'at', 'device_code', 'plate',
  'guest_count', 'guest_name', 'via', 'late_entry', 'late_reason', 'after_gate', 'vehicle_id',
  'fix_of', 'fix_kind', 'away_until',
] as const

/**
 * The column list feeds both the SELECT and this type, so the two cannot drift apart. The three
 * names come from left joins and are null where nothing matches.
 */
type ExportedEvent = Pick<GateEvent, (typeof columns)[number]> & {
  tenantName: string | null
  unitCode: string | null
  userName: string | null
}

/** Every movement of those days for the owner to take along; the activity log tells of it. */
export async function buildGateReportXlsx(store: StoreService, span: DaySpan): Promise<Delivery> {
  if (!canExportGateReport(store)) {
    throw new AppError('FORBIDDEN', 'Ekspor Buku Keluar Masuk hanya untuk Pemilik')
  }
  const { db } = store
  const locationId = gatePostLocationId(db)
  // Throws for a span that is turned round or reaches too far back, before anything is read or
  // logged.
  const moments = checkGateHistoryRange(store, span)
  // Inside the template the array of columns becomes text joined by commas. Corrections are rows
  // of the same table with fix_of set; they are left out here and fetched separately below. The id
  // settles the order of movements at the same moment.
  const events = db.select<ExportedEvent>(
    `SELECT ${columns.map((column) => `e.${column}`)}, c.name AS tenantName, u.code AS unitCode, us.name AS userName
     FROM kos_gate_events e
     LEFT JOIN kos_lease_occupants o ON o.id = e.occupant_id
     LEFT JOIN customers c ON c.id = o.customer_id
     LEFT JOIN kos_units u ON u.id = e.unit_id
     LEFT JOIN users us ON us.id = e.user_id
     WHERE e.location_id = ? AND e.happened_at >= ? AND e.happened_at < ?
       AND e.fix_of IS NULL AND e.deleted_at IS NULL
     ORDER BY e.happened_at, e.id`,
    [locationId, moments.start, moments.end],
  )
  const fixes = correctionsBetween(db, locationId, moments)
  const { standing, replaced } = standingMoves(events, fixes)
  const zone = businessZone(db)
  // Replaced records drop out, as their successor has a row of its own. Cancelled ones stay: they
  // have no standing version, and that is how exportedRow knows them.
  const rows = events
    .filter(({ id }) => !replaced.has(id))
    .map((event) => exportedRow(event, standing.get(event.id), zone))
  // Counts the movements in the file, without the headings. If this fails, no file is handed out.
  db.transaction(() =>
    writeAudit(store, 'KOS_GATE_EXPORT', 'kos_gate_events', locationId, {
      ...span,
      rows: rows.length,
    }),
  )
  const sheet = { name: 'Buku Keluar Masuk', rows: [headings, ...rows], widths }
  return {
    subject: kosGateText('reportTitle'),
    file: {
      name: `buku-jaga-${span.from}-${span.to}.xlsx`,
      type: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
      content: await packXlsxWorkbook([sheet]),
    },
  }
}

const subjects: Record<string, string> = { TAMU: 'Tamu', KENDARAAN: 'Kendaraan' }
const ways: Record<string, string> = { STIKER: 'Stiker', SCANNER: 'Scanner', KAMAR: 'Kamar' }

/**
 * The event is the movement as first recorded, standing the same one after its corrections, or
 * undefined once cancelled. A cancelled movement therefore shows its original direction. Guests
 * without a count are one person, as in the report.
 */
function exportedRow(event: ExportedEvent, standing: ExportedEvent | undefined, zone: string) {
  const time = new Date(event.happened_at)
  const isGuest = event.subject === 'TAMU'
  const row: CellValue[] = [
    localDateInZone(time, zone),
    clockTextInZone(time, zone),
    (standing ?? event).direction === 'KELUAR' ? 'Keluar' : 'Masuk',
    subjects[event.subject] ?? 'Penghuni',
    (isGuest ? event.guest_name : event.tenantName) ?? '',
    event.unitCode ?? '',
    event.plate ?? '',
    isGuest ? (event.guest_count ?? 1) : '',
    ways[event.via ?? ''] ?? 'Daftar',
    event.userName ?? '',
    notesOf(event, standing).join(', '),
  ]
  return row
}

function notesOf(event: ExportedEvent, standing: ExportedEvent | undefined) {
  const away = awayUntilOf(standing)
  return [
    !standing && 'dibatalkan',
    isTurned(event, standing) && 'arah diubah',
    event.late_entry === 1 && `${kosGateText('lateMark')} (${lateReason(event.late_reason)})`,
    event.after_gate === 1 && kosGateText('afterGate'),
    away && `pulang kampung sampai ${dayMonthShortText(away)}`,
  ].filter(Boolean)
}

/**
 * A missing or unknown code gets the label of LUPA, so the brackets in the note are not left
 * without a reason.
 */
const lateReason = (code: string | null) =>
  gateConfig.lateReasons.find((reason) => reason.code === code)?.label ??
  labelOf(gateConfig.lateReasons, 'LUPA')
