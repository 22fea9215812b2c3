import type { Month } from '../../billing/terms/terms'
import type { Day } from '../../values/days'
import type { MeterReading } from './meter-readings'

/** What an old meter ended and the new one began with. */
export interface NewMeter {
  closingMilli: number
  openingMilli: number
}

/** What a bill that stands charges up to a value. */
export interface BilledUse {
  lineId: string
  period: Month
  /** The value from which it counts. */
  fromOn: Day
  fromMilli: number
  milli: number
}

/** A value of a meter, with what was told of the meter when it was read. */
export interface UseReading extends MeterReading {
  /** null: it was read for none, or for one that was undone. */
  leaseId: string | null
  /** Tells the first of these from the second. */
  isOfNoLease?: 0 | 1
  /** null: no bill that stands takes the use up to it. */
  billed: BilledUse | null
  /** Replaced since; it still counts as the end of what it billed. */
  isDeleted: boolean
  /** That were put in since the value before it, nearly always none. */
  newMeters: readonly NewMeter[]
}

const orderKey = ({ takenOn, at, deviceCode, id }: MeterReading) =>
  `${takenOn} ${at} ${deviceCode} ${id}`

export function inOrder(one: MeterReading, other: MeterReading) {
  const [first, second] = [orderKey(one), orderKey(other)]
  return first < second ? -1 : Number(first > second)
}

export const isLater = (one: MeterReading, other: MeterReading) => inOrder(one, other) > 0

export const isMonthlyOf = ({ context, period }: MeterReading, wanted: string | null) =>
  context === 'BULANAN' && period === wanted

/**
 * The end of an old meter and the beginning of a new one belong to the value that the same phone read
 * next: two phones may tell of the same meter. They go with it, unless the value alone was put right.
 */
export function withNewMeters(readings: readonly Omit<UseReading, 'newMeters'>[]): UseReading[] {
  const told = new Map<string, NewMeter[]>()
  return readings.flatMap((reading) => {
    const { context, deviceCode, meter, unitId, valueMilli, isDeleted, billed } = reading
    const keyOf = (isGone: boolean) => `${unitId} ${meter} ${deviceCode} ${isGone}`
    const key = keyOf(isDeleted)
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
    if (isDeleted && !billed) return []
    // Where the value alone was replaced, the meter was new for both.
    return {
      ...reading,
      newMeters: newMeters.length > 0 ? newMeters : (told.get(keyOf(false)) ?? []),
    }
  })
}
