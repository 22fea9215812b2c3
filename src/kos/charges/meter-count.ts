import { type Day, dayBefore } from '../../values/days'
import { meterRolloverBase } from './meter-usage'
import { isMonthlyOf, type NewMeter, type UseReading } from './use-readings'

/** What a meter had counted in all when it showed a value, and what had happened to it until then. */
export interface MeterCount {
  milli: number
  newMeters: number
  rounds: number
  /** Values below the ones before them, where nobody can tell what was used. */
  riddles: number
}

export interface CountedMeter {
  counts: ReadonlyMap<UseReading, MeterCount>
  /** The values that the next one has to follow. */
  known: readonly UseReading[]
  /** With which the room left the meter for another way of paying, and with which it came back. */
  switches: ReadonlyMap<UseReading, 'LEFT' | 'BACK'>
}

/** As at the first value. */
const nothing: MeterCount = { milli: 0, newMeters: 0, rounds: 0, riddles: 0 }

/**
 * Counts on over new meters, rounds from zero and times in which the tenant paid in another way. The
 * values come in the order in which they were read, whoever lived there.
 */
export function countMeter(
  readings: readonly UseReading[],
  isMeteredOn: (day: Day) => boolean,
  /** What another phone read for a bill that was out only tells what happened to the meter. */
  isLate: (reading: UseReading) => boolean,
): CountedMeter {
  const counts = new Map<UseReading, MeterCount>()
  const known: UseReading[] = []
  const switches = switchesAmong(readings, isMeteredOn)
  let isMetered = [...switches.values()][0] !== 'BACK'
  for (const reading of readings) {
    const way = switches.get(reading)
    // Another bill, or another phone, may have told of the same new meter.
    const newMeters = reading.newMeters.filter(
      (one) => !known.some((other) => isToldBy(other, one)),
    )
    const tells = newMeters.length > 0 || reading.rollover
    const before = known.findLast((other) => !tells || !tellsTheSame(other, reading))
    const count = (before && counts.get(before)) ?? nothing
    const isCounted = before && isMetered && way !== 'BACK'
    counts.set(reading, isCounted ? countOn(count, before, { ...reading, newMeters }) : count)
    if (way) isMetered = way === 'BACK'
    if (!before || way || (isMetered && (tells || !isLate(reading)))) known.push(reading)
  }
  return { counts, known, switches }
}

/** What a meter counted from one value to the next. */
export const usedSince = (valueMilli: number, reading: UseReading) =>
  countOn(nothing, { valueMilli }, reading).milli

function countOn(
  count: MeterCount,
  before: Pick<UseReading, 'valueMilli'>,
  reading: UseReading,
): MeterCount {
  const { newMeters, rollover, valueMilli } = reading
  let { milli, rounds, riddles } = count
  let shown = before.valueMilli
  for (const { closingMilli, openingMilli } of newMeters) {
    if (closingMilli < shown) riddles++
    milli += closingMilli - shown
    shown = openingMilli
  }
  if (newMeters.length > 0 && valueMilli < shown) riddles++
  else if (rollover && valueMilli < shown) {
    milli += meterRolloverBase(shown)
    rounds++
  }
  milli += valueMilli - shown
  return { milli, newMeters: count.newMeters + newMeters.length, rounds, riddles }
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

const isToldBy = ({ newMeters }: UseReading, { closingMilli, openingMilli }: NewMeter) =>
  newMeters.some((told) => told.closingMilli === closingMilli && told.openingMilli === openingMilli)

/** What two phones tell that read the same bill, or the same settlement, has happened once. */
const tellsTheSame = (other: UseReading, reading: UseReading) =>
  other.deviceCode !== reading.deviceCode &&
  (other.newMeters.length > 0 || other.rollover) &&
  (reading.context === 'KELUAR'
    ? other.context === 'KELUAR'
    : reading.context === 'BULANAN' && isMonthlyOf(other, reading.period))
