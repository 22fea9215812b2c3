/*
 * Prepares the report for its screen. It checks who is asking, cuts the choice of periods to the
 * history that person may see, lets gateReport count the days and turns the numbers into finished
 * Indonesian lines. The screen gets texts and flags, so wording and rights are settled here.
 */
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { addDays, dayMonthShortText, weekdayDayMonthText } from '../../values/days'
import { gatePostLocationId, kosGateText, kosGateTextFilled } from '../settings/gate-config'
import { listActiveLocations } from '../settings/kos-settings'
import { canExportGateReport, canSeeGateReport, gateHistoryDays } from './gate-history'
import { type GateCounts, type GateReport, gateReport } from './gate-report'

const periods = [1, 7, 30, 60, 90, 180]
const USUAL_PERIOD = 7

export type GateReportView = NonNullable<ReturnType<typeof gateReportView>>

/** Of the last days, as many as were chosen; null for whoever may not see it. */
export function gateReportView(store: StoreService, chosen = USUAL_PERIOD) {
  if (!canSeeGateReport(store)) return null
  const longest = gateHistoryDays(store)
  const offered = periods.filter((days) => days <= longest)
  // A period that is not offered, such as 5, or 90 where the history is 30 days, falls back to the
  // usual one instead of failing.
  const days = offered.includes(chosen) ? chosen : USUAL_PERIOD
  const to = businessToday(store.db)
  // Both ends count, hence 1 - days: 30 days up to 5 March begin on 4 February, and a period of 1
  // begins and ends today.
  const report = gateReport(store, { from: addDays(to, 1 - days), to })
  const buildings = listActiveLocations(store.db)
  const building = buildings.find(({ id }) => id === gatePostLocationId(store.db))
  return {
    /** Where there are several. */
    building: buildings.length > 1 ? building?.name : undefined,
    from: report.from,
    to,
    days,
    periods: offered.map((value) => ({
      value,
      label: value === 1 ? 'Hari ini' : `${value} hari`,
    })),
    limitText: kosGateTextFilled('reportLimit', { hari: longest }),
    totals: totalTexts(report),
    rows: report.days.map(({ day, ...counts }) => ({
      day,
      title: weekdayDayMonthText(day),
      details: dayTexts(counts).join(' · '),
    })),
    canExport: canExportGateReport(store),
  }
}

function totalTexts({ from, to, days }: GateReport) {
  const sum = (count: keyof GateCounts) => days.reduce((total, day) => total + day[count], 0)
  return [
    `Periode ${dayMonthShortText(from)} sampai ${dayMonthShortText(to)}`,
    `Keluar ${sum('keluar')} · Masuk ${sum('masuk')} · Tamu ${sum('guests')} orang`,
    `Dicatat menyusul ${sum('late')} · Lewat jam gerbang ${sum('afterGate')} · Dibatalkan ${sum('cancelled')}`,
    `Dicatat di 2 HP ${sum('twoPhones')} · Keluar/masuk tidak tercatat ${sum('gaps')}`,
  ]
}

function dayTexts(counts: GateCounts) {
  // These appear only above zero, in this order. The exits and entries below are written even at
  // zero, so a day with just three guests reads "0 keluar · 0 masuk · 3 tamu".
  const rare: [count: number, label: string][] = [
    [counts.guests, 'tamu'],
    [counts.late, kosGateText('lateMark')],
    [counts.afterGate, kosGateText('afterGate')],
    [counts.cancelled, 'dibatalkan'],
    [counts.twoPhones, kosGateText('twoPhones')],
    [counts.gaps, 'keluar/masuk tidak tercatat'],
  ]
  return [
    `${counts.keluar} keluar · ${counts.masuk} masuk`,
    ...rare.filter(([count]) => count > 0).map(([count, label]) => `${count} ${label}`),
  ]
}
