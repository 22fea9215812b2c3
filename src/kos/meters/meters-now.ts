import type { Month } from '../../billing/terms/terms'
import type { LocalDb } from '../../db/local-db'
import { addDays, type Day } from '../../values/days'
import { loadStays, wholeTenancyOf } from '../billing/lease-stays'
import { inOrder, MeterAccount, type MeterHistory, type UseReading } from '../billing/meter-account'
import { type HeldMeter, loadMeterHistories } from '../billing/meter-histories'
import type { MeterKind } from '../billing/meter-readings'
import { utilityOfMeter } from '../settings/utility-rules'
import type { UnitMeterRules } from './unit-meter-rules'

/** What a value that somebody reads today would mean. */
export interface MeterNow {
  /** The months of the bills that it is for. */
  periods: readonly Month[]
  /** Where the use is counted from. */
  last: UseReading | undefined
  /** What was read for the first of these bills already. */
  current: UseReading[]
  /** All readings that a new one takes the place of, those of other phones too. */
  replaced: UseReading[]
  /** Where a smaller value counts from: it also puts right the last one, which no issued bill has. */
  correction: Correction | null
  /** Phones read different values: somebody has to choose. */
  isDisputed: boolean
  isDone: boolean
  /** The tenant has no value of their own yet. */
  isUnread: boolean
}

export interface Correction {
  periods: readonly Month[]
  last: UseReading | undefined
  replaced: UseReading[]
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

const valuesOf = (readings: readonly UseReading[]) =>
  new Set(readings.map(({ valueMilli }) => valueMilli)).size

/**
 * A value is for the bills of which phones disagree, or else for all that wait for one. Where none does,
 * it puts the last one right, with all bills that this one ended.
 */
function meterNow({ meter, rules }: MeterOfRoom, history: MeterHistory, day: Day): MeterNow {
  const { openPeriods: open, drafted, tenancy, leaseId } = rules
  const utility = utilityOfMeter(meter)
  const account = new MeterAccount(history, (on) => rules.isMeteredOn(utility, on))
  const read = new Map(open.map((period) => [period, account.monthly(period)]))
  const of = (period: Month) => read.get(period) ?? []
  const disputed = open.filter((period) => valuesOf(of(period)) > 1)
  const unread = open.filter((period) => of(period).length === 0)
  const newest = open
    .flatMap((period) => of(period).slice(-1))
    .sort(inOrder)
    .at(-1)
  const isNewest = (reading: UseReading | undefined) =>
    reading?.valueMilli === newest?.valueMilli && reading?.takenOn === newest?.takenOn
  const readLast = open.filter((period) => newest && isNewest(of(period).at(-1)))
  const periods = [disputed, unread].find((some) => some.length > 0) ?? readLast
  for (const period of rules.earlierPeriods) {
    const value = open.includes(period) ? undefined : account.monthly(period).at(-1)
    if (value) account.take(value)
  }
  // Other bills have taken their part before.
  const takeAll = (taking: readonly Month[]) => {
    for (const period of taking) {
      const value = periods.includes(period) ? undefined : of(period).at(-1)
      if (value) account.take(value)
    }
  }
  takeAll(open.filter((period) => !readLast.includes(period)))
  const correction =
    periods === unread && readLast.length > 0
      ? {
          periods: [...readLast, ...unread],
          last: account.last,
          replaced: readLast.flatMap(of),
        }
      : null
  takeAll(readLast)
  const values = history.own.filter(({ isDeleted }) => !isDeleted)
  const replaced = periods.flatMap(of)
  const lastRead = history.own.findLast(({ context }) => context === 'BULANAN')
  const isRecent = lastRead !== undefined && lastRead.takenOn >= addDays(day, -RECENT_DAYS)
  return {
    periods,
    // The use in an empty room is nobody's: a value only has to fit those before it.
    last:
      tenancy.length > 0
        ? account.last
        : (values.findLast((value) => !replaced.includes(value)) ?? history.before),
    current: of(periods[0]!),
    replaced,
    correction,
    isDisputed: disputed.length > 0,
    isDone:
      disputed.length === 0 &&
      (unread.length === 0 || (isRecent && !unread.some((period) => drafted.has(period)))),
    // Also of who has signed for a later day.
    isUnread: !values.some((value) => tenancy.length > 0 || value.leaseId === leaseId),
  }
}
