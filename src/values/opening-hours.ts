/*
 * Turns opening hours from stored JSON into a checked week and back. Both directions walk
 * `weekDays`, so unknown keys are dropped on reading and the days are written in a fixed order. A
 * week without days is written as null, which reads back as undefined and not as an empty week.
 */
import { isObject, readJson } from './json'

/** Times of the business's own clock. A closing time at or before the opening runs past midnight. */
export interface DayHours {
  /** "08:00" */
  open: string
  close: string
  closed: boolean
}

/**
 * The keys are those of the stored JSON: with a changed key, hours already stored under the old
 * one would be passed over.
 */
export const weekDays = [
  { key: 'mon', name: 'Senin' },
  { key: 'tue', name: 'Selasa' },
  { key: 'wed', name: 'Rabu' },
  { key: 'thu', name: 'Kamis' },
  { key: 'fri', name: 'Jumat' },
  { key: 'sat', name: 'Sabtu' },
  { key: 'sun', name: 'Minggu' },
] as const

export type DayKey = (typeof weekDays)[number]['key']

/** A missing day counts as closed. */
export type WeekHours = { [Day in DayKey]?: DayHours }

export const usualHours: DayHours = { open: '08:00', close: '21:00', closed: false }

/**
 * All seven days share one object, so replace a day's hours rather than changing them in place.
 */
export const usualWeek: WeekHours = Object.fromEntries(weekDays.map(({ key }) => [key, usualHours]))

const isTime = (value: unknown): value is string =>
  typeof value === 'string' && /^([01]\d|2[0-3]):[0-5]\d$/.test(value)

/** undefined: no hours are set, or some of them can't be read. */
export function parseOpeningHours(text: string | null | undefined): WeekHours | undefined {
  const stored = readJson(text, 'opening_hours_json')
  if (!isObject(stored)) return undefined
  const week: WeekHours = {}
  for (const { key } of weekDays) {
    // A stored null counts as a missing day, not as a damaged one.
    const day = stored[key] ?? undefined
    if (day === undefined) continue
    // Even a closed day needs two readable times, or the whole week is refused.
    if (!isObject(day) || !isTime(day.open) || !isTime(day.close)) return undefined
    week[key] = { open: day.open, close: day.close, closed: day.closed === true }
  }
  return week
}

export const isValidOpeningHoursText = (text: string) => parseOpeningHours(text) !== undefined

export function openingHoursToJson(week: WeekHours | null | undefined): string | null {
  const days = weekDays.flatMap(({ key }) => {
    const hours = week?.[key]
    return hours ? [[key, { open: hours.open, close: hours.close, closed: hours.closed }]] : []
  })
  return days.length > 0 ? JSON.stringify(Object.fromEntries(days)) : null
}
