/*
 * Switches sync off on random phones for some days and on again when the time is over. The map
 * holds the absent phones, each with the moment its absence ends; no timer runs, so pass has to be
 * called again and again with the current time.
 */
import { DAY } from '../../src/store/periodic-work'
import { loadSyncSettings } from '../../src/store/sync-settings'
import { switchSyncOn } from '../../src/sync/membership/switch-sync'
import type { Random } from '../money/random'
import { signInAs } from '../store'
import type { HousePhone } from './phone'

/** Sync is switched off for days, on several phones at once, and on again. */
export function daysWithoutSync(ownerId: string, random: Random) {
  const until = new Map<HousePhone, number>()

  async function set(phone: HousePhone, isOn: boolean) {
    const { house, userId } = phone
    signInAs(house, ownerId)
    const { deviceCode } = loadSyncSettings(house.db)
    if (isOn) await switchSyncOn(house.app.store(), deviceCode!)
    else house.core.sync.switchOff()
    signInAs(house, userId)
  }

  async function end(phone: HousePhone) {
    // Does nothing for a phone that is not absent, as delete gives false then.
    if (until.delete(phone)) await set(phone, true)
  }

  return {
    async pass(phone: HousePhone, now: number) {
      const last = until.get(phone)
      if (last === undefined && random.percent(3)) {
        await set(phone, false)
        until.set(phone, now + random.from(1, 10) * DAY)
      } else if (last !== undefined && now > last) await end(phone)
    },
    end,
    isAbsent: (phone: HousePhone) => until.has(phone),
  }
}
