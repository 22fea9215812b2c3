import type { Month } from '../../billing/terms/terms'
import { type Day, dayBefore } from '../../values/days'
import type { MeterReading } from '../meters/meter-readings'
import { meterRolloverBase } from './meter-usage'

/** What an old meter ended and the new one began with. */
export interface NewMeter {
  closingMilli: number
  openingMilli: number
}

/** What a bill that stands charges up to a value. */
export interface BilledUse {
  lineId: string
  period: Month
  fromOn: Day
  fromMilli: number
  milli: number
}

/** A value of a meter, with what was told of the meter when it was read. */
export interface UseReading extends MeterReading {
  leaseId: string | null
  /** null: no bill that stands takes the use up to it. */
  billed: BilledUse | null
  /** Replaced since; it still counts as the end of what it billed. */
  isDeleted: boolean
  /** That were put in since the value before it, nearly always none. */
  newMeters: readonly NewMeter[]
}

/** What was read of a meter while one tenant had it, in the order in which it was taken. */
export interface MeterHistory {
  own: readonly UseReading[]
  /** What the room showed when they came. */
  before: UseReading | undefined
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
 * the settlement, takes the use up to its own value, from the last one up to which bills that stand have
 * taken it. A bill may be out before that of an earlier month: its part is left out.
 */
export class MeterAccount {
  readonly #readings: readonly UseReading[]
  readonly #isMeteredOn: (day: Day) => boolean
  readonly #taken: Set<UseReading>
  readonly #billed: readonly UseReading[]
  /** Up to here all use is taken; undefined: the meter was never read. */
  #upTo: UseReading | undefined
  /** What bills have taken beyond it. */
  #ahead: UseReading[]

  constructor({ own, before, firstOpen }: MeterHistory, isMeteredOn: (day: Day) => boolean) {
    this.#isMeteredOn = isMeteredOn
    this.#readings = own.filter(({ isDeleted }) => !isDeleted)
    this.#billed = own.filter(({ billed }) => billed)
    this.#ahead = [...this.#billed]
    this.#taken = new Set(this.#ahead)
    const settled = this.#ahead.findLast(({ billed }) => billed!.period < firstOpen)
    this.#upTo = settled ?? firstValue(this.#readings, before)
    this.#catchUp()
  }

  /** The value from which the next bill counts; undefined: the meter was never read. */
  get last() {
    return this.#openingOf(undefined)
  }

  monthly = (period: string) => this.#readings.filter((reading) => isMonthlyOf(reading, period))

  /** Those with which the tenant left the meter for another way of paying, and that no bill has. */
  get leavings() {
    return this.#readings.filter(
      (reading) =>
        reading.context === 'GANTI_CARA' &&
        !this.#taken.has(reading) &&
        !this.#isMeteredOn(reading.takenOn) &&
        this.#isMeteredOn(dayBefore(reading.takenOn)),
    )
  }

  /** What the meter showed when the tenant moved out. */
  get closing() {
    return this.#readings.findLast(({ context }) => context === 'KELUAR')
  }

