/*
 * Makes repair tickets from what tenants report, and moves finished ones on when a tenant confirms
 * or reopens them. Both planners first look for a row whose id derives from the request, so a
 * request that was already written is skipped. A new report writes the ticket and its first log
 * entry; an answer changes the ticket's status and logs the step. Rows are dated by the moment of
 * the request and not by the phone's clock.
 */
import { timeOfContent } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow, insertRow } from '../../db/rows'
import type { NewRow } from '../../db/schema/tables'
import { sharedIds } from '../../db/shared-ids'
import { textOrNull } from '../../values/json'
import { type LinkRequest, linkRequestFileIds, publicTextOf } from '../link-requests/link-requests'
import { responseTargets, ticketDueAt } from '../tickets/response-target'
import { MAX_TENANT_NOTE } from '../tickets/ticket-limits'
import type { LinkPlan } from './link-plan'

/** A tenant reports that something is broken. */
export function planTicket(db: LocalDb, request: LinkRequest): LinkPlan {
  const id = sharedIds.linkTicket(request.id)
  if (findRow(db, 'kos_tickets', id)) return { skipped: 'ALREADY' }
  return { write: () => insertTicket(db, id, request) }
}

function insertTicket(db: LocalDb, id: string, request: LinkRequest) {
  const { payload, at, leaseId, occupantId } = request
  const room = findRow(db, 'kos_units', findRow(db, 'kos_leases', leaseId)?.unit_id)
  const area = textOrNull(payload.area) ?? 'KAMAR'
  const urgency = textOrNull(payload.urgency) ?? 'BIASA'
  // What the page sent wins over the room of the lease; the location stays null if neither is
  // known.
  const locationId = textOrNull(payload.locationId) ?? room?.location_id ?? null
  const tap = textOrNull(payload.tap)
  const fileIds = linkRequestFileIds(db, request.id)
  const photo_ids_json = fileIds.length > 0 ? JSON.stringify(fileIds) : null
  // Only a ticket for the area KAMAR names a room. For another area the unit stays null, even if
  // the page sent one.
  const unit_id = area === 'KAMAR' ? (textOrNull(payload.unitId) ?? room?.id ?? null) : null
  // Counted from the tenant's report, so a phone that syncs late does not push the deadline back.
  const due_at = ticketDueAt(at, urgency, responseTargets(db))
  const facility_id = facilityForTap(db, locationId, tap)
  insertRow(db, 'kos_tickets', {
    id,
    number: textOrNull(payload.number) ?? `G-${request.id.slice(0, 4).toUpperCase()}`,
    location_id: locationId,
    unit_id,
    area,
    lease_id: leaseId,
    reporter_occupant_id: occupantId,
    category: textOrNull(payload.category) ?? 'LAIN',
    urgency,
    status: 'DITERIMA',
    due_at,
    internal_note: tap && `Tombol tautan: ${tap}`,
    source: 'TAUTAN',
    request_id: request.id,
    facility_id,
    photo_ids_json,
    created_at: at,
    updated_at: timeOfContent(at, locationId, unit_id, due_at, facility_id, photo_ids_json),
  })
  // There is no from_status, as this is the ticket's first entry. It carries the same picture ids
  // as the ticket.
  insertTicketLog(db, request, {
    id: sharedIds.linkTicketLog(request.id),
    ticket_id: id,
    to_status: 'DITERIMA',
    photo_ids_json,
  })
}

type TicketEvent = Pick<
  NewRow<'kos_ticket_logs'>,
  'id' | 'ticket_id' | 'from_status' | 'to_status' | 'photo_ids_json'
>

/** Without the phone that writes it: all of them write the same. */
function insertTicketLog(db: LocalDb, { at, payload }: LinkRequest, event: TicketEvent) {
  const tenant_note = publicTextOf(payload.note, MAX_TENANT_NOTE)
  insertRow(db, 'kos_ticket_logs', {
    ...event,
    tenant_note,
    at,
    created_at: at,
    updated_at: timeOfContent(at, event.from_status),
  })
}

const tapKinds: Record<string, string | undefined> = {
  GAS_HABIS: 'GAS',
  BAU_GAS: 'GAS',
  GALON_HABIS: 'GALON',
  WIFI_MATI: 'WIFI',
}

/** What a quick button of the tenant's page is about: the oldest of its kind in the building. */
export function facilityForTap(db: LocalDb, locationId: string | null, tap: string | null) {
  // Both GAS_HABIS and BAU_GAS lead to a facility of kind GAS. A missing or unlisted tap gives
  // null, and the ticket is then stored without a facility.
  const kind = tapKinds[tap ?? '']
  if (!kind) return null
  // IS also matches null, so a ticket without a location finds only facilities that have none.
  const facility = db.selectOne<{ id: string }>(
    `SELECT id FROM kos_facilities WHERE kind = ? AND location_id IS ? AND deleted_at IS NULL
     ORDER BY created_at, id LIMIT 1`,
    [kind, locationId],
  )
  return facility?.id ?? null
}

const FINISHED = ['SELESAI', 'SELESAI_TANPA_KONFIRMASI']

/** The tenant says that a repair is fine, or that it is not. */
export const planTicketAnswer =
  (to: 'BERES' | 'DIBUKA_LAGI') =>
  (db: LocalDb, request: LinkRequest): LinkPlan => {
    const { at, payload } = request
    const logId = sharedIds.linkTicketAnswer(request.id)
    if (findRow(db, 'kos_ticket_logs', logId)) return { skipped: 'ALREADY' }
    const ticket = findRow(db, 'kos_tickets', textOrNull(payload.ticketId))
    if (!ticket || ticket.deleted_at) return { waits: true }
    // For an answer at 10:00, a ticket last changed at 09:00 makes it wait, while one changed at
    // 11:00 and still unfinished drops it for good.
    if (!FINISHED.includes(ticket.status)) {
      // The page offers an answer only for a finished repair, which may still be on its way here.
      return ticket.updated_at < at ? { waits: true } : { skipped: 'NOT_DONE' }
    }
    // Times compare as text. An answer from 11:00 to a repair finished at 12:00 is dropped, as it
    // cannot be about that repair. Without a logged finish the empty text sorts before any time,
    // so the answer goes through.
    if (finishedAt(db, ticket.id) > at) return { skipped: 'NOT_DONE' }
    const { id: ticketId, status: from } = ticket
    return {
      write() {
        const rating = to === 'BERES' ? ratingOf(payload.rating) : null
        // The rating is written only if there is a valid one, so reopening a ticket or answering
        // without stars leaves the stored rating alone.
        changeRow(db, 'kos_tickets', ticket, { status: to, ...(rating && { rating }) }, at)
        // Uses the status read while planning, since the ticket has already been changed to the
        // new one by now.
        const event = { id: logId, ticket_id: ticketId, from_status: from, to_status: to }
        insertTicketLog(db, request, event)
      },
    }
  }

/** When the last repair was done: an answer that is older was meant for the one before. */
const finishedAt = (db: LocalDb, ticketId: string) =>
  db.selectOne<{ at: string | null }>(
    `SELECT max(at) AS at FROM kos_ticket_logs
     WHERE ticket_id = ? AND to_status = 'SELESAI' AND from_status IS NOT 'SELESAI'
       AND deleted_at IS NULL`,
    [ticketId],
  )?.at ?? ''

const ratingOf = (value: unknown) => {
  // Cuts fractions, so 4.9 counts as 4. Text that is no number becomes NaN, which fails both
  // comparisons and gives null, as 0 and 6 do.
  const rating = Math.trunc(Number(value))
  return rating >= 1 && rating <= 5 ? rating : null
}
