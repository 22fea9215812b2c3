import { appClock } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import type { StoreService } from '../../store/store-service'
import { responseTargets, ticketSla } from './response-target'
import { isOpenTicket, selectTickets } from './ticket-records'

export const countOpenTickets = (db: LocalDb) =>
  db.selectOne<{ open: number }>(
    `SELECT count(*) AS open FROM kos_tickets t WHERE ${isOpenTicket} AND deleted_at IS NULL`,
  )?.open ?? 0

/** What the home says of them; nothing while all is well. */
export function ticketAlerts({ db }: StoreService) {
  const open = selectTickets(db, isOpenTicket)
  if (open.length === 0) return []
  const oldest = Math.min(...open.map(({ created_at }) => Date.parse(created_at)))
  const age = ageText(appClock().getTime() - oldest)
  const targets = responseTargets(db)
  const late = open.filter((ticket) => ticketSla(ticket, targets).late).length
  return [
    { kind: 'TICKETS', text: `${open.length} gangguan terbuka, tertua ${age}`, urgent: false },
    ...(late > 0
      ? [{ kind: 'LATE', text: `${late} gangguan lewat target respons`, urgent: true }]
      : []),
  ]
}

const MINUTE = 60_000

/** "3 hari", "5 jam", and at least "1 menit" */
function ageText(ms: number) {
  const minutes = Math.floor(ms / MINUTE)
  if (minutes >= 24 * 60) return `${Math.floor(minutes / (24 * 60))} hari`
  return minutes >= 60 ? `${Math.floor(minutes / 60)} jam` : `${Math.max(1, minutes)} menit`
}
