import type { Accounts } from './accounts'
import { type CloudCall, type CloudCalls, Refusal } from './stand-in'

/** What phones tell by themselves: contacts, how they are, and e-mails to be sent on. */
export class Reports {
  readonly contacts: unknown[] = []
  readonly devices: CloudCall['body'][] = []
  readonly emails: CloudCall['body'][] = []
  /** Contacts that the cloud doesn't take. It names the first of them, and takes none. */
  isWrongContact = (_localId: string) => false
  readonly calls: CloudCalls

  constructor(accounts: Accounts) {
    this.calls = {
      'POST /api/v1/devices/contacts': (call) => {
        accounts.deviceOf(call)
        const contacts = call.body.contacts as { localId: string }[]
        const wrong = contacts.findIndex(({ localId }) => this.isWrongContact(localId))
        if (wrong >= 0) throw new Refusal(400, 'VALIDATION_ERROR', `contacts[${wrong}].phone salah`)
        this.contacts.push(...contacts)
      },
      'POST /api/v1/devices/report': (call) => {
        accounts.deviceOf(call)
        this.devices.push(call.body)
      },
      'POST /api/v1/devices/email': (call) => {
        accounts.deviceOf(call)
        this.emails.push(call.body)
      },
    }
  }
}
