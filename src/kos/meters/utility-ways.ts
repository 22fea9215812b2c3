/*
 * Gathers what a screen needs to show and change how a tenant pays for electricity and water. Each
 * utility is worked out in the same way from the lease's rule on the chosen day, with the last
 * meter reading and the modes that can be picked next.
 */
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { type Day, daysBetween } from '../../values/days'
import { lastReadingUntil } from '../charges/meter-readings'
import { loadKosUnit } from '../rooms/room-records'
import {
  meteredUtilities,
  type Utility,
  utilityModes,
  utilityRuleText,
} from '../settings/utility-rules'
import { loadKosLease } from '../tenancies/lease-records'
import { leaseUtilityRule } from './change-utility-mode'

export type UtilityWays = ReturnType<typeof utilityWays>

/** How the tenant of a lease pays for electricity and water on a day, and how else they could. */
export function utilityWays(store: StoreService, leaseId: string, day?: Day) {
  store.requirePermission('services.manage')
  const { db } = store
  const lease = loadKosLease(db, leaseId)
  const today = businessToday(db)
  // The rules and readings follow the day asked for, while today and daysSinceStart in the result
  // stay with the real today.
  const on = day ?? today
  // The current mode is offered again only if it has a price: SUBMETER comes back as "tarif baru",
  // TOKEN is left out as choosing it would change nothing.
  const way = (utility: Utility) => {
    const rule = leaseUtilityRule(db, lease, utility, on)
    const { meter, mode: meteredMode, price, unit } = meteredUtilities[utility]
    return {
      text: utilityRuleText(utility, rule),
      mode: rule.mode,
      meteredMode,
      unit,
      /** What the new amounts start from when only the price changes. */
      priceIdr: (rule.mode === meteredMode ? rule[price] : rule.amount_idr) ?? 0,
      fixedIdr: rule.fixed_idr ?? 0,
      per: rule.per ?? ('UNIT' as const),
      lastMilli: lastReadingUntil(db, lease.unit_id, meter, on)?.valueMilli ?? null,
      options: utilityModes[utility]
        .filter(({ code }) => code !== rule.mode || tariffModes.has(code))
        .map(({ code, short }) => ({
          value: code,
          label: code === rule.mode ? `${short}, tarif baru` : short,
        })),
    }
  }
  // A lease that starts later, or has no start day, counts as 0 days.
  return {
    roomCode: loadKosUnit(db, lease.unit_id).code,
    today,
    daysSinceStart: lease.start_on ? Math.max(0, daysBetween(lease.start_on, today)) : 0,
    electricity: way('electricity'),
    water: way('water'),
  }
}

/** The ways that have a price. */
const tariffModes = new Set(['SUBMETER', 'METERAN', 'TETAP'])
