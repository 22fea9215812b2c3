import { groupDigits } from '../../values/money'
import type { MeterReading } from '../meters/meter-readings'

/** 2345600 → "2.345,6" */
export function milliText(milli: number) {
  const whole = Math.trunc(Math.abs(milli) / 1000)
  const rest = String(Math.abs(milli) % 1000)
    .padStart(3, '0')
    .replace(/0+$/, '')
  return `${milli < 0 ? '-' : ''}${groupDigits(whole)}${rest && `,${rest}`}`
}

/** What a meter that showed this value counts until it begins again from zero. */
export const meterRolloverBase = (milli: number) =>
  1000 * 10 ** String(Math.trunc(milli / 1000)).length

export interface MeterUsage {
  /** undefined: a value is smaller than the one before it. */
  milli: number | undefined
  /** Another meter was put in between. */
  replaced: boolean
  rollover: boolean
}

/** What was used from the first to the last of some readings. */
export function meterUsage(
  readings: readonly Pick<MeterReading, 'context' | 'valueMilli' | 'rollover'>[],
): MeterUsage {
  const usage = { milli: 0, replaced: false, rollover: false }
  for (const [index, later] of readings.entries()) {
    const earlier = readings[index - 1]
    if (!earlier) continue
    if (later.context === 'GANTI_METER_BUKA') {
      usage.replaced = true
      continue
    }
    if (later.rollover) usage.rollover = true
    const base = later.rollover ? meterRolloverBase(earlier.valueMilli) : 0
    const used = base + later.valueMilli - earlier.valueMilli
    if (used < 0) return { ...usage, milli: undefined }
    usage.milli += used
  }
  return usage
}
