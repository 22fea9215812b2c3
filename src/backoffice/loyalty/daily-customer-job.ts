/*
 * Does the loyalty upkeep of a store once per local day: points expire, tiers are found anew,
 * birthday gifts go out. The day of the last run is kept in the settings, so it outlasts a
 * restart, while the moment of the last extra look for gifts is held in memory. A sign-in after
 * the day's run leads at most to such a look.
 */
import { appClock, isoUtc } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { isModuleOn } from '../../store/module-flags'
import { MINUTE } from '../../store/periodic-work'
import { readSettingObject, writeSetting } from '../../store/settings'
import type { StoreService } from '../../store/store-service'
import { localDay } from '../../values/days'
import { grantBirthdayGifts } from './birthday-gifts'
import { expireOldPoints } from './expire-points'
import { loyaltyEnabled } from './loyalty-config'
import { refreshAllCustomerTiers } from './member-tiers'

const LAST_RUN = 'crm.daily'
const GIFTS_PAUSE = 10 * MINUTE

/** Once a day on each phone; says whether it ran. */
export function runDailyCustomerJob(store: StoreService, now: Date): boolean {
  const { db } = store
  const today = localDay(now)
  if (readSettingObject(db, LAST_RUN).lastRun === today || !isModuleOn(db, 'loyalty')) return false
  db.transaction(() => {
    if (loyaltyEnabled(db)) {
      // The tiers are refreshed before the gifts, which go by the tier stored with the customer.
      expireOldPoints(store, now)
      refreshAllCustomerTiers(db, now)
      grantBirthdayGifts(store, now)
    }
    // Also noted when the rules have loyalty off, so the full job first runs on the day after it
    // is switched on.
    writeSetting(db, LAST_RUN, { lastRun: today }, isoUtc(now))
  })
  return true
}

const giftsTriedAt = new WeakMap<LocalDb, number>()

/** After each sign-in: a birthday may have been entered since the job ran. */
export function runDailyCustomerJobIfDue(store: StoreService) {
  const now = appClock()
  if (runDailyCustomerJob(store, now)) return
  if (now.getTime() - (giftsTriedAt.get(store.db) ?? 0) < GIFTS_PAUSE) return
  giftsTriedAt.set(store.db, now.getTime())
  grantBirthdayGifts(store, now)
}
