import type { LocalDb } from '../../db/local-db'
import { changeRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { groupBy } from '../../values/group-by'
import { isText, readJsonList, readJsonObject } from '../../values/json'
import { afterPhotoIds } from './ticket-photos'
import type { Ticket } from './ticket-records'
import { chargeNote } from './ticket-words'

type Entry = Row<'kos_ticket_logs'>
type Step = Pick<Entry, 'from_status' | 'to_status'>

/** Where a step leads further, although whoever took it had not heard how the ticket stood. */
const further: Record<string, readonly string[] | undefined> = {
  DITERIMA: ['DIKERJAKAN', 'DITOLAK', 'SELESAI'],
  DIBUKA_LAGI: ['DIKERJAKAN', 'DITOLAK', 'SELESAI'],
  DIKERJAKAN: ['DITOLAK', 'SELESAI'],
  DITOLAK: ['SELESAI'],
  SELESAI: ['SELESAI_TANPA_KONFIRMASI', 'BERES', 'DIBUKA_LAGI'],
  SELESAI_TANPA_KONFIRMASI: ['BERES', 'DIBUKA_LAGI'],
  // The tenant says so, and staff only that the tenant did.
  BERES: ['DIBUKA_LAGI'],
}

/** undefined: a part of the history is still on its way. */
export function standingStatus(steps: readonly Step[]) {
  const reached = new Set<string | null>([null])
  let status: string | null = null
  for (const { from_status: from, to_status: to } of steps) {
    if (!to || from === to) continue
    if (!reached.has(from)) return undefined
    reached.add(to)
    if (from === status || further[status ?? '']?.includes(to)) status = to
  }
  return status ?? undefined
}

/**
 * Phones keep the newest version of a ticket, also of one that had not heard what became of it. Its
 * entries are all there, and say how it stands. What none of them tells of yet is left as it came.
 */
export function followTicketHistory(db: LocalDb, ticketIds: readonly string[]) {
  const ids = [JSON.stringify(ticketIds)]
  const entries = groupBy(
    db.select<Entry>(
      `SELECT * FROM kos_ticket_logs
       WHERE ticket_id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL ORDER BY at, id`,
      ids,
    ),
    ({ ticket_id }) => ticket_id,
  )
  const charges = groupBy(chargesOf(db, ids), ({ ticketId }) => ticketId)
  const tickets = db.select<Ticket>(
    `SELECT * FROM kos_tickets
     WHERE id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL`,
    ids,
  )
  for (const ticket of tickets) {
    const history = entries.get(ticket.id) ?? []
    const charged = charges.get(ticket.id) ?? []
    const last = charged.at(-1)
    const changes = {
      status: statusOf(ticket, history),
      tenant_note: tenantNoteOf(ticket, history, charged),
      after_photo_ids_json: photosOf(ticket, history),
      ...(last && { charge_to_tenant: 1, cost_idr: last.amount }),
    }
    // Just after the row as it came: whatever somebody has changed since holds against it.
    changeRow(db, 'kos_tickets', ticket, changes, ticket.updated_at)
  }
}

const statusOf = ({ status }: Ticket, history: readonly Entry[]) =>
  history.some(({ to_status }) => to_status === status) ? standingStatus(history) : undefined

/** What tenants wrote themselves is no answer to them. */
function tenantNoteOf(
  { tenant_note }: Ticket,
  history: readonly Entry[],
  charges: readonly Charge[],
) {
  const notes = history.flatMap((entry) => (entry.user_id && entry.tenant_note) || [])
  // A charge that was corrected stands only in the activity log.
  const told = [null, ...notes, ...charges.map(chargeNote)]
  return told.includes(tenant_note) ? notes.at(-1) : undefined
}

function photosOf(ticket: Ticket, history: readonly Entry[]) {
  const known = afterPhotoIds(ticket)
  const told = history.flatMap(({ from_status, photo_ids_json }) =>
    from_status
      ? readJsonList(photo_ids_json, 'kos_ticket_logs.photo_ids_json').filter(isText)
      : [],
  )
  const missing = told.filter((id) => !known.includes(id))
  return missing.length > 0 ? JSON.stringify([...known, ...missing]) : undefined
}

interface Charge {
  ticketId: string
  amount: number
  reason: string
}

/** What tenants were to pay for repairs, oldest first. */
const chargesOf = (db: LocalDb, ticketIds: string[]) =>
  db
    .select<{ ticketId: string; after_json: string | null }>(
      `SELECT entity_id AS ticketId, after_json FROM audit_logs
       WHERE entity = 'kos_tickets' AND entity_id IN (SELECT value FROM json_each(?))
         AND action = 'KOS_TICKET_CHARGE' ORDER BY at, id`,
      ticketIds,
    )
    .flatMap(({ ticketId, after_json }): Charge[] => {
      const { amount, reason } = readJsonObject(after_json, 'audit_logs.after_json')
      return typeof amount === 'number' ? [{ ticketId, amount, reason: String(reason) }] : []
    })
