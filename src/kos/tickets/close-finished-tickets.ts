/*
 * Closes the finished tickets whose days for an answer have run out, in steps of at most 50. Each
 * step selects afresh what is due, writes statuses and logs in one transaction, and awaits
 * answerTaps before the next one. The loop ends when a selection comes back empty.
 */
import type { LocalDb } from '../../db/local-db'
import { sharedIds } from '../../db/shared-ids'
import { answerTaps } from '../../store/periodic-work'
import type { StoreService } from '../../store/store-service'
import { responseTargets, ticketSla } from './response-target'
import { addTicketLog } from './ticket-logs'
import { selectTickets, updateTicketRow } from './ticket-records'

const CLOSED = 'SELESAI_TANPA_KONFIRMASI'
const TICKETS_IN_A_STEP = 50

/** Tenants had days to say whether a repair was any good; gives the number of tickets. */
export async function autoCloseFinishedTickets(store: StoreService) {
  if (!store.hasPermission('services.operate')) return 0
  let closed = 0
  for (;;) {
    // Closed tickets drop out of the selection because their status is no longer SELESAI: 120 due
    // tickets go as 50, 50 and 20.
    const due = unconfirmedTickets(store.db).slice(0, TICKETS_IN_A_STEP)
    if (due.length === 0) return closed
    store.db.transaction(() => {
      for (const ticket of due) closeTicket(store, ticket)
    })
    closed += due.length
    await answerTaps()
  }
}

interface Unconfirmed {
  id: string
  closeAt: string
}

function unconfirmedTickets(db: LocalDb): Unconfirmed[] {
  const targets = responseTargets(db)
  return selectTickets(db, "t.status = 'SELESAI'").flatMap((ticket) => {
    const { autoClose, closeAt } = ticketSla(ticket, targets)
    return autoClose && closeAt ? { id: ticket.id, closeAt } : []
  })
}

function closeTicket(store: StoreService, { id, closeAt }: Unconfirmed) {
  updateTicketRow(store.db, id, { status: CLOSED })
  // Phones that close the same ticket for the same time arrive at the same log id.
  const logId = sharedIds.ticketClosing(id, closeAt)
  addTicketLog(store, id, { id: logId, from: 'SELESAI', to: CLOSED, at: closeAt })
}
