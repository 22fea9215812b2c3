import type { LocalDb } from '../db/local-db'
import type { Phone } from '../platform/phone'
import { ErrorLog } from '../support/error-log'
import { AppError } from '../values/app-error'
import { ApiClient } from './api-client'
import { changeRules } from './change-rules'
import type { DeviceInfo } from './device-info'
import { PeriodicWork } from './periodic-work'
import { maySignIn, type UserSession } from './session'
import { StoreService } from './store-service'

/** Everything that belongs to one open database; the sample store has a second one. */
export class AppContext {
  readonly db: LocalDb
  readonly phone: Phone
  readonly device: DeviceInfo
  readonly cloud: ApiClient
  readonly errorLog: ErrorLog
  readonly work: PeriodicWork
  /** In the sample store: the phone's own one, which waits underneath. */
  readonly own: AppContext | undefined
  #session: UserSession | undefined
  #isFollowing = false

  constructor(parts: { db: LocalDb; phone: Phone; device: DeviceInfo; own?: AppContext }) {
    this.db = parts.db
    this.phone = parts.phone
    this.device = parts.device
    this.own = parts.own
    this.cloud = new ApiClient(parts)
    this.errorLog = new ErrorLog(parts.db)
    this.work = new PeriodicWork((error) => this.errorLog.report(error, 'job'))
    // Also when another phone switched the account off.
    this.db.onChange((changed) => {
      const { db, session } = this
      if (session && changed.has('users') && !maySignIn(db, session.userId)) this.setUser(undefined)
    })
    this.db.onChange((changed) => this.#followRules(changed))
  }

  #followRules(changed: ReadonlySet<string>) {
    // One that fails and is undone would otherwise start itself for ever. Rows of other phones come one by
    // one: what follows from them waits until all are there.
    if (this.#isFollowing || changed.has('sync_flags')) return
    this.#isFollowing = true
    for (const rule of changeRules) {
      try {
        rule(this, changed)
      } catch (error) {
        // What people did stands.
        this.errorLog.record(error, 'rule')
      }
    }
    this.#isFollowing = false
  }

  get session() {
    return this.#session
  }

  /** Signs in, or out without a session. */
  setUser(session: UserSession | undefined) {
    this.#session = session
    this.db.touch('session')
    if (session) this.work.signedIn()
  }

  store() {
    if (!this.#session) throw new AppError('UNAUTHENTICATED', 'Silakan login terlebih dahulu')
    return new StoreService(this, this.#session)
  }
}
