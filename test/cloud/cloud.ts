import { Accounts } from './accounts'
import { LinkPages } from './link-pages'
import { Photos } from './photos'
import { Reports } from './reports'
import { CloudFrame } from './stand-in'
import { Sync } from './sync'
import { Tenants } from './tenants'

/** Speaks the cloud's side to the app, in a test's own process or behind an address. */
export class StandInCloud extends CloudFrame {
  readonly accounts = new Accounts()
  readonly linkPages = new LinkPages(this.accounts)
  readonly reports = new Reports(this.accounts)
  readonly sync = new Sync(this.accounts)
  readonly photos = new Photos(this.accounts, this.sync)

  constructor() {
    super()
    const subjects = [this.accounts, this.linkPages, this.reports, this.sync]
    for (const { calls } of subjects) this.add(calls)
    for (const { calls } of [this.accounts, this.reports, this.sync, this.photos]) this.add(calls)
  readonly tenants = new Tenants(this.accounts, this.sync)

  constructor() 
    super()
    for (const { calls } of [this.accounts, this.reports, this.sync, this.tenants]) {
      this.add(calls)
    }
}
