import type { LocalDb } from '../../db/local-db'
import { findRow } from '../../db/rows'
import { readJsonObject } from '../../values/json'
import { ticketMoves } from './ticket-moves'
import type { TicketView } from './ticket-records'

const GAS_SMELL = 'BAU_GAS'

/** Whom a smell of gas endangers, as long as nobody has dealt with it; null: nobody is warned from here. */
export function gasAlarm(db: LocalDb, ticket: TicketView) {
  const { urgency, status, location_id: id, location_name: name } = ticket
  const isOpen = ticketMoves(status).length > 0
  if (urgency !== 'DARURAT' || !isOpen || !isGasSmell(db, ticket)) return null
  return { building: id && name ? { id, name } : null }
}

/** Staff may have written over the note; the tenant's own report says it as well. */
function isGasSmell(db: LocalDb, { request_id, internal_note }: TicketView) {
  if (internal_note === `Tombol tautan: ${GAS_SMELL}`) return true
  const request = findRow(db, 'kos_link_requests', request_id)
  const { tap } = readJsonObject(request?.payload_json, 'kos_link_requests.payload_json')
  return tap === GAS_SMELL
}
