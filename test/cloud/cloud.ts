import { Accounts } from './accounts'
import { Reports } from './reports'
import { CloudFrame } from './stand-in'
import { Sync } from './sync'

/** Speaks the cloud's side to the app, in a test's own process or behind an address. */
export class StandInCloud extends CloudFrame {
  readonly accounts = new Accounts()
  readonly reports = new Reports(this.accounts)
  readonly sync = new Sync(this.accounts)

  constructor() {
    super()
    for (const { calls } of [this.accounts, this.reports, this.sync]) this.add(calls)
  }
}
