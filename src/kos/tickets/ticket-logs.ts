import { nextEntryAt } from '../../db/entry-time'
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { findRow, insertRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import type { Actor } from '../../store/audit'
import { syncDeviceCode } from '../../store/sync-settings'

export interface TicketEvent {
  /** The same as `to` when the event leaves the status alone; none for the report itself. */
  from?: string
  to: string
  /** Both cleaned by the caller. */
  tenantNote?: string | null
  internalNote?: string | null
  photoIds?: readonly string[]
  /** A shared id, for what two phones may record at once: the second one writes nothing. */
  id?: string
  at?: string
}

/** Belongs in the transaction of what happened to the ticket. */
export function addTicketLog({ db, session }: Actor, ticketId: string, event: TicketEvent) {
  const row = newRow()
  const { id = row.id, at = nextEntryAt(db, 'kos_ticket_logs', ticketId), photoIds = [] } = event
  if (findRow(db, 'kos_ticket_logs', id)) return
  insertRow(db, 'kos_ticket_logs', {
    ...row,
    id,
    at,
    ticket_id: ticketId,
    from_status: event.from ?? null,
    to_status: event.to,
    tenant_note: event.tenantNote ?? null,
    internal_note: event.internalNote ?? null,
    photo_ids_json: photoIds.length > 0 ? JSON.stringify(photoIds) : null,
    user_id: session?.userId ?? null,
    device_code: syncDeviceCode(db),
  })
}

export type TicketLogRow = Row<'kos_ticket_logs'> & { user_name: string | null }

/** The history of a ticket, oldest first. */
export const ticketLogRows = (db: LocalDb, ticketId: string) =>
  db.select<TicketLogRow>(
    `SELECT l.*, u.name AS user_name FROM kos_ticket_logs l LEFT JOIN users u ON u.id = l.user_id
     WHERE l.ticket_id = ? AND l.deleted_at IS NULL ORDER BY l.at, l.id`,
    [ticketId],
  )
