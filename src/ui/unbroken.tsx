import type { ReactNode } from 'react'
import { monthNames } from '../values/days'

const sum = String.raw`-?Rp[\d.]*\d(?:/\p{L}+)?`
const date = String.raw`\d{1,2} (?:${monthNames.join('|')})(?!\p{L})(?: \d{4})?`
const number = String.raw`\+?\d[\d.,]{0,18}\d(?: (?:kWh|m³))?`
const figures = new RegExp(`(${sum}|${date}|${number})`, 'u')

/** Half a sum or phone number reads like a whole one: those of a text stay in one line each. */
export const unbroken = (text: ReactNode) =>
  typeof text === 'string'
    ? text.split(figures).map((part, index) =>
        index % 2 === 0 ? (
          part
        ) : (
          // biome-ignore lint/suspicious/noArrayIndexKey: the parts are their places
          <span key={index} style={{ whiteSpace: 'nowrap' }}>
            {part}
          </span>
        ),
      )
    : text
