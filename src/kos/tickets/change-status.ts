/*
 * Moves a ticket to another status, with its notes and the photos taken after the repair.
 * changeTicketStatus checks the permission and stores the picture files, then writeTicketStatus
 * records everything in one transaction. The notes are cleaned first, so that the check of the
 * move, the log and the row all work with the same text.
 */
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { cleanPublicText } from '../../values/texts'
import { insertKosPhoto, type PhotoFile, saveKosPhoto } from '../photos/kos-photos'
import { MAX_INTERNAL_NOTE, MAX_TENANT_NOTE, MAX_TICKET_PHOTOS } from './ticket-limits'
import { addTicketLog } from './ticket-logs'
import { checkTicketMove, type TicketMove } from './ticket-moves'
import { afterPhotoIds } from './ticket-photos'
import { loadTicket, updateTicketRow } from './ticket-records'

/** As typed; an empty one leaves the last note of its kind. */
export interface TicketNotes {
  tenantNote?: string
  internalNote?: string
}

export interface AfterPhotos {
  /**
   * Pictures beyond MAX_TICKET_PHOTOS are dropped without an error.
   */
  pictures: readonly Uint8Array[]
  /** Whoever reported it may see them. */
  showOnLink: boolean
}

export function changeTicketStatus(
  store: StoreService,
  ticketId: string,
  to: TicketMove,
  notes: TicketNotes = {},
  { pictures, showOnLink }: AfterPhotos = { pictures: [], showOnLink: true },
): Promise<void> {
  // Comes before any file is stored. The function isn't async, so a refusal is thrown at once and
  // not as a rejected promise.
  store.requirePermission('services.operate')
  return saveKosPhoto(store.phone.files, pictures.slice(0, MAX_TICKET_PHOTOS), (photos) =>
    writeTicketStatus(store, ticketId, to, notes, { photos, showOnLink }),
  )
}

/**
 * For callers that have their photos stored already, or have none. It doesn't check the
 * permission, so that is up to the caller.
 */
export function writeTicketStatus(
  store: StoreService,
  ticketId: string,
  to: TicketMove,
  notes: TicketNotes,
  { photos, showOnLink }: { photos: readonly PhotoFile[]; showOnLink: boolean } = {
    photos: [],
    showOnLink: true,
  },
) {
  const { db } = store
  const { tenantNote, internalNote } = cleanNotes(notes)
  db.transaction(() => {
    const ticket = loadTicket(db, ticketId)
    const from = ticket.status
    // Throws before the first write, so a refused move leaves no photo rows or log entry.
    checkTicketMove(from, to, tenantNote)
    const photoIds = photos.map(({ id }) => id)
    for (const photo of photos) {
      insertKosPhoto(db, photo, {
        owner_type: 'TICKET',
        owner_id: ticketId,
        kind: 'SESUDAH',
        cloud: 1,
        show_on_link: showOnLink ? 1 : 0,
      })
    }
    // Before the row, so that it is sent before it.
    addTicketLog(store, ticketId, { from, to, tenantNote, internalNote, photoIds })
    // Columns without a new value are left out, not set to null. New photos go behind the earlier
    // ones: ["a"] and then "b" gives ["a","b"].
    updateTicketRow(db, ticketId, {
      status: to,
      ...noteColumns({ tenantNote, internalNote }),
      ...(photoIds.length > 0 && {
        after_photo_ids_json: JSON.stringify([...afterPhotoIds(ticket), ...photoIds]),
      }),
    })
    const before = { status: from }
    writeAudit(store, 'KOS_TICKET_STATUS', 'kos_tickets', ticketId, { status: to }, { before })
  })
}

/**
 * A note that comes out as null counts as not given.
 */
export const cleanNotes = ({ tenantNote, internalNote }: TicketNotes) => ({
  tenantNote: cleanPublicText(tenantNote, MAX_TENANT_NOTE),
  internalNote: cleanPublicText(internalNote, MAX_INTERNAL_NOTE),
})

/** The ticket shows the last note of each kind. */
export const noteColumns = ({ tenantNote, internalNote }: ReturnType<typeof cleanNotes>) => ({
  ...(tenantNote !== null && { tenant_note: tenantNote }),
  ...(internalNote !== null && { internal_note: internalNote }),
})
