/*
 * Builds the rows for the tickets assigned to the person of the current session. One query picks
 * and sorts the open ones; each is then put into words and measured against the response targets.
 */
import type { StoreService } from '../../store/store-service'
import { buildingNames } from '../settings/kos-settings'
import { responseTargets, ticketSla } from './response-target'
import type { TicketRow } from './ticket-list'
import { isOpenTicket, selectTickets } from './ticket-records'
import { categoryLabel, statusLabel, ticketPlaceText, urgencyLabel } from './ticket-words'

/** What the signed-in person has to repair, the newest first. */
export function technicianTickets({ db, session }: StoreService): TicketRow[] {
  // The targets and building names are fetched once, before the rows are gone through.
  const targets = responseTargets(db)
  const buildingOf = buildingNames(db)
  // Tickets of the same moment are sorted by id, so their order does not change between calls. In
  // the details the ordinary urgency gives false, which filter drops along with empty parts, so no
  // separator is left standing alone.
  return selectTickets(
    db,
    `${isOpenTicket} AND t.assignee_user_id = ? ORDER BY t.created_at DESC, t.id`,
    [session.userId],
  ).map((ticket) => ({
    id: ticket.id,
    category: ticket.category,
    isEmergency: ticket.urgency === 'DARURAT',
    isLate: ticketSla(ticket, targets).late,
    title: `${ticket.number} · ${categoryLabel(ticket.category)}`,
    details: [
      ticketPlaceText(ticket),
      buildingOf(ticket.location_id),
      statusLabel(ticket.status),
      ticket.urgency !== 'BIASA' && urgencyLabel(ticket.urgency),
    ]
      .filter(Boolean)
      .join(' · '),
  }))
}
