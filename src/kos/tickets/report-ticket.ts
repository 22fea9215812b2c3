/*
 * Turns a report into a ticket row with its photos, first log and audit entry. reportTicket checks
 * the permission and passes the pictures to saveKosPhoto, whose callback runs writeTicketReport;
 * that function checks the codes and does its writing in one transaction. The permission check and
 * the photo limit sit in reportTicket, so a direct call of writeTicketReport goes without both.
 */
import { moduleCatalog } from '../../catalog/module-catalog'
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { cleanPublicText } from '../../values/texts'
import { nextPhoneNumber } from '../leases/kos-document-numbers'
import { insertKosPhoto, type PhotoFile, saveKosPhoto } from '../photos/kos-photos'
import { loadKosUnit } from '../rooms/room-records'
import { listActiveLocations } from '../settings/kos-settings'
import { leasesLivedIn } from '../tenancies/who-lives-there'
import { responseTargets, ticketDueAt } from './response-target'
import { MAX_INTERNAL_NOTE, MAX_TICKET_PHOTOS } from './ticket-limits'
import { addTicketLog } from './ticket-logs'

/** As somebody of the house reports it. */
export interface TicketReport {
  /** null: it is not in a room. */
  unitId: string | null
  /**
   * Counts only without a room: with a unitId, placeOf stores KAMAR whatever stands here.
   */
  area: string
  category: string
  urgency: string
  note: string
}

/** Gives the id of the ticket. */
export function reportTicket(
  store: StoreService,
  report: TicketReport,
  pictures: readonly Uint8Array[] = [],
): Promise<string> {
  store.requirePermission('services.operate')
  // Pictures beyond the limit are dropped without an error.
  return saveKosPhoto(store.phone.files, pictures.slice(0, MAX_TICKET_PHOTOS), (photos) =>
    writeTicketReport(store, report, photos),
  )
}

const { ticketCategories, ticketUrgencies } = moduleCatalog.kos

export function writeTicketReport(
  store: StoreService,
  { unitId, area, category, urgency, note }: TicketReport,
  photos: readonly PhotoFile[] = [],
): string {
  const { db } = store
  if (!ticketCategories.some(({ code }) => code === category)) {
    throw new AppError('INVALID', 'Pilih jenis gangguan')
  }
  checkUrgency(urgency)
  // Ticket, photos, log and audit entry belong together, so a failure in one must not leave the
  // others behind.
  return db.transaction(() => {
    // Made first, because photos, log and audit entry refer to its id, and its created_at is both
    // the start of due_at and the time of the log.
    const row = newRow()
    const internal_note = cleanPublicText(note, MAX_INTERNAL_NOTE)
    const photoIds = photos.map(({ id }) => id)
    const number = nextPhoneNumber(db, 'G')
    insertRow(db, 'kos_tickets', {
      ...row,
      number,
      ...placeOf(db, unitId, area),
      category,
      urgency,
      due_at: ticketDueAt(row.created_at, urgency, responseTargets(db)),
      internal_note,
      photo_ids_json: photoIds.length > 0 ? JSON.stringify(photoIds) : null,
    })
    for (const photo of photos) {
      insertKosPhoto(db, photo, { owner_type: 'TICKET', owner_id: row.id, kind: 'SEBELUM' })
    }
    addTicketLog(store, row.id, {
      to: 'DITERIMA',
      at: row.created_at,
      internalNote: internal_note,
      photoIds,
    })
    writeAudit(store, 'KOS_TICKET_REPORT', 'kos_tickets', row.id, { number, urgency })
    return row.id
  })
}

/**
 * Throws for a code that is not in the catalog. ticketDueAt would not refuse an unknown one but
 * count with the target of BIASA.
 */
export function checkUrgency(urgency: string) {
  if (!ticketUrgencies.some(({ code }) => code === urgency)) {
    throw new AppError('INVALID', 'Pilih tingkat')
  }
}

/** With whoever lives in the room, who may have to pay for it. */
function placeOf(db: LocalDb, unitId: string | null, area: string) {
  const [mainLocation] = listActiveLocations(db)
  if (!unitId) {
    // KAMAR makes no sense without a room and becomes LAIN; other areas stay as given. The
    // building is the first active one, or null if there is none.
    return { area: area === 'KAMAR' ? 'LAIN' : area, location_id: mainLocation?.id ?? null }
  }
  // The lease is the first one lived in today, null for an empty room. A room that names no
  // building falls back to the first active one.
  return {
    area: 'KAMAR',
    unit_id: unitId,
    lease_id: leasesLivedIn(db, unitId, businessToday(db))[0] ?? null,
    location_id: loadKosUnit(db, unitId).location_id ?? mainLocation?.id ?? null,
  }
}
