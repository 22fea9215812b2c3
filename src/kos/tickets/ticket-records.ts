import { codesThatMean } from '../../db/code-list'
import type { LocalDb } from '../../db/local-db'
import { changeRow, requireRow } from '../../db/rows'
import type { Row, RowChanges } from '../../db/schema/tables'
import type { BindValue } from '../../db/table'
import { notFound } from '../../values/app-error'

export type Ticket = Row<'kos_tickets'>

/** A repair or complaint with the names that its row only points to. */
export interface TicketView extends Ticket {
  unit_code: string | null
  location_name: string | null
  assignee_name: string | null
  vendor_name: string | null
  vendor_phone: string | null
  /** When it was finished or reopened, for a ticket that stands there. */
  status_since: string | null
}

/** What the house still owes the tenant: an answer, its work or nothing. */
const stages: Record<Ticket['status'], 'ANSWER' | 'WORK' | 'DONE'> = {
  DITERIMA: 'ANSWER',
  DIKERJAKAN: 'WORK',
  // Until the tenant says whether it was any good.
  SELESAI: 'WORK',
  BERES: 'DONE',
  DIBUKA_LAGI: 'ANSWER',
  SELESAI_TANPA_KONFIRMASI: 'DONE',
  DITOLAK: 'DONE',
}

/** In a query that calls the ticket `t`. */
export const isOpenTicket = `t.status IN ${codesThatMean(stages, 'ANSWER', 'WORK')}`

/** Only these can be late. */
export const isWaitingTicket = `t.status IN ${codesThatMean(stages, 'ANSWER')}`

export const waitsForAnswer = ({ status }: Pick<Ticket, 'status'>) => stages[status] === 'ANSWER'

const entryColumns = [
  'id',
  'number',
  'location_id',
  'area',
  'category',
  'urgency',
  'status',
  'source',
  'assignee_user_id',
  'created_at',
  'updated_at',
] as const

/** A ticket among many: what lists show of it, and what tells whether it is late. */
export type TicketEntry = Pick<
  TicketView,
  (typeof entryColumns)[number] | 'unit_code' | 'status_since'
>

// A note keeps the status of its ticket and must not start its clock again.
const ownColumns = `u.code AS unit_code,
  CASE WHEN t.status IN ('DIBUKA_LAGI', 'SELESAI') THEN (
    SELECT max(l.at) FROM kos_ticket_logs l
    WHERE l.ticket_id = t.id AND l.to_status = t.status AND l.from_status IS NOT l.to_status
      AND l.deleted_at IS NULL
  ) END AS status_since`

const tickets = 'kos_tickets t LEFT JOIN kos_units u ON u.id = t.unit_id'

/** `rest` goes on after "WHERE … AND", and calls the ticket `t`. */
export const selectTickets = (db: LocalDb, rest: string, parameters: readonly BindValue[] = []) =>
  db.select<TicketEntry>(
    `SELECT ${entryColumns.map((name) => `t.${name}`).join(', ')}, ${ownColumns}
     FROM ${tickets} WHERE t.deleted_at IS NULL AND ${rest}`,
    parameters,
  )

const ticketName = 'Laporan gangguan'

export function loadTicket(db: LocalDb, ticketId: string): TicketView {
  const ticket = db.selectOne<TicketView>(
    `SELECT t.*, ${ownColumns}, b.name AS location_name, s.name AS assignee_name,
       v.name AS vendor_name, v.phone AS vendor_phone
     FROM ${tickets}
     LEFT JOIN locations b ON b.id = t.location_id
     LEFT JOIN users s ON s.id = t.assignee_user_id
     LEFT JOIN kos_vendors v ON v.id = t.vendor_id
     WHERE t.id = ? AND t.deleted_at IS NULL`,
    [ticketId],
  )
  if (!ticket) throw notFound(ticketName)
  return ticket
}

/** Belongs in the transaction that also writes the log of what was done. */
export const updateTicketRow = (
  db: LocalDb,
  ticketId: string,
  changes: RowChanges<'kos_tickets'>,
) => changeRow(db, 'kos_tickets', requireRow(db, 'kos_tickets', ticketId, ticketName), changes)
