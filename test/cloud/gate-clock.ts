import type { Accounts } from './accounts'
import type { CloudCalls } from './stand-in'

const MINUTE = 60_000

/** Tells a guard post by how many minutes its clock is ahead of the cloud's. */
export class GateClock {
  /** The cloud's own time; tests set it. */
  now = () => new Date()
  readonly calls: CloudCalls

  constructor(accounts: Accounts) {
    this.calls = {
      'POST /api/v1/kos/gate/clock': (call) => {
        accounts.deviceOf(call)
        const ahead = Date.parse(String(call.body.deviceNow)) - this.now().getTime()
        return { skewMinutes: Math.round(ahead / MINUTE) }
      },
    }
  }
}
