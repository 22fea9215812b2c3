import { groupDigits } from '../../values/money'
import { parseMeterValue } from './meter-values'

export const meterKeys = ['1', '2', '3', '4', '5', '6', '7', '8', '9', ',', '0', '⌫'] as const

export type MeterKey = (typeof meterKeys)[number]

const MOST_CHARACTERS = 12

/** The digits and the comma that stand there after a key was pressed. */
export function pressMeterKey(typed: string, key: MeterKey): string {
  if (key === '⌫') return typed.slice(0, -1)
  if (key === ',') return typed && !typed.includes(',') ? `${typed},` : typed
  if (typed.length >= MOST_CHARACTERS || /,\d{3}$/.test(typed)) return typed
  return typed === '0' ? key : typed + key
}

/** "2071," → "2.071," */
export function shownMeterText(typed: string): string {
  const [whole, ...decimals] = typed.split(',')
  return [groupDigits(Number(whole)), ...decimals].join(',')
}

/** In thousandths; null while nothing is typed. A number too long for a meter is refused when saved. */
export function typedMeterMilli(typed: string): number | null {
  const [, whole, decimals = ''] = /^(\d+),?(\d{0,3})$/.exec(typed) ?? []
  return whole === undefined ? null : Number(whole) * 1000 + Number(decimals.padEnd(3, '0'))
}

/**
 * For a field with the phone's own keys, many of which have only a point for the decimals. "2.071" may
 * mean either, so it is no value.
 */
export const parseTypedMeterValue = (typed: string) =>
  parseMeterValue(typed.trim().replace(/\.(?=\d{1,2}$)/, ','))
