import { sharedIds } from '../../src/db/shared-ids'
import { isDecided, jsonMapOrEmpty } from '../../src/kos/link-requests/link-requests'
import { type CloudCalls, Refusal } from './stand-in'
import type { Sync } from './sync'

/** What reaches a phone: texts by name. */
export type PhoneMessage = Record<string, string>

/**
 * Which phones want to be told, and what they would be told. No push service stands behind it: a test
 * hands the message to the app.
 */
export class PhoneMessages {
  /** By the id of the phone; a withdrawn one is gone. */
  readonly registrations = new Map<string, Record<string, unknown>>()
  readonly sent: PhoneMessage[] = []
  readonly calls: CloudCalls

  constructor(sync: Sync) {
    this.calls = {
      'POST /api/v1/sync/push-token': (call) => {
        const { deviceId } = sync.deviceOf(call)
        if (typeof call.body.token !== 'string')
          throw new Refusal(400, 'BAD_REQUEST', 'Tanpa token.')
        if (call.body.token) this.registrations.set(deviceId, call.body)
        else this.registrations.delete(deviceId)
      },
    }
    sync.onRow = (table, row) => {
      const message = this.registrations.size > 0 && messageOf(table, row)
      if (message) this.sent.push(message)
    }
  }
}

type Row = Record<string, unknown>

/** Of what tenants and guardians write on their pages, and of emergencies. */
function messageOf(table: string, row: Row): PhoneMessage | undefined {
  if (table === 'kos_link_requests') return ofRequest(row)
  if (table === 'kos_announcements' && row.kind === 'DARURAT') {
    return { type: 'kos_emergency', announcement_id: String(row.id) }
  }
  if (table !== 'kos_guardian_requests') return undefined
  return row.kind === 'BANGUNKAN' || row.kind === 'HUBUNGI'
    ? { type: 'kos_guard_task' }
    : { type: 'kos_wali', occupant_id: String(row.occupant_id) }
}

function ofRequest({ id, kind, payload_json }: Row) {
  const payload = jsonMapOrEmpty(payload_json as string | null)
  // Phones answer a request in its own row.
  if (isDecided(payload)) return undefined
  const { tap, ticketId, packageId } = payload
  const messages: Record<string, PhoneMessage> = {
    BUKTI: { type: 'kos_proof' },
    SETUJU: { type: 'kos_answer' },
    GANGGUAN: {
      type: tap === 'BAU_GAS' ? 'kos_gas' : 'kos_ticket',
      ticket_id: sharedIds.linkTicket(String(id)),
    },
    BERES: { type: 'kos_ticket', ticket_id: String(ticketId) },
    BUKA_LAGI: { type: 'kos_ticket', ticket_id: String(ticketId) },
    KLAIM_PAKET: { type: 'kos_package', ...(packageId ? { package_id: String(packageId) } : {}) },
    TAMU: { type: 'kos_guest' },
  }
  return messages[String(kind)] ?? { type: 'kos_request' }
}
