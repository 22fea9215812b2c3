import { appClock } from '../db/clock'
import type { LocalDb } from '../db/local-db'
import { type Day, dayBefore, dayMonthShortText, parseYmd, ymdText } from '../values/days'
import { isText } from '../values/json'
import { readSettingObject } from './settings'

const offsetMinutes: Record<string, number> = { WIB: 420, WITA: 480, WIT: 540 }

export function businessZone(db: LocalDb): string {
  const { zone } = readSettingObject(db, 'kos')
  return isText(zone) ? zone : 'WIB'
}

/**
 * Its UTC fields show what the clocks of that zone show. A time that can't be read, as in an old copy,
 * is shown as one of 1970: it must not take everything beside it off the screen.
 */
const clockInZone = (moment: Date, zone: string) =>
  new Date((moment.getTime() || 0) + offsetOf(zone))

const offsetOf = (zone: string) => (offsetMinutes[zone] ?? 420) * 60_000

/** The moment in which a day begins there. */
export const startOfDayInZone = (day: Day, zone: string) =>
  new Date(parseYmd(day).getTime() - offsetOf(zone))

export const localDateInZone = (moment: Date, zone: string): Day =>
  ymdText(clockInZone(moment, zone))

/** "05/03/2026 08:07", as receipts have it. */
export function dateTimeInZone(moment: Date, zone: string) {
  const [year, month, day, time] = clockInZone(moment, zone).toISOString().split(/[-T]/)
  return `${day}/${month}/${year} ${time?.slice(0, 5)}`
}

/** "06.30" */
export const clockTextInZone = (moment: Date, zone: string) =>
  clockInZone(moment, zone).toISOString().slice(11, 16).replace(':', '.')

/** "06.30" for today, or else "kemarin 06.30" or "3 Mei 06.30". */
export function recentTimeInZone(moment: Date, zone: string, now = appClock()) {
  const [day = '', time = ''] = clockInZone(moment, zone).toISOString().split('T')
  const clock = time.slice(0, 5).replace(':', '.')
  const today = localDateInZone(now, zone)
  if (day === today) return clock
  return `${day === dayBefore(today) ? 'kemarin' : dayMonthShortText(day)} ${clock}`
}

/** Minutes since midnight there. */
export const minutesInZone = (moment: Date, zone: string) => {
  const clock = clockInZone(moment, zone)
  return clock.getUTCHours() * 60 + clock.getUTCMinutes()
}

/** Today where the business is, whatever zone the phone is set to. */
export const businessToday = (db: LocalDb): Day => localDateInZone(appClock(), businessZone(db))

/** The moment in which it began there, as rows have their times. */
export const startOfToday = (db: LocalDb) =>
  startOfDayInZone(businessToday(db), businessZone(db)).toISOString()
