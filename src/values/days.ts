/** A calendar day as rows store it: "2026-03-05". Days sort as texts. */
export type Day = string

export const monthNames = [
  'Jan',
  'Feb',
  'Mar',
  'Apr',
  'Mei',
  'Jun',
  'Jul',
  'Agu',
  'Sep',
  'Okt',
  'Nov',
  'Des',
] as const

const DAY_MS = 24 * 60 * 60 * 1000
const ymdForm = /^\d{4}-\d\d-\d\d$/

/** Midnight UTC, so that whole days never meet a time-zone shift. */
export function parseYmd(day: Day) {
  // "2026-02-30" would otherwise silently become a day of March.
  if (!isDay(day)) throw new RangeError(`No day: ${day}`)
  return new Date(day)
}

export function isDay(value: unknown): value is Day {
  if (typeof value !== 'string' || !ymdForm.test(value)) return false
  const [month, date] = [Number(value.slice(5, 7)), Number(value.slice(8))]
  const isMonth = month >= 1 && month <= 12
  return isMonth && date >= 1 && date <= daysInMonth(Number(value.slice(0, 4)), month)
}

/** Long lists ask for thousands of days, and `toISOString` takes five times as long. */
export function ymdText(date: Date): Day {
  const year = date.getUTCFullYear()
  if (!(year >= 1000 && year <= 9999)) return date.toISOString().slice(0, 10)
  return `${year}-${twoDigits(date.getUTCMonth() + 1)}-${twoDigits(date.getUTCDate())}`
}

/** The day that the phone's own calendar shows at that moment. */
export const localDay = (moment: Date): Day =>
  ymdText(new Date(moment.getTime() - moment.getTimezoneOffset() * 60_000))

export const addDays = (day: Day, days: number): Day =>
  ymdText(new Date(parseYmd(day).getTime() + days * DAY_MS))

/** Days from the first to the second day; negative when the second is earlier. */
export const daysBetween = (from: Day, to: Day) =>
  (parseYmd(to).getTime() - parseYmd(from).getTime()) / DAY_MS

export const daysInMonth = (year: number, month: number) =>
  month === 2
    ? year % 4 === 0 && (year % 100 || year % 400 === 0)
      ? 29
      : 28
    : shortMonths.has(month)
      ? 30
      : 31

const shortMonths = new Set([4, 6, 9, 11])

/** The 31st of a short month is its last day; months may run past December or before January. */
export function monthDate(year: number, month: number, day: number): Day {
  const months = year * 12 + month - 1
  const [inYear, inMonth] = [Math.floor(months / 12), (((months % 12) + 12) % 12) + 1]
  const date = Math.min(day, daysInMonth(inYear, inMonth))
  return `${inYear}-${twoDigits(inMonth)}-${twoDigits(date)}`
}

const twoDigits = (value: number) => (value < 10 ? `0${value}` : String(value))

/** 31 August and 6 months are 3 March: no day is lost. */
export function monthsLater(day: Day, months: number) {
  const date = parseYmd(day)
  date.setUTCMonth(date.getUTCMonth() + months)
  return ymdText(date)
}

/** The other one may be missing. */
export const laterDay = (day: Day, other = day): Day => (other > day ? other : day)

/** Much faster than `addDays`, for the thousands of periods that bills are planned from. */
export const dayBefore = (day: Day): Day =>
  day.endsWith('-01')
    ? monthDate(Number(day.slice(0, 4)), Number(day.slice(5, 7)) - 1, 31)
    : `${day.slice(0, 8)}${twoDigits(Number(day.slice(8)) - 1)}`

const nextMonths = new Map<string, string>()

/** "2026-12" → "2027-01"; remembered, as bills of years are walked through for each tenant. */
export function monthAfter(month: string) {
  let next = nextMonths.get(month)
  if (next === undefined) {
    next = month.endsWith('-12')
      ? `${Number(month.slice(0, 4)) + 1}-01`
      : `${month.slice(0, 5)}${twoDigits(Number(month.slice(5)) + 1)}`
    nextMonths.set(month, next)
  }
  return next
}

/** "5 Mar 2026", or "-" without a readable day. */
export function shortDateText(day: Day | null | undefined) {
  const [, year, month, date] = /^(\d{4})-(\d\d)-(\d\d)/.exec(day ?? '') ?? []
  const name = monthNames[Number(month) - 1]
  return name ? `${Number(date)} ${name} ${Number(year)}` : '-'
}

/** "5 Mar" */
export const dayMonthShortText = (day: Day) =>
  `${Number(day.slice(8, 10))} ${monthNames[Number(day.slice(5, 7)) - 1]}`

const fullMonthNames = [
  'Januari',
  'Februari',
  'Maret',
  'April',
  'Mei',
  'Juni',
  'Juli',
  'Agustus',
  'September',
  'Oktober',
  'November',
  'Desember',
]

/** The week begins with Monday. */
export const weekdayNames = ['Senin', 'Selasa', 'Rabu', 'Kamis', 'Jumat', 'Sabtu', 'Minggu']

/** "Minggu, 5 Januari 2025" */
export const longDayText = (day: Day) =>
  `${weekdayNames[(parseYmd(day).getUTCDay() + 6) % 7]}, ${Number(day.slice(8))} ${monthYearText(day)}`

/** "2026-03" → "Maret 2026" */
export const monthYearText = (month: string) =>
  `${fullMonthNames[Number(month.slice(5, 7)) - 1]} ${month.slice(0, 4)}`

/** "5 Mar 08:07" in the phone's time. */
export function dayTimeText(timestamp: string) {
  const moment = new Date(timestamp)
  if (Number.isNaN(moment.getTime())) return '-'
  return `${moment.getDate()} ${monthNames[moment.getMonth()]} ${clockText(moment, ':')}`
}

/** "5 Mar 2026, 08.07" in the phone's time. */
export const shortDateTimeText = (timestamp: string) => dateAndTime(timestamp, ', ')

/** "5 Mar 2026 08.07" in the phone's time. */
export const dateTimeShortText = (timestamp: string) => dateAndTime(timestamp, ' ')

function dateAndTime(timestamp: string, separator: string) {
  const moment = new Date(timestamp)
  if (Number.isNaN(moment.getTime())) return '-'
  return `${shortDateText(localDay(moment))}${separator}${clockText(moment, '.')}`
}

/** "08.07" in the phone's time. */
export const clockText = (moment: Date, separator: ':' | '.') =>
  [moment.getHours(), moment.getMinutes()]
    .map((part) => String(part).padStart(2, '0'))
    .join(separator)

const weekdays = ['Minggu', 'Senin', 'Selasa', 'Rabu', 'Kamis', 'Jumat', 'Sabtu']

/** "Kamis 5 Mar" */
export const weekdayDayMonthText = (day: Day) =>
  `${weekdays[parseYmd(day).getUTCDay()]} ${dayMonthShortText(day)}`