  /** undefined: there is nothing yet to count from. */
  take(closing: UseReading): MeterUse | undefined {
    const opening = this.#openingOf(closing)
    const isTaken = this.#taken.has(closing)
    if (!opening || (opening === closing && !isTaken)) return undefined
    if (!isLater(closing, opening)) {
      const nothing = { milli: 0, billedMilli: 0, replaced: false, rollover: false }
      return { opening: closing, closing, ...nothing, isTaken }
    }
    const use = { ...this.#countBetween(opening, closing), billedMilli: 0 }
    if (use.milli !== undefined) {
      use.billedMilli = this.#billedBetween(opening, closing)
      use.milli -= use.billedMilli
      this.#taken.add(closing)
      this.#upTo = closing
      this.#catchUp()
    }
    return { opening, closing, ...use, isTaken }
  }

  /** What bills took after the value with which the tenant left, by the values up to which they did. */
  takenAfter(closing: UseReading): { reading: UseReading; milli: number }[] {
    const upTo = this.#upTo
    const isBeyond = upTo !== undefined && isLater(upTo, closing)
    let left = isBeyond ? (this.#countBetween(closing, upTo).milli ?? 0) : 0
    for (const { billed } of this.#ahead.filter((reading) => isLater(reading, closing))) {
      left += billed!.milli
    }
    return this.#billed
      .filter((reading) => isLater(reading, closing))
      .toReversed()
      .flatMap((reading) => {
        const milli = Math.min(left, reading.billed!.milli)
        left -= milli
        return milli > 0 ? [{ reading, milli }] : []
      })
  }

  /** Goes on to the end of all bills that begin where the use is taken. */
  #catchUp() {
    for (;;) {
      const upTo = this.#upTo
      if (!upTo) return
      this.#ahead = this.#ahead.filter((reading) => isLater(reading, upTo))
      const next = this.#ahead.find((reading) => {
        const opening = this.#openingOf(reading)!
        return beginsBy(reading.billed!, opening) && this.#isTakenUpTo(reading, opening)
      })
      if (!next) return
      this.#upTo = next
    }
  }

  /** Not where a bill has left out the use of another one that was cancelled since. */
  #isTakenUpTo(closing: UseReading, opening: UseReading) {
    const { milli = 0 } = this.#countBetween(opening, closing)
    return this.#billedBetween(opening, closing) >= milli
  }

  #billedBetween(opening: UseReading, closing: UseReading) {
    const ahead = this.#ahead.filter(
      (reading) => isLater(reading, opening) && !isLater(reading, closing),
    )
    return ahead.reduce((sum, { billed }) => sum + billed!.milli, 0)
  }

  /** Where a room left the meter and came back to it, the value of its return is the later one. */
  #openingOf(closing: UseReading | undefined) {
    const back = this.#readings.findLast(
      (reading) =>
        reading.context === 'GANTI_CARA' &&
        (!closing || isLater(closing, reading)) &&
        this.#isMeteredOn(reading.takenOn) &&
        !this.#isMeteredOn(dayBefore(reading.takenOn)),
    )
    return back && (!this.#upTo || isLater(back, this.#upTo)) ? back : this.#upTo
  }

  /** What lies in between counts only where it tells of a new meter or a round from zero. */
  #countBetween(opening: UseReading, closing: UseReading) {
    const use = { milli: 0, replaced: false, rollover: false }
    let value = opening.valueMilli
    const between = this.#readings.filter(
      (reading) =>
        isLater(reading, opening) && isLater(closing, reading) && !isSameDeed(reading, closing),
    )
    for (const reading of [...between, closing]) {
      const { valueMilli, newMeters } = reading
      const isRound = reading.rollover && valueMilli < value
      if (reading !== closing && newMeters.length === 0 && !isRound) continue
      for (const newMeter of newMeters) {
        if (newMeter.closingMilli < value) return { ...use, milli: undefined }
        use.milli += newMeter.closingMilli - value
        use.replaced = true
        value = newMeter.openingMilli
      }
      if (newMeters.length === 0 && isRound) {
        use.milli += meterRolloverBase(value)
        use.rollover = true
      }
      if (valueMilli < value && !isRound) return { ...use, milli: undefined }
      use.milli += valueMilli - value
      value = valueMilli
    }
    return use
  }
}

/**
 * The tenant's own opening value, unless the one before them has left a later one. What a check at
 * move-in notes after other values opens nothing.
 */
function firstValue(readings: readonly UseReading[], before: UseReading | undefined) {
  const [first] = readings
  if (first?.context !== 'MASUK') return before ?? first
  // Mistyped, it was put right before anything else was read.
  const next = readings.findIndex(
    ({ context, leaseId }) => context !== 'MASUK' || leaseId !== first.leaseId,
  )
  const own = readings.at(next < 0 ? -1 : next - 1)!
  return before?.context === 'KELUAR' && isLater(before, own) ? before : own
}

const beginsBy = ({ fromOn, fromMilli }: BilledUse, { takenOn, valueMilli }: UseReading) =>
  fromOn < takenOn || (fromOn === takenOn && fromMilli <= valueMilli)

const isMonthlyOf = ({ context, period }: MeterReading, wanted: string | null) =>
  context === 'BULANAN' && period === wanted

/** Read for the same bill or the same settlement, by another phone. */
const isSameDeed = (reading: MeterReading, closing: MeterReading) =>
  closing.context === 'KELUAR'
    ? reading.context === 'KELUAR'
    : closing.context === 'BULANAN' && isMonthlyOf(reading, closing.period)

const orderKey = ({ takenOn, at, deviceCode, id }: MeterReading) =>
  `${takenOn} ${at} ${deviceCode} ${id}`

export function inOrder(one: MeterReading, other: MeterReading) {
  const [first, second] = [orderKey(one), orderKey(other)]
  return first < second ? -1 : Number(first > second)
}

const isLater = (one: MeterReading, other: MeterReading) => inOrder(one, other) > 0

/**
 * The end of an old meter and the beginning of a new one belong to the value that the same phone read
 * next: two phones may tell of the same meter.
 */
export function withNewMeters(readings: readonly Omit<UseReading, 'newMeters'>[]): UseReading[] {
  const told = new Map<string, NewMeter[]>()
  return readings.flatMap((reading) => {
    const { context, deviceCode, meter, unitId, valueMilli, isDeleted, billed } = reading
    if (isDeleted && !billed) return []
    const key = `${unitId} ${meter} ${deviceCode}`
    const newMeters = told.get(key) ?? []
    if (context === 'GANTI_METER_TUTUP') {
      told.set(key, [...newMeters, { closingMilli: valueMilli, openingMilli: 0 }])
      return []
    }
    if (context === 'GANTI_METER_BUKA') {
      const opened = newMeters.at(-1)
      if (opened) opened.openingMilli = valueMilli
      return []
    }
    told.delete(key)
    return { ...reading, newMeters }
  })
}
