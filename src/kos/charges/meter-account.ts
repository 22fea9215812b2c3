import type { Month } from '../../billing/terms/terms'
import { addDays, type Day } from '../../values/days'
import { type CountedMeter, countMeter, usedSince } from './meter-count'
import { inOrder, isLater, isMonthlyOf, type UseReading } from './use-readings'

/** What was read of a meter while one tenant had it, in the order in which it was taken. */
export interface MeterHistory {
  /** By whomever: all tell what happened to the meter. */
  readings: readonly UseReading[]
  /** Those that are for the tenant's bills. */
  own: readonly UseReading[]
  movedInOn: Day
  /** What the room showed last up to that day. */
  before: UseReading | undefined
  /** When the tenant before left it with a value of their own; empty: nobody did. */
  leftOn: Day
  /** All bills of earlier months are out. */
  firstOpen: Month
}

export interface MeterUse {
  opening: UseReading
  closing: UseReading
  /** undefined: a value is smaller than the one before it. */
  milli: number | undefined
  /** In between, by bills that are out already. */
  billedMilli: number
  replaced: boolean
  rollover: boolean
  /** Something else has taken the use up to this value before. */
  isTaken: boolean
}

/**
 * A tenant has one stretch of a meter, from the value with which they came. Each bill, and in the end
 * the settlement, takes what was counted up to its own value, less what others have taken. A bill may be
 * out before that of an earlier month.
 *
 *     came with 100      nothing is theirs yet
 *     May      160       takes 60: 60 counted since 100, nothing taken before
 *     June     200       took 40, and was cancelled
 *     new meter          the old one ended with 230, the new one began with 5
 *     July      25       takes 90: 150 counted (130 + 20), of which May took 60
 *     left      35       the settlement takes 10: 160 counted, 150 taken
 */
export class MeterAccount {
  /** Of the tenant, also replaced ones that a bill has. */
  readonly #own: readonly UseReading[]
  readonly #live: readonly UseReading[]
  readonly #meter: CountedMeter
  /** Where the count begins; undefined: the meter was never read. */
  readonly #first: UseReading | undefined
  /** What bills had taken by then that was the use of the tenant before. */
  readonly #tooMuch: number
  /** Up to which bills have taken how much since. */
  readonly #taken: Map<UseReading, number>

