import type { Month } from '../../billing/terms/terms'
import { type Day, dayBefore } from '../../values/days'
import type { MeterReading } from './meter-readings'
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
  /** Also replaced ones that a bill has. */
  readonly #own: readonly UseReading[]
  readonly #readings: readonly UseReading[]
  /** With which the room left the meter for another way of paying, and with which it came back. */
  readonly #switches: ReadonlyMap<UseReading, 'LEFT' | 'BACK'>
  readonly #taken: Set<UseReading>
  /** Up to here all use is taken; undefined: the meter was never read. */
  #upTo: UseReading | undefined
  /** What bills have taken beyond it. */
  #ahead: UseReading[]
  /** So much more than the use up to there; below 0 where later ones have made up for the rest of it. */
  #surplusMilli = 0

  constructor({ own, before, firstOpen }: MeterHistory, isMeteredOn: (day: Day) => boolean) {
    this.#own = own
    this.#readings = own.filter(({ isDeleted }) => !isDeleted)
    this.#switches = switchesAmong(this.#readings, isMeteredOn)
    this.#ahead = own.filter(({ billed }) => billed)
    this.#taken = new Set(this.#ahead)
    const settled = this.#ahead.findLast(({ billed }) => billed!.period < firstOpen)
    this.#upTo = settled ?? firstValue(this.#readings, before)
    this.#catchUp()
  }

  /** The last value that counts for the use; undefined: the meter was never read. */
  get last() {
    const back = this.#readings.findLast((reading) => this.#switches.get(reading) === 'BACK')
    const known = [this.#upTo, back, ...this.#ahead].filter((reading) => reading !== undefined)
    return known.sort(inOrder).at(-1)
  }

  monthly = (period: string) => this.#readings.filter((reading) => isMonthlyOf(reading, period))

  /** Those with which the room left the meter for another way of paying. */
  get leavings() {
    return this.#readings.filter((reading) => this.#switches.get(reading) === 'LEFT')
  }

  isTaken = (reading: UseReading) => this.#taken.has(reading)

  /** What the meter showed when the tenant moved out. */
  get closing() {
    return this.#readings.findLast(({ context }) => context === 'KELUAR')
  }

  /** undefined: there is nothing yet to count from. */
  take(closing: UseReading): MeterUse | undefined {
    const opening = this.#upTo
    const isTaken = this.#taken.has(closing)
    if (!opening || (opening === closing && !isTaken)) return undefined
    if (!isLater(closing, opening)) {
      const nothing = { milli: 0, billedMilli: 0, replaced: false, rollover: false }
      return { opening: closing, closing, ...nothing, isTaken }
    }
    const use = { ...this.#countBetween(opening, closing), billedMilli: 0 }
    if (use.milli !== undefined) {
      const counted = use.milli
      // A later bill may have made up for some of it.
      const later = this.#ahead.filter((reading) => isLater(reading, closing))
      const surplus = [closing, ...later].map((reading) => this.#surplusAt(reading, opening))
      use.milli = Math.max(0, -Math.max(...surplus))
      use.billedMilli = counted - use.milli
      this.#surplusMilli = surplus[0]! + use.milli
      this.#taken.add(closing)
      this.#upTo = closing
      this.#catchUp()
    }
    return { opening, closing, ...use, isTaken }
  }

  /**
   * What bills took beyond the value with which the tenant left, by the values up to which they did. To
   * be asked once all use up to it is taken.
   */
  takenBeyond(closing: UseReading): { reading: UseReading; milli: number }[] {
    const upTo = this.#upTo
    const isBeyond = upTo !== undefined && isLater(upTo, closing)
    const beyond = isBeyond ? (this.#countBetween(closing, upTo).milli ?? 0) : 0
    let left = this.#ahead.reduce(
      (sum, { billed }) => sum + billed!.milli,
      beyond + this.#surplusMilli,
    )
    return this.#own
      .filter(({ billed }) => billed)
      .toReversed()
      .flatMap((reading) => {
        const milli = Math.min(left, reading.billed!.milli)
        left -= milli
        return milli > 0 ? [{ reading, milli }] : []
      })
  }

  /** Goes on as far as bills have taken all use, also that of a bill which was cancelled since. */
  #catchUp() {
    for (;;) {
      const upTo = this.#upTo
      if (!upTo) return
      this.#ahead = this.#ahead.filter((reading) => isLater(reading, upTo))
      const next = this.#own.find(
        (reading) =>
          isLater(reading, upTo) &&
          (reading.billed || this.#switches.get(reading) === 'BACK') &&
          this.#surplusAt(reading, upTo) >= 0,
      )
      if (!next) return
      this.#surplusMilli = this.#surplusAt(next, upTo)
      this.#upTo = next
    }
  }

  /** Below 0: so much of the use up to a value is on no bill. */
  #surplusAt(reading: UseReading, upTo: UseReading) {
    const billedMilli = this.#ahead
      .filter((other) => isLater(other, upTo) && !isLater(other, reading))
      .reduce((sum, { billed }) => sum + billed!.milli, this.#surplusMilli)
    return billedMilli - (this.#countBetween(upTo, reading).milli ?? billedMilli)
  }

  /**
   * What lies in between counts only where it tells of a new meter, a round from zero or a time in which
   * the room paid in another way.
   */
  #countBetween(opening: UseReading, closing: UseReading) {
    const use = { milli: 0, replaced: false, rollover: false }
    let value = opening.valueMilli
    const between = this.#readings.filter(
      (reading) =>
        isLater(reading, opening) && isLater(closing, reading) && !isSameDeed(reading, closing),
    )
    const readings = [...between, closing]
    const firstSwitch = readings.find((reading) => this.#switches.has(reading))
    let isMetered = !firstSwitch || this.#switches.get(firstSwitch) === 'LEFT'
    for (const reading of readings) {
      const { valueMilli, newMeters } = reading
      const way = this.#switches.get(reading)
      if (way === 'BACK') {
        isMetered = true
        value = valueMilli
        continue
      }
      if (!isMetered) continue
      isMetered = way !== 'LEFT'
      const isRound = reading.rollover && valueMilli < value
      if (reading !== closing && isMetered && newMeters.length === 0 && !isRound) continue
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

function switchesAmong(
  readings: readonly UseReading[],
  isMeteredOn: (day: Day) => boolean,
): ReadonlyMap<UseReading, 'LEFT' | 'BACK'> {
  return new Map(
    readings.flatMap((reading) => {
      if (reading.context !== 'GANTI_CARA') return []
      const isMetered = isMeteredOn(reading.takenOn)
      if (isMetered === isMeteredOn(dayBefore(reading.takenOn))) return []
      return [[reading, isMetered ? 'BACK' : 'LEFT'] as const]
    }),
  )
}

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
