import { isoUtc } from '../../db/clock'

export type HistoryPeriod = 'today' | 'yesterday' | 'week' | 'month'

export const historyPeriods: { value: HistoryPeriod; label: string }[] = [
  { value: 'today', label: 'Hari ini' },
  { value: 'yesterday', label: 'Kemarin' },
  { value: 'week', label: '7 hari terakhir' },
  { value: 'month', label: 'Bulan ini' },
]

/** From the first moment of the period until just before the end, by the phone's own calendar. */
export function historyPeriodRange(period: HistoryPeriod, now: Date) {
  const midnight = (date: number) => new Date(now.getFullYear(), now.getMonth(), date)
  const today = now.getDate()
  const [from, until] = {
    today: [today, today + 1],
    yesterday: [today - 1, today],
    week: [today - 6, today + 1],
    month: [1, today + 1],
  }[period] as [number, number]
  return { from: isoUtc(midnight(from)), until: isoUtc(midnight(until)) }
}