  constructor(history: MeterHistory, isMeteredOn: (day: Day) => boolean) {
    const { own, readings } = history
    this.#own = own
    this.#live = own.filter(({ isDeleted }) => !isDeleted)
    const billed = new Set(own.flatMap((reading) => reading.billed?.period ?? []))
    const isLate = (reading: UseReading) =>
      !reading.billed && own.includes(reading) && billed.has(reading.period ?? '')
    this.#meter = countMeter(readings, isMeteredOn, isLate)
    const { first, tooMuch } = startOfCount(history)
    this.#first = first
    this.#tooMuch = tooMuch
    this.#taken = new Map(
      own.flatMap((reading) =>
        reading.billed && this.#isCounted(reading) ? [[reading, reading.billed.milli]] : [],
      ),
    )
  }

  /** The values that the next one has to follow. */
  get known() {
    return this.#meter.known
  }

  monthly = (period: string) => this.#live.filter((reading) => isMonthlyOf(reading, period))

  /** Those with which the room left the meter for another way of paying. */
  get leavings() {
    return this.#live.filter((reading) => this.#meter.switches.get(reading) === 'LEFT')
  }

  /** With which the room came to the meter, or back to it. */
  get comings() {
    return this.#live.filter((reading) => this.#meter.switches.get(reading) === 'BACK')
  }

  isTaken = (reading: UseReading) => reading.billed !== null || this.#taken.has(reading)

  /** What the meter showed when the tenant moved out. */
  get closing() {
    return this.#live.findLast(({ context }) => context === 'KELUAR')
  }

  /** undefined: the meter was never read. */
  take(closing: UseReading): MeterUse | undefined {
    if (!this.#first) return undefined
    const isTaken = this.isTaken(closing)
    const opening = this.#isCounted(closing) ? this.#openingOf(closing) : closing
    const [from, to] = [this.#countAt(opening), this.#countAt(closing)]
    const use = {
      opening,
      closing,
      milli: undefined,
      billedMilli: 0,
      replaced: to.newMeters > from.newMeters,
      rollover: to.rounds > from.rounds,
      isTaken,
    }
    if (to.milli < from.milli || to.riddles > from.riddles) return use
    // A later bill may have made up for some of it.
    const later = [...this.#taken.keys()].filter((reading) => isLater(reading, closing))
    const milli = Math.max(0, Math.min(...[closing, ...later].map(this.untakenUpTo)))
    this.#taken.set(closing, (this.#taken.get(closing) ?? 0) + milli)
    return { ...use, milli, billedMilli: to.milli - from.milli - milli }
  }

  /** What was counted up to a value and is on no bill; below 0: bills took more. */
  untakenUpTo = (reading: UseReading): number => {
    if (!this.#first) return 0
    let milli = this.#countAt(reading).milli - this.#countAt(this.#first).milli - this.#tooMuch
    for (const [other, taken] of this.#taken) if (!isLater(other, reading)) milli -= taken
    return milli
  }

  /**
   * What bills took beyond the value with which the tenant left, by the values up to which they did. To
   * be asked once all use up to it is taken.
   */
  takenBeyond(closing: UseReading): { reading: UseReading; milli: number }[] {
    if (!this.#first) return []
    let left = this.#countAt(this.#first).milli - this.#countAt(closing).milli + this.#tooMuch
    for (const milli of this.#taken.values()) left += milli
    return this.#own
      .filter(({ billed }) => billed)
      .toReversed()
      .flatMap((reading) => {
        const milli = Math.min(left, reading.billed!.milli)
        left -= milli
        return milli > 0 ? [{ reading, milli }] : []
      })
  }

  #countAt = (reading: UseReading) => this.#meter.counts.get(reading)!

  #isCounted = (reading: UseReading) => this.#first !== undefined && isLater(reading, this.#first)

  /** The last value up to which nothing is left to bill. */
  #openingOf(closing: UseReading) {
    const settled = [...this.#taken.keys(), ...this.comings]
      .filter((one) => this.#isCounted(one) && !isLater(one, closing))
      .filter((one) => this.untakenUpTo(one) <= 0)
    return settled.sort(inOrder).at(-1) ?? this.#first!
  }
}

/** From here on all use of the tenant is on bills that are known. */
function startOfCount(history: MeterHistory) {
  const { own, before, leftOn, firstOpen } = history
  const billed = own.filter((reading) => reading.billed)
  const [first] = billed
  // Where the tenant before was read out only after it, the first bill has some of their use.
  if (first?.billed && before && first.billed.fromOn < leftOn) {
    return { first, tooMuch: Math.max(0, usedSince(first.billed.fromMilli, before)) }
  }
  const settled = billed.findLast((reading) => reading.billed!.period < firstOpen)
  return { first: settled ?? firstValue(history), tooMuch: 0 }
}

/** Whoever was not read in until then is no longer new. */
export const isNewTenant = (movedInOn: Day, day: Day) => day <= addDays(movedInOn, 14)

/** With which the stretch of a tenant begins; undefined: the meter was never read. */
function firstValue({ own, movedInOn, before, leftOn }: MeterHistory) {
  const readings = own.filter(({ isDeleted }) => !isDeleted)
  const opening = openingValue(readings, movedInOn)
  if (opening && opening.takenOn >= leftOn) return opening
  const onFirstDay = readings.findLast(
    ({ context, takenOn }) => context === 'BULANAN' && leftOn <= takenOn && takenOn <= movedInOn,
  )
  // Another phone may have put the first one right.
  const [first] = readings
  const again = first && readings.findLast((reading) => isMonthlyOf(reading, first.period))
  return onFirstDay ?? before ?? again ?? first
}

/** Mistyped, it was put right before anything else was read. */
function openingValue(readings: readonly UseReading[], movedInOn: Day) {
  const isOpening = ({ context, takenOn }: UseReading) =>
    context === 'MASUK' && isNewTenant(movedInOn, takenOn)
  const first = readings.findIndex(isOpening)
  if (first < 0) return undefined
  const isAnother = (reading: UseReading) =>
    isOpening(reading) && reading.leaseId === readings[first]!.leaseId
  const next = readings.findIndex((reading, index) => index > first && !isAnother(reading))
  return readings.at(next < 0 ? -1 : next - 1)
}
