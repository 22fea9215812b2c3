import type { PeriodWindow } from '../../billing/plan/rent-plan-types'
import type { ScheduleTerms } from '../../billing/terms/terms'
import { dayBefore } from '../../values/days'
import { lastDayOf, type Stay, type StayTerms } from './lease-stays'

/**
 * Where all bills begin on one day, the last one of a lease is for that whole month, also for the first
 * days of the lease that renews it. These renewals, by the lease before.
 */
export type SharedMonths = ReadonlyMap<Stay, Stay>

export const sharedMonthsOf = (tenancies: readonly (readonly Stay[])[]): SharedMonths =>
  new Map(
    tenancies.flatMap((tenancy) =>
      tenancy.slice(1).flatMap((renewal, index): [Stay, Stay][] => {
        const isShared = renewal.startOn > renewal.movedInOn
        return isShared ? [[tenancy[index]!, renewal]] : []
      }),
    ),
  )

/** The periods of a lease, the last one with the days that it has of a renewal. */
export function windowsWithRenewal(
  terms: StayTerms,
  stay: Stay,
  renewal: Stay | undefined,
): readonly PeriodWindow[] {
  const windows = terms.windowsOf(stay)
  const last = windows.at(-1)
  if (!renewal || last?.to !== dayBefore(renewal.movedInOn)) return windows
  const [to] = [dayBefore(renewal.startOn), lastDayOf(renewal) ?? '9999'].sort()
  return to! > last.to ? [...windows.slice(0, -1), { ...last, to: to! }] : windows
}

/** The terms of both, each for its own days; until the first ones of a renewal hold, those before go on. */
export function historyWithRenewal(
  terms: StayTerms,
  stay: Stay,
  renewal: Stay | undefined,
): readonly ScheduleTerms[] {
  const own = terms.historyOf(stay)
  if (!renewal) return own
  const { movedInOn } = renewal
  const before = own.filter(({ effectiveOn }) => effectiveOn < movedInOn)
  return [...before, ...terms.historyOf(renewal)]
}
