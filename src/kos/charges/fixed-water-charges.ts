/*
 * Finds what must be charged or returned when a room changes to or from a fixed water price within
 * a period. Each period is cut into spans by the terms in effect, and the days of the fixed spans
 * are set beside what the bill asked or the plan would ask. `daysToMakeUp` turns that comparison
 * into charges, taking into account the days already made up.
 */
import { livingThereOn } from '../../billing/plan/rent-plan'
import type { OccupantSpan, PeriodWindow } from '../../billing/plan/rent-plan-types'
import { entryInEffect } from '../../billing/terms/schedule-terms'
import type { ScheduleTerms } from '../../billing/terms/terms'
import { type Day, dayBefore } from '../../values/days'
import type { Charge } from './charge-periods'
import { daysFromTo, daysToMakeUp, type MadeUpDays, type MonthlyBill } from './monthly-days'

const FIXED_WATER = 'TETAP'

/** Whether the room came to a fixed price for water, or left it, while the lease ran. */
export const changedFixedWater = (history: readonly ScheduleTerms[]) =>
  new Set(history.map(({ terms }) => terms.water.mode === FIXED_WATER)).size > 1

interface FixedWater {
  leaseId: string
  history: readonly ScheduleTerms[]
  windows: readonly PeriodWindow[]
  /** undefined: the terms say how many live there. */
  occupants: readonly OccupantSpan[] | undefined
  bills: readonly MonthlyBill[]
  madeUp: readonly MadeUpDays[]
}

/** The days of a month in which the room came to a fixed price for water, or left it. */
export function fixedWaterCharges(water: FixedWater): Charge[] {
  const { leaseId, history, windows, bills, madeUp } = water
  const item = { leaseId, kind: 'WATER', code: 'WATER', name: 'Air (biaya tetap)' } as const
  return windows.flatMap((window) => {
    const spans = termsIn(window, history)
    const fixed = spans.filter(({ entry }) => entry?.terms.water.mode === FIXED_WATER)
    // The price on the first day decides what the plan asks for the month. A room that comes to
    // the fixed price later has nothing planned, and `cameFor` carries its price instead.
    const startsFixed = fixed[0]?.from === window.from
    const planned = startsFixed ? monthlyPrice(water, window.from) : undefined
    const bill = bills.find(({ from }) => from === window.from)
    const line = bill?.lines.find(({ code }) => code === item.code)
    // Once there is a bill, its own line counts, not the plan: 3 persons at 20,000 give 60,000. A
    // bill without a water line leaves this undefined, as if nothing had been asked.
    const askedIdr = bill ? line && line.count * line.monthlyIdr : planned
    const notedAt = spans.map(({ entry }) => entry?.at ?? '').sort()
    // The days of separate fixed spans are added up. If the price was fixed from 15 January and
    // changed on 1 February, that makes 17 days. Without a fixed span, `days` is 0 and both ends
    // fall back to the start of the period.
    const use = {
      window,
      days: fixed.reduce((sum, { from, to }) => sum + daysFromTo(from, to), 0),
      billed: askedIdr === undefined ? undefined : { monthlyIdr: askedIdr, count: 1 },
      issuedAt: bill?.issuedAt ?? null,
      isCancelled: bill?.isCancelled ?? false,
      monthlyIdr: planned,
      cameFor: fixed[0] && !startsFixed ? monthlyPrice(water, fixed[0].from) : undefined,
      from: fixed[0]?.from ?? window.from,
      until: fixed.at(-1)?.to ?? window.from,
      cameAt: notedAt.at(-1)!,
      leftAt: notedAt.at(-1)!,
    }
    return daysToMakeUp(item, use, madeUp)
  })
}

/** Which terms hold from when to when in a period. */
function termsIn({ from, to }: PeriodWindow, history: readonly ScheduleTerms[]) {
  const changes = history.map(({ effectiveOn }) => effectiveOn)
  // A change on the first day needs no cut, as `entryInEffect` finds it for `from` already. The
  // set drops a second change on the same day, which would otherwise make a span that ends before
  // it starts.
  const starts = [from, ...new Set(changes.filter((day) => from < day && day <= to))].sort()
  return starts.map((start, index) => {
    const next = starts[index + 1]
    return { from: start, to: next ? dayBefore(next) : to, entry: entryInEffect(history, start) }
  })
}

function monthlyPrice({ history, occupants }: FixedWater, day: Day) {
  const terms = entryInEffect(history, day)?.terms
  // Before there are terms, water costs nothing.
  if (!terms) return 0
  const persons = occupants ? livingThereOn(occupants, day) : terms.occupants
  return terms.water.amountIdr * (terms.water.per === 'PERSON' ? persons : 1)
}
