import type { Month } from '../../billing/terms/terms'
import type { LocalDb } from '../../db/local-db'
import { MINUTE } from '../../store/periodic-work'
import { addDays, type Day, dayBefore, daysBetween, laterDay } from '../../values/days'
import { isBilledLater, loadStays, wholeTenancyOf } from '../charges/lease-stays'
import { isNewTenant, MeterAccount, type MeterHistory } from '../charges/meter-account'
import { type HeldMeter, loadMeterHistories } from '../charges/meter-histories'
import type { MeterKind } from '../charges/meter-readings'
import { inOrder, isLater, type UseReading } from '../charges/use-readings'
import { utilityOfMeter } from '../settings/utility-rules'
import type { KnownNewMeter } from './meter-values'
import type { UnitMeterRules } from './unit-meter-rules'

/** What a value that somebody reads today would mean. */
export interface MeterNow {
  /** The months of the bills that it is for. */
  periods: readonly Month[]
  /** The value that it has to follow. */
  last: UseReading | undefined
  /** What these bills take beside the use since then: it was read for none that stands. */
  unbilledMilli: number
  /** What was read for the first of these bills already. */
  current: UseReading[]
  /** Noted with that; what is read in its place may still belong to it. */
  newMeter: KnownNewMeter | null
  /** All readings that a new one takes the place of, those of other phones too. */
  replaced: readonly UseReading[]
  /** Where a smaller value counts from: it also puts right the last one, which no issued bill has. */
  correction: Correction | null
  /** What is left if the last value was mistyped, as only a person can tell; null: a bill has it. */
  mistyped: Mistyped | null
  /** Phones read different values: somebody has to choose. */
  isDisputed: boolean
  isDone: boolean
  /** Somebody new has no value of their own yet. */
  isUnread: boolean
  /** The value is the one with which they begin, also where it puts right that of the same day. */
  isOpening: boolean
}

export interface Correction {
  periods: readonly Month[]
  last: UseReading | undefined
  replaced: readonly UseReading[]
}

export interface Mistyped {
  readings: readonly UseReading[]
  /** The value before it. */
  last: UseReading | undefined
  /** Noted with it: what is read in its place may still belong to that one. */
  newMeter: KnownNewMeter | null
  /**
   * Up to which the next value is usual. Only while no bill has the first value of the tenant: after that a
   * wrong one mends itself with the next bill.
   */
  usualMilli: number
}

export interface MeterOfRoom {
  unitId: string
  meter: MeterKind
  rules: UnitMeterRules
}

/** The number of queries doesn't grow with the house. */
export function metersNow(db: LocalDb, meters: readonly MeterOfRoom[], day: Day): MeterNow[] {
  const histories = historiesOf(db, meters, day)
  return meters.map((meter, index) => meterNow(meter, histories[index]!, day))
}

function historiesOf(db: LocalDb, meters: readonly MeterOfRoom[], day: Day) {
  const month = `${day.slice(0, 7)}-01`
  const held = meters.map(({ unitId, meter, rules }): HeldMeter => {
    const { tenancy, signedOn, firstOpen } = rules
    const since = signedOn && signedOn < month ? signedOn : month
    return { unitId, meter, tenancy, since, firstOpen }
  })
  const histories = loadMeterHistories(db, held)
  // Rarely a tenant has been billed nothing since renewing: then all that they renewed counts.
  const longer = held.flatMap(({ tenancy: [first] }, index) =>
    first?.previousId && !histories[index]!.own.some(({ billed }) => billed) ? [index] : [],
  )
  if (longer.length === 0) return histories
  const leaseIds = longer.map((index) => held[index]!.tenancy.at(-1)!.leaseId)
  const stays = loadStays(db, leaseIds)
  const whole = longer.map((index, at) => ({
    ...held[index]!,
    tenancy: wholeTenancyOf(stays, leaseIds[at]!),
  }))
  for (const [at, history] of loadMeterHistories(db, whole).entries()) {
    histories[longer[at]!] = history
  }
  return histories
}

