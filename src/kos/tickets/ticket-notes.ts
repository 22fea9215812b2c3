/*
 * Adds notes to a ticket and changes its urgency. Both check the permission and the input, then
 * update the ticket and write its log entry in one transaction, so neither is kept without the
 * other. The entries carry the current status as both from and to, which makes them notes in the
 * history and leaves the replay of the status alone.
 */
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { cleanNotes, noteColumns, type TicketNotes } from './change-status'
import { checkUrgency } from './report-ticket'
import { responseTargets, ticketDueAt } from './response-target'
import { addTicketLog } from './ticket-logs'
import { loadTicket, updateTicketRow } from './ticket-records'
import { urgencyLabel } from './ticket-words'

export function addTicketNote(store: StoreService, ticketId: string, typed: TicketNotes) {
  store.requirePermission('services.operate')
  const { db } = store
  const notes = cleanNotes(typed)
  db.transaction(() => {
    const { status } = loadTicket(db, ticketId)
    if (notes.tenantNote === null && notes.internalNote === null) {
      throw new AppError('INVALID', 'Tulis catatan dulu')
    }
    updateTicketRow(db, ticketId, noteColumns(notes))
    addTicketLog(store, ticketId, { from: status, to: status, ...notes })
  })
}

/** A first answer is due again from the report on, which may have been too long ago already. */
export function changeTicketUrgency(store: StoreService, ticketId: string, urgency: string) {
  store.requirePermission('services.operate')
  checkUrgency(urgency)
  const { db } = store
  db.transaction(() => {
    const { status, created_at } = loadTicket(db, ticketId)
    // Counted from created_at and not from now, so changing the urgency back and forth does not
    // win time.
    const due_at = ticketDueAt(created_at, urgency, responseTargets(db))
    updateTicketRow(db, ticketId, { urgency, due_at })
    const internalNote = `Tingkat: ${urgencyLabel(urgency)}`
    addTicketLog(store, ticketId, { from: status, to: status, internalNote })
  })
}
