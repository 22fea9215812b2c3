import { appClock } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow, requireRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { clockText, localDay } from '../../values/days'
import { cleanText } from '../../values/texts'
import { newestNotes } from './prospect-notes'
import { isProspectStatus, type ProspectStatus, prospectStatusLabels } from './prospect-statuses'

/** Notes the change with its time below what is known of the person. */
export function setProspectStatus(
  store: StoreService,
  id: string,
  status: string,
  note?: string | null,
) {
  const { db } = store
  store.requirePermission('services.operate')
  if (!isProspectStatus(status)) throw new AppError('INVALID', 'Status calon tidak dikenal')
  db.transaction(() => {
    const prospect = requireRow(db, 'kos_prospects', id, 'Calon penghuni')
    const entry = logEntry(status, cleanText(note, 300))
    const notes = newestNotes(prospect.note === null ? entry : `${prospect.note}\n${entry}`)
    changeRow(db, 'kos_prospects', prospect, { status, note: notes })
    writeAudit(store, 'KOS_PROSPECT_STATUS', 'kos_prospects', id, { status })
  })
}

/** "Survei 2026-03-01 09:30: suka kamarnya", in the phone's time */
function logEntry(status: ProspectStatus, note: string | null) {
  const what = status === 'SURVEI' ? 'Survei' : prospectStatusLabels[status]
  const now = appClock()
  return `${what} ${localDay(now)} ${clockText(now, ':')}${note ? `: ${note}` : ''}`
}

/** Belongs in the transaction that books a room for somebody who had asked for one. */
export function prospectBooked(db: LocalDb, prospectId: string, leaseId: string) {
  const prospect = findRow(db, 'kos_prospects', prospectId)
  if (prospect) changeRow(db, 'kos_prospects', prospect, { status: 'DIPESAN', lease_id: leaseId })
}

/** Belongs in the transaction of a new lease; a booking that becomes one has brought its prospect. */
export function prospectMovedIn(db: LocalDb, prospectId: string | null, leaseId: string) {
  const prospect = findRow(db, 'kos_prospects', prospectId)
  if (prospect) changeRow(db, 'kos_prospects', prospect, { status: 'MASUK', lease_id: leaseId })
  for (const booked of prospectsOfLease(db, leaseId)) {
    if (booked.status === 'DIPESAN') changeRow(db, 'kos_prospects', booked, { status: 'MASUK' })
  }
}

/** Belongs in the transaction that cancels a booking. */
export function prospectDroppedOut(db: LocalDb, leaseId: string) {
  for (const prospect of prospectsOfLease(db, leaseId)) {
    changeRow(db, 'kos_prospects', prospect, { status: 'BATAL' })
  }
}

const prospectsOfLease = (db: LocalDb, leaseId: string) =>
  db.select<Row<'kos_prospects'>>(
    'SELECT * FROM kos_prospects WHERE lease_id = ? AND deleted_at IS NULL',
    [leaseId],
  )