const RECENT_DAYS = 14

/** More than hardly any room uses on a day, also with an air conditioner. */
const usualADay: Record<MeterKind, number> = { LISTRIK: 10_000, AIR: 500, TOKEN_KWH: 0 }

/**
 * At the earliest. The old books of an imported house don't say when they were written: the last bill in them
 * may be a month old.
 */
function readOn({ context, takenOn }: UseReading, { movedInOn }: MeterHistory): Day {
  return context === 'MASUK' ? laterDay(movedInOn, addDays(takenOn, -31)) : takenOn
}

/** It was typed once, for several bills. */
const isSameValue = (one: UseReading | undefined, other: UseReading) =>
  one?.valueMilli === other.valueMilli && one.takenOn === other.takenOn

/** In one go, whatever day each is for: a meter may show the same again a month later. */
const isTypedWith = (one: UseReading, other: UseReading) =>
  one.valueMilli === other.valueMilli &&
  Math.abs(Date.parse(one.at) - Date.parse(other.at)) < MINUTE

const valuesOf = (readings: readonly UseReading[]) =>
  new Set(readings.map(({ valueMilli }) => valueMilli)).size

/**
 * A value is for the bills of which phones disagree, or else for all that wait for one. Where none does,
 * it puts the last one right, with all bills that this one ended.
 */
function meterNow({ meter, rules }: MeterOfRoom, history: MeterHistory, day: Day): MeterNow {
  const { drafted, tenancy } = rules
  const utility = utilityOfMeter(meter)
  const account = new MeterAccount(history, (on) => rules.isMeteredOn(utility, on))
  const { known } = account
  // A meter that was never read before begins with what is read now, or was in the last days.
  const isFirst = tenancy.length > 0 && known.every((value) => isFirstValue(value, history, day))
  const isFirstOfToday = isFirst && known.every(({ takenOn }) => takenOn === day)
  const next =
    isFirstOfToday || isFirstDay(rules, day) ? firstPeriods(rules, day) : rules.openPeriods
  // A value for a bill of the lease before can still be put right; the next bill takes what nobody read.
  const earlier = rules.earlierPeriods.filter(
    (period) => !next.includes(period) && account.monthly(period).length > 0,
  )
  const open = [...earlier, ...next]
  const read = new Map(open.map((period) => [period, account.monthly(period)]))
  const of = (period: Month) => read.get(period) ?? []
  const disputed = open.filter((period) => valuesOf(of(period)) > 1)
  const unread = open.filter((period) => of(period).length === 0)
  const newestOf = (periods: readonly Month[]) =>
    periods
      .flatMap((period) => of(period).slice(-1))
      .sort(inOrder)
      .at(-1)
  const newest = newestOf(open)
  const readLast = open.filter((period) => newest && isSameValue(of(period).at(-1), newest))
  const periods = [disputed, unread].find((some) => some.length > 0) ?? readLast
  const lastBut = (replaced: readonly UseReading[]) =>
    known.findLast((reading) => !replaced.includes(reading))
  const replaced = isFirstOfToday ? known : periods.flatMap(of)
  const last = lastBut(replaced)
  // Other bills that can still change take the use up to their own values.
  const planned = newestOf(open.filter((period) => !periods.includes(period)))
  const plannedMilli = planned ? Math.max(0, account.untakenUpTo(planned)) : 0
  const correction =
    periods === unread && readLast.length > 0
      ? { periods: [...readLast, ...unread], replaced: readLast.flatMap(of) }
      : isFirst && !isFirstOfToday
        ? { periods: firstPeriods(rules, day), replaced: known }
        : null
  const first = account.comings.at(-1)
  // The value that put right the one with which the room came to the meter stands in its place, too.
  const wrong = known.filter(
    (reading) =>
      last && (isSameValue(reading, last) || (reading === first && isTypedWith(reading, last))),
  )
  const isBilled = history.own.some((value) => value.billed && (!first || isLater(value, first)))
  const usualSince = (reading: UseReading) =>
    Math.max(1, daysBetween(readOn(reading, history), day)) * usualADay[meter]
  const newMeterOf = (
    replaced: UseReading | undefined,
    last: UseReading | undefined,
  ): KnownNewMeter | null => {
    const newMeter = replaced?.newMeters.at(-1)
    if (!replaced || !newMeter || !last) return null
    return {
      ...newMeter,
      hasLast: isLater(last, replaced),
      usualMilli: usualSince(last),
      shownMilli: replaced.valueMilli + 2 * usualSince(replaced),
    }
  }
  // Whatever a meter shows when a room comes to it.
  const lastButWrong = first && wrong.includes(first) ? undefined : lastBut([...replaced, ...wrong])
  const lastRead = history.own.findLast(({ context }) => context === 'BULANAN')
  const isRecent = lastRead !== undefined && lastRead.takenOn >= addDays(day, -RECENT_DAYS)
  return {
    periods,
    last,
    // The use in an empty room is nobody's.
    unbilledMilli: last && tenancy.length > 0 ? account.untakenUpTo(last) - plannedMilli : 0,
    current: of(periods[0]!),
    newMeter: newMeterOf(of(periods[0]!).at(-1), last),
    replaced,
    correction: correction && { ...correction, last: lastBut(correction.replaced) },
    mistyped:
      last &&
      wrong.every((reading) => isOnNoBill(reading, history) && !account.leavings.includes(reading))
        ? {
            readings: wrong,
            last: lastButWrong,
            newMeter: newMeterOf(
              wrong.find(({ newMeters }) => newMeters.length > 0),
              lastButWrong,
            ),
            usualMilli: isBilled ? Number.POSITIVE_INFINITY : last.valueMilli + usualSince(last),
          }
        : null,
    isDisputed: disputed.length > 0,
    isDone:
      disputed.length === 0 &&
      (unread.length === 0 || (isRecent && !unread.some((period) => drafted.has(period)))),
    ...openingOf(rules, history, day),
  }
}

