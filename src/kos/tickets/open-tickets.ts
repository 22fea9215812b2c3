/*
 * Counts the open tickets and turns them into alert lines: one with their number and the age of
 * the oldest, and an urgent one if waiting tickets are past their target. Number and age come from
 * a single SQL row, while lateness is worked out ticket by ticket.
 */
import { appClock } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { MINUTE } from '../../store/periodic-work'
import type { StoreService } from '../../store/store-service'
import { responseTargets, ticketSla } from './response-target'
import { isOpenTicket, isWaitingTicket, selectTickets } from './ticket-records'

const openTickets = (db: LocalDb) =>
  db.selectOne<{ count: number; oldest: string }>(
    `SELECT count(*) AS count, min(created_at) AS oldest
     FROM kos_tickets t WHERE ${isOpenTicket} AND deleted_at IS NULL`,
  )!

export const countOpenTickets = (db: LocalDb) => openTickets(db).count

/** What the home says of them; nothing while all is well. */
export function ticketAlerts({ db }: StoreService) {
  const { count, oldest } = openTickets(db)
  // Without rows min() gives NULL, so `oldest` can be parsed only after this check.
  if (count === 0) return []
  const age = ageText(appClock().getTime() - Date.parse(oldest))
  const targets = responseTargets(db)
  const late = selectTickets(db, isWaitingTicket).filter(
    (ticket) => ticketSla(ticket, targets).late,
  ).length
  return [
    { kind: 'TICKETS', text: `${count} gangguan terbuka, tertua ${age}`, urgent: false },
    ...(late > 0
      ? [{ kind: 'LATE', text: `${late} gangguan lewat target respons`, urgent: true }]
      : []),
  ]
}

/** "3 hari", "5 jam", and at least "1 menit" */
function ageText(ms: number) {
  const minutes = Math.floor(ms / MINUTE)
  // Rounds down: 1439 minutes are "23 jam", 1440 are "1 hari".
  if (minutes >= 24 * 60) return `${Math.floor(minutes / (24 * 60))} hari`
  // The minimum of 1 also covers a negative age, when created_at lies ahead of this clock.
  return minutes >= 60 ? `${Math.floor(minutes / 60)} jam` : `${Math.max(1, minutes)} menit`
}
