import { groupDigits } from '../../values/money'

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