/**
 * The value with which a tenant begins is kept for a month before their first bill, so that no later one
 * takes its place: what somebody reads on their first day, or first of all on that meter.
 */
function firstPeriods(
  { tenancy, openPeriods, drafted }: UnitMeterRules,
  day: Day,
): readonly Month[] {
  // Who has paid for months ahead is read in each of them.
  const [month] = [tenancy[0]!.startOn.slice(0, 7), day.slice(0, 7)].sort()
  const before = dayBefore(`${month}-01`).slice(0, 7)
  return [before, ...openPeriods.filter((period) => drafted.has(period))]
}

const isFirstDay = ({ tenancy: [first] }: UnitMeterRules, day: Day) =>
  first !== undefined && !first.previousId && first.movedInOn === day

/** That of a check, of the room's own page or of the old books is not replaced without a word. */
const isFirstValue = (value: UseReading, { own }: MeterHistory, day: Day) =>
  own.includes(value) &&
  !value.billed &&
  value.takenOn >= addDays(day, -RECENT_DAYS) &&
  value.context === 'BULANAN'

/** Neither has whoever lived there before been read out with it. */
const isOnNoBill = (value: UseReading, { own }: MeterHistory) =>
  !value.billed &&
  ['BULANAN', 'MASUK', 'GANTI_CARA'].includes(value.context) &&
  (own.includes(value) || value.leaseId === null)

function openingOf({ tenancy: [first], leaseId }: UnitMeterRules, history: MeterHistory, day: Day) {
  // Whoever renewed is no new tenant, and who has signed for a later day is one already.
  const isNew =
    leaseId !== null && (!first || (!first.previousId && isNewTenant(first.movedInOn, day)))
  const values = history.own.filter(
    (value) => !value.isDeleted && (first !== undefined || value.leaseId === leaseId),
  )
  const isOfToday = ({ context, takenOn }: UseReading) => context === 'MASUK' && takenOn === day
  const isAsked = isNew || (isBilledLater(first) && !history.before)
  return { isUnread: isAsked && values.length === 0, isOpening: isNew && values.every(isOfToday) }
}
