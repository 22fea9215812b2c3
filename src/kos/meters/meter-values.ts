import { roundMoney } from '../../values/rounding'
import { meterRolloverBase } from '../charges/meter-usage'

/** Nine digits and three decimals, in thousandths. */
export const MAX_METER_VALUE = 999_999_999_999

/** "2071,5" → 2071500 thousandths; null when it is no value of a meter. */
export function parseMeterValue(typed: string): number | null {
  const [, whole, decimals = ''] = /^(\d{1,9})(?:,(\d{1,3}))?$/.exec(typed.trim()) ?? []
  return whole === undefined ? null : Number(whole) * 1000 + Number(decimals.padEnd(3, '0'))
}

/** Each is null where it can't be told. */
export interface MeterValueCheck {
  usageMilli: number | null
  amountIdr: number | null
  /** The value is smaller than the last one. */
  smaller: boolean
  /** What was used if the meter began again from zero. */
  rolloverUsageMilli: number | null
  /** Ten times the usual use, when it is more than twice as much. */
  spikeX10: number | null
}

export interface MeterPrice {
  unitPriceIdr: number
  fixedIdr: number
}

/** One that took the place of another, as was noted with the value that a new one replaces. */
export interface KnownNewMeter {
  closingMilli: number
  openingMilli: number
  /** The last value is one of its own. */
  hasLast: boolean
  /** What is used since the last value at most, as a rule. */
  usualMilli: number
  /** More than it can show by now, going by what was noted. */
  shownMilli: number
}

/**
 * The new meter, if a value is its own without a word from whoever types it. One that would be far too much on
 * it, but a usual one on the old meter, or by far less, says that nobody has replaced anything. So does any that
 * it can't show yet, where the old one is said to have ended with just the last value.
 */
export function keptMeter(
  valueMilli: number,
  lastMilli: number,
  newMeter: KnownNewMeter | null | undefined,
) {
  if (!newMeter || newMeter.hasLast) return null
  const { closingMilli, openingMilli, usualMilli, shownMilli } = newMeter
  const onOldMilli = valueMilli - lastMilli
  const onNewMilli = closingMilli - lastMilli + valueMilli - openingMilli
  const isTooMuch =
    onNewMilli > 2 * usualMilli || (closingMilli === lastMilli && valueMilli > shownMilli)
  const isLess = onOldMilli <= Math.max(usualMilli, onNewMilli / 2)
  const isOldOne = onOldMilli >= 0 && isLess && isTooMuch
  return valueMilli >= openingMilli && !isOldOne ? newMeter : null
}

interface AroundLast {
  /** Counted up to the last value, and on no bill. */
  unbilledMilli?: number
  newMeter?: KnownNewMeter | null
  correction?: { lastMilli: number | null } | null
}

/** What a typed value would mean; the usages are those of the bills before, oldest first. */
export function judgeMeterValue(
  valueMilli: number,
  lastMilli: number | null,
  { unitPriceIdr, fixedIdr }: MeterPrice,
  billedUsages: readonly number[],
  { unbilledMilli = 0, newMeter = null, correction = null }: AroundLast = {},
): MeterValueCheck {
  const check: MeterValueCheck = {
    usageMilli: null,
    amountIdr: null,
    smaller: false,
    rolloverUsageMilli: null,
    spikeX10: null,
  }
  if (lastMilli === null) return check
  const isCorrection =
    correction !== null && valueMilli < lastMilli && valueMilli >= (correction.lastMilli ?? 0)
  // It is the first value of the meter.
  if (isCorrection && correction.lastMilli === null) return check
  const kept = keptMeter(valueMilli, lastMilli, newMeter)
  const sinceLast = kept
    ? kept.closingMilli - lastMilli + valueMilli - kept.openingMilli
    : valueMilli - (isCorrection ? correction.lastMilli! : lastMilli)
  if (sinceLast < 0) {
    const rolloverUsageMilli = meterRolloverBase(lastMilli) + sinceLast
    return { ...check, smaller: true, rolloverUsageMilli }
  }
  const usageMilli = isCorrection ? sinceLast : Math.max(0, sinceLast + unbilledMilli)
  const amountIdr = fixedIdr + roundMoney((usageMilli * unitPriceIdr) / 1000)
  return { ...check, usageMilli, amountIdr, spikeX10: spikeX10(usageMilli, billedUsages) }
}

/** Whole numbers all through, so that exactly twice the usual is no spike on any phone. */
function spikeX10(usage: number, billedUsages: readonly number[]) {
  const usual = billedUsages.slice(-3)
  const sum = usual.reduce((total, each) => total + each, 0)
  if (usual.length < 3 || sum <= 0 || 3 * usage <= 2 * sum) return null
  return Math.floor((sum + 60 * usage) / (2 * sum))
}

/** "Air naik 2,5×, cek lagi?" */
export function meterSpikeText(meterLabel: string, spikeX10: number) {
  const tenths = spikeX10 % 10
  return `${meterLabel} naik ${Math.floor(spikeX10 / 10)}${tenths ? `,${tenths}` : ''}×, cek lagi?`
}
