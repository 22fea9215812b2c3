import type { StoreService } from '../../store/store-service'
import { responseTargets, ticketSla } from './response-target'
import { ticketLogRows } from './ticket-logs'
import { loadTicket } from './ticket-records'

/** A ticket with all that happened to it. */
export function ticketPage({ db }: StoreService, ticketId: string) {
  const ticket = loadTicket(db, ticketId)
  return {
    ticket,
    sla: ticketSla(ticket, responseTargets(db)),
    history: ticketLogRows(db, ticketId),
  }
}
