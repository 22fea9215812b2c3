import type { Accounts } from './accounts'
import type { CloudCall, CloudCalls } from './stand-in'

/** What phones tell by themselves: contacts, how they are, and e-mails to be sent on. */
export class Reports {
  readonly contacts: unknown[] = []
  readonly devices: CloudCall['body'][] = []
  readonly emails: CloudCall['body'][] = []
  readonly calls: CloudCalls

  constructor(accounts: Accounts) {
    this.calls = {
      'POST /api/v1/devices/contacts': (call) => {
        accounts.deviceOf(call)
        this.contacts.push(...(call.body.contacts as unknown[]))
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
