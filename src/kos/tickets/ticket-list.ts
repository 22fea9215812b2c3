/*
 * Builds the ticket lists that staff choose between by filter. The filter picks a query, each
 * ticket found is measured against the response targets and turned into a row of display text, and
 * the rows are then narrowed where SQL could not do it. Lateness is worked out here on reading, so
 * the late list is complete only after that last step.
 */
import type { LocalDb } from '../../db/local-db'
import type { StoreService } from '../../store/store-service'
import { buildingNames } from '../settings/kos-settings'
import { responseTargets, ticketSla } from './response-target'
import { isOpenTicket, isWaitingTicket, selectTickets, type TicketEntry } from './ticket-records'
import { categoryLabel, statusLabel, ticketPlaceText, urgencyLabel } from './ticket-words'

export type TicketFilter = 'OPEN' | 'LATE' | 'MINE' | 'DONE'

/**
 * Any urgency other than DARURAT and PENTING ranks last; within a rank the ticket that has waited
 * longest comes first.
 */
const mostUrgentFirst = `ORDER BY CASE t.urgency WHEN 'DARURAT' THEN 0 WHEN 'PENTING' THEN 1 ELSE 2 END,
  t.created_at`
/**
 * The id settles equal times, so that a LIMIT cuts at the same place each time.
 */
const newestFirst = 'ORDER BY t.created_at DESC, t.id'

interface ListScope {
  userId: string
  /** Of those that are done: there are more each year. */
  most: number
}

/** Only open tickets are read to show open ones. */
function listTickets(db: LocalDb, filter: TicketFilter, { userId, most }: ListScope) {
  switch (filter) {
    case 'MINE':
      return selectTickets(db, `${isOpenTicket} AND t.assignee_user_id = ? ${newestFirst}`, [
        userId,
      ])
    case 'DONE':
      return selectTickets(db, `NOT ${isOpenTicket} ${newestFirst} LIMIT ?`, [most])
    case 'LATE':
      // These are only candidates: ticketList drops those that are not late.
      return selectTickets(db, `${isWaitingTicket} ${newestFirst}`)
    default:
      return selectTickets(db, `${isOpenTicket} ${mostUrgentFirst}`)
  }
}

export type TicketList = ReturnType<typeof ticketList>
export type TicketRow = TicketList['rows'][number]

export function ticketList(store: StoreService, filter: TicketFilter, most = 100) {
  const { db, session } = store
  const targets = responseTargets(db)
  const buildingOf = buildingNames(db)
  // One more tells whether there are others.
  const found = listTickets(db, filter, { userId: session.userId, most: most + 1 })
  const rows = found.map((ticket) =>
    ticketRow(ticket, ticketSla(ticket, targets).late, buildingOf(ticket.location_id)),
  )
  // With most at 100, up to 101 finished tickets are read: 101 rows give 100 and hasMore, exactly
  // 100 give all of them and no more. The other filters have no limit, so hasMore stays false for
  // them.
  return {
    canReport: store.hasPermission('services.operate'),
    rows:
      filter === 'LATE'
        ? rows.filter(({ isLate }) => isLate)
        : filter === 'DONE'
          ? rows.slice(0, most)
          : rows,
    hasMore: filter === 'DONE' && rows.length > most,
  }
}

/** A ticket as lists show it. */
export const ticketRow = (ticket: TicketEntry, isLate: boolean, building: string | null) => ({
  id: ticket.id,
  category: ticket.category,
  isEmergency: ticket.urgency === 'DARURAT',
  isLate,
  title: `${ticket.number} · ${categoryLabel(ticket.category)}`,
  details: [
    ticketPlaceText(ticket),
    building,
    statusLabel(ticket.status),
    ticket.urgency !== 'BIASA' && urgencyLabel(ticket.urgency),
    isLate && 'Lewat target',
    ticket.source === 'TAUTAN' && 'dari tautan',
  ]
    .filter(Boolean)
    .join(' · '),
})
