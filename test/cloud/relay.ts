/*
 * Takes batches of messages from phones, lets a replaceable function decide the outcome of each,
 * and keeps those that count as sent. Both calls go through deviceOf first, so when it throws,
 * nothing is sent.
 */
import type { Accounts } from './accounts'
import { type CloudCalls, Refusal } from './stand-in'

interface RelayMessage {
  id: string
  to: string
  body: string
}

/** Sends WhatsApp messages for phones. */
export class Relay {
  status = { enabled: true, available: true }
  readonly sent: RelayMessage[] = []
  /** What becomes of a message; nothing: it is left out of the answer. */
  resultOf: (message: RelayMessage) => { status: string; error?: string } | undefined = () => ({
    status: 'SENT',
  })
  readonly calls: CloudCalls

  constructor(accounts: Accounts) {
    this.calls = {
      'GET /api/v1/devices/whatsapp': (call) => {
        accounts.deviceOf(call)
        return this.status
      },
      'POST /api/v1/devices/whatsapp/send': (call) => {
        accounts.deviceOf(call)
        if (!this.status.enabled) throw new Refusal(403, 'WHATSAPP_DISABLED', 'WhatsApp dimatikan.')
        const messages = call.body.messages as RelayMessage[]
        return { results: messages.flatMap((message) => this.#send(message)) }
      },
    }
  }

  /**
   * Gives a list of one or none, which flatMap joins, so a message without a result vanishes from
   * the answer. The result is spread last so that its own error replaces the null.
   */
  #send(message: RelayMessage) {
    const result = this.resultOf(message)
    if (result?.status === 'SENT') this.sent.push(message)
    return result ? [{ id: message.id, error: null, ...result }] : []
  }
}
