import { isDay } from '../values/days'
import type { Column, SqlValue } from './table'

/**
 * Whether the app can reckon with the value. SQLite itself keeps any text in a column for numbers, and
 * larger numbers than the app can count with. Whether one may be missing is the table's own rule.
 */
export function fitsColumn({ type, holds }: Column, value: SqlValue) {
  if (value === null || holds === 'ANYTHING') return true
  if (type === 'INTEGER') return Math.abs(asNumber(value)) <= Number.MAX_SAFE_INTEGER
  // Where there is none, some write an empty text.
  if (!holds || value === '') return true
  return holds === 'DAY' ? isDay(value) : isTime(value)
}

/** SQLite makes a number of a text that reads as one. */
const asNumber = (value: SqlValue) =>
  typeof value === 'string' && !/^[+-]?\d+$/.test(value) ? Number.NaN : Number(value)

// Some write a day alone, and not all of them the zone.
const isTime = (value: SqlValue) =>
  typeof value === 'string' && /^\d{4}\b/.test(value) && !Number.isNaN(Date.parse(value))
