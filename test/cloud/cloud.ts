import { Accounts } from './accounts'
import { Directory } from './directory'
import { GateClock } from './gate-clock'
import { LinkPages } from './link-pages'
import { PhoneMessages } from './phone-messages'
import { Photos } from './photos'
import { regionCalls } from './regions'
import { Relay } from './relay'
import { Reports } from './reports'
import { CloudFrame } from './stand-in'
import { Support } from './support'
import { Sync } from './sync'
import { Tenants } from './tenants'
import { Updates } from './updates'

/** Speaks the cloud's side to the app, in a test's own process or behind an address. */
export class StandInCloud extends CloudFrame {
  /**
   * Fields are filled in the order written, so `accounts` and `sync` have to stand above the parts
   * that take them.
   */
  readonly accounts = new Accounts()
  readonly sync = new Sync(this.accounts)
  readonly directory = new Directory(this.accounts)
  readonly gateClock = new GateClock(this.accounts)
  readonly linkPages = new LinkPages(this.accounts)
  readonly phoneMessages = new PhoneMessages(this.sync)
  readonly photos = new Photos(this.accounts, this.sync)
  readonly relay = new Relay(this.accounts)
  readonly reports = new Reports(this.accounts)
  readonly support = new Support(this.accounts)
  readonly tenants = new Tenants(this.accounts, this.sync)
  readonly updates = new Updates()

  /**
   * The fields are filled as soon as `super()` returns, so the calls of each part are ready here.
   * A new part needs a line below as well as its field, or its calls are not added.
   */
  constructor() {
    super()
    this.add(this.accounts.calls)
    this.add(this.sync.calls)
    this.add(this.directory.calls)
    this.add(this.gateClock.calls)
    this.add(this.linkPages.calls)
    this.add(this.phoneMessages.calls)
    this.add(this.photos.calls)
    this.add(this.relay.calls)
    this.add(this.reports.calls)
    this.add(this.support.calls)
    this.add(this.tenants.calls)
    this.add(this.updates.calls)
    this.add(regionCalls)
  }
}
