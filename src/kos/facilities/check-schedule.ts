import { localDateInZone } from '../../store/business-zone'
import {
  addDays,
  type Day,
  daysInMonth,
  monthNames,
  parseYmd,
  weekdayNames,
} from '../../values/days'
import type { FacilityTask } from './facility-records'

/** A day with what schedules ask of it, so that many of them can look at the same days. */
export interface CalendarDay {
  day: Day
  weekday: number
  month: number
  date: number
  /** Of its month. */
  lastDate: number
}

export function calendarDays(from: Day, to: Day): CalendarDay[] {
  const days: CalendarDay[] = []
  for (let day = from; day <= to; day = addDays(day, 1)) {
    const [year, month, date] = day.split('-').map(Number) as [number, number, number]
    const weekday = parseYmd(day).getUTCDay() || 7
    days.push({ day, weekday, month, date, lastDate: daysInMonth(year, month) })
  }
  return days
}

type Schedule = Pick<FacilityTask, 'every' | 'weekday' | 'month_day'>

/** The 31st is the last day of a short month. */
export function isCheckDue({ every, weekday, month_day }: Schedule, on: CalendarDay): boolean {
  const isDate = (date: number) => on.date === Math.min(date, on.lastDate)
  switch (every) {
    case 'DAILY':
      return true
    case 'WEEKLY':
      return on.weekday === weekday
    case 'MONTHLY':
      return isDate(month_day ?? 1)
    case 'YEARLY': {
      const { month, date } = yearlyDay(month_day)
      return on.month === month && isDate(date)
    }
    default:
      return false
  }
}

/** 1231 is the 31st of December. */
export const yearlyDay = (monthDay: number | null) => ({
  month: Math.trunc((monthDay ?? 101) / 100),
  date: (monthDay ?? 101) % 100,
})

/** A check is never due before the day on which somebody asked for it. */
export function checkDueDays(
  task: Schedule & Pick<FacilityTask, 'created_at'>,
  days: readonly CalendarDay[],
  zone: string,
): Day[] {
  const start = localDateInZone(new Date(task.created_at), zone)
  return days.filter((on) => on.day >= start && isCheckDue(task, on)).map(({ day }) => day)
}

export function scheduleText({ every, weekday, month_day }: Schedule) {
  if (every === 'WEEKLY') return `Setiap ${weekdayNames[(weekday ?? 1) - 1]}`
  if (every === 'MONTHLY') return `Setiap tanggal ${month_day ?? 1}`
  if (every === 'YEARLY') {
    const { month, date } = yearlyDay(month_day)
    return `Setiap ${date} ${monthNames[Math.min(Math.max(month, 1), 12) - 1]}`
  }
  return 'Setiap hari'
}
