import { canBeBilled } from '../../billing/terms/damaged-terms'
import { entryToGoBy, loadScheduleTerms, termsInEffect } from '../../billing/terms/schedule-terms'
import { loadBillSchedule } from '../../billing/terms/schedules'
import type { ScheduleTerms } from '../../billing/terms/terms'
import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import { addDays, type Day, isDay } from '../../values/days'
import { isObject } from '../../values/json'
import { rupiahText } from '../../values/money'
import { type Utility, type UtilityRule, utilityRuleText } from '../settings/utility-rules'
import type { KosLease } from '../tenancies/lease-records'
import { leasePeriodLabel } from './lease-period-text'

/** What the tenant pays now; of a lease that is to come or over, what its first or last day has. */
export function leaseTermRows(db: LocalDb, lease: KosLease) {
  if (!lease.schedule_id) return []
  const history = loadScheduleTerms(db, lease.schedule_id)
  const [first] = history
  if (!first) return []
  // The first bill may be without the rent that was paid before.
  const [, day] = [dayShown(lease, businessToday(db)), addDays(first.effectiveOn, 1)].sort()
  const entry = entryToGoBy(history, day!)
  return entry ? [...rentRow(lease, entry), ...utilityRows(entry), ...feeRows(entry)] : []
}

/** undefined: the bills of the lease come by themselves. */
export function billsProblemOf(db: LocalDb, { schedule_id }: KosLease) {
  if (!schedule_id) return undefined
  const history = loadScheduleTerms(db, schedule_id)
  const today = businessToday(db)
  // Who lived here before the app did is billed from a later day than the first of the lease.
  const { start_on: billedFrom } = loadBillSchedule(db, schedule_id)
  const days = billedFrom > today ? [billedFrom] : [billedFrom, today]
  return isDay(billedFrom) && days.every((day) => canBeBilled(termsInEffect(history, day)))
    ? undefined
    : 'Tagihan tidak dibuat lagi: harga sewa kontrak ini rusak dan tidak terbaca. Catat penghuni keluar, selesaikan Hitung keluar, lalu buat kontrak baru.'
}

function dayShown({ start_on, end_on, move_out_on }: KosLease, today: Day): Day {
  const last = move_out_on ?? end_on
  if (start_on && today < start_on) return start_on
  return last && today > last ? last : today
}

function rentRow({ period_months }: KosLease, { document, terms: { rent } }: ScheduleTerms) {
  if (!isObject(document.rent)) return []
  return period_months < 2
    ? [{ label: 'Sewa per bulan', value: rupiahText(rent.monthlyIdr) }]
    : [
        {
          label: `Sewa ${leasePeriodLabel(period_months)}`,
          value: rupiahText(rent.periodPriceIdr ?? rent.monthlyIdr * period_months),
        },
      ]
}

const utilityLabels: Record<Utility, string> = { electricity: 'Listrik', water: 'Air' }

const utilityRows = ({ document }: ScheduleTerms) =>
  (['electricity', 'water'] as const).map((utility) => {
    const rule = document[utility]
    return {
      label: utilityLabels[utility],
      value: utilityRuleText(utility, isObject(rule) ? (rule as UtilityRule) : {}),
    }
  })

const feeRows = ({ terms: { fees } }: ScheduleTerms) =>
  fees.map(({ label, amountIdr, per, qty }) => ({
    label,
    value: rupiahText(amountIdr * (per === 'ITEM' ? qty : 1)),
  }))
