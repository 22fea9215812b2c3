import { billingConfig } from '../../billing/billing-settings'
import type { TermsDocument } from '../../billing/terms/terms'
import type { LocalDb } from '../../db/local-db'
import { resolveCurrentLocationId } from '../../store/locations'
import { AppError } from '../../values/app-error'
import { type Day, monthDate } from '../../values/days'
import { cleanText } from '../../values/texts'
import { type FeeCatalogEntry, listFeeCatalog } from '../fees/fee-catalog'
import { loadKosUnit, typeOfUnit } from '../rooms/room-records'
import { type KosUnit, priceForMonths, unitFeatures, unitTypePricesByMonths } from '../rooms/rooms'
import { effectiveKosSettings, kosDefaults } from '../settings/effective-settings'
import {
  plainUtilityRule,
  type Utility,
  type UtilityRule,
  unitUtilityRule,
} from '../settings/utility-rules'
import type { LeaseFeeInput, VehicleInput } from './new-lease'

/** What is agreed for a lease; what is absent follows the room and its building. */
export interface LeaseTermsInput {
  unitId: string
  /** 0: month by month. */
  periodMonths: number
  startOn: Day
  /** Where the bills begin later than the lease. */
  billingStartOn?: Day | null
  monthlyIdr?: number | null
  /** For all months of a period together. */
  periodPriceIdr?: number | null
  dueRule?: string | null
  electricity?: UtilityRule | null
  water?: UtilityRule | null
  fees?: readonly LeaseFeeInput[]
  vehicles?: readonly Pick<VehicleInput, 'feeCode' | 'plate'>[]
  renewedLeaseId?: string | null
}

/** The first terms of a new lease, for so many people. */
export function defaultLeaseTerms(
  db: LocalDb,
  lease: LeaseTermsInput,
  occupants: number,
): TermsDocument {
  const unit = loadKosUnit(db, lease.unitId)
  const settings = effectiveKosSettings(db, unit.location_id)
  const defaults = kosDefaults()
  const months = Math.max(1, lease.periodMonths)
  const agreed = lease.dueRule ?? settings.dueRule ?? defaults.dueRule
  // Periods of several months always begin with the lease.
  const isFixedDay = months === 1 && agreed === 'FIXED_DAY'
  const lostDay = months === 1 && !isFixedDay ? dayLostInShortMonth(lease) : undefined
  // Who renews has paid until the day before: the rest of that month never costs a whole one.
  const startsByDays = settings.prorateIn === true || Boolean(lease.renewedLeaseId)
  return {
    rent: {
      ...rentPrices(db, unit, lease, months),
      prorate_in: isFixedDay && startsByDays,
      prorate_out: settings.prorateOut === true,
    },
    due: {
      rule: isFixedDay || lostDay ? 'FIXED_DAY' : 'FOLLOW_START',
      day:
        lostDay ??
        (isFixedDay
          ? (settings.fixedDay ?? defaults.fixedDay)
          : dayOfMonth(lease.billingStartOn ?? lease.startOn)),
      draft_days_before: settings.draftDaysBefore ?? defaults.draftDaysBefore,
    },
    grace_days: settings.graceDays ?? defaults.graceDays,
    late: { ...(settings.late ?? billingConfig.defaultTerms.late) },
    fees: feeTerms(db, unit, lease, occupants - 1),
    electricity: agreedRule(lease, 'electricity') ?? unitUtilityRule(db, unit, 'electricity'),
    water: agreedRule(lease, 'water') ?? unitUtilityRule(db, unit, 'water'),
    occupants,
  }
}

/** A renewal goes on with what was agreed, also from a time when a price could be left out. */
const agreedRule = (lease: LeaseTermsInput, utility: Utility) => {
  const rule = lease[utility]
  return rule && !lease.renewedLeaseId ? plainUtilityRule(rule) : rule
}

const dayOfMonth = (day: Day) => Number(day.slice(8, 10))

/** Whoever came on the 31st and is billed from a 28 February on still pays on the 31st. */
function dayLostInShortMonth({ startOn, billingStartOn }: LeaseTermsInput) {
  if (!billingStartOn) return undefined
  const [year, month] = billingStartOn.split('-').map(Number) as [number, number]
  const day = dayOfMonth(startOn)
  const isShort = day > dayOfMonth(billingStartOn)
  return isShort && monthDate(year, month, day) === billingStartOn ? day : undefined
}

function rentPrices(db: LocalDb, unit: KosUnit, lease: LeaseTermsInput, months: number) {
  const listPrice = (period: number) => {
    const type = typeOfUnit(db, unit)
    const prices = type ? unitTypePricesByMonths(type) : {}
    return priceForMonths(prices, period, unitFeatures(unit).priceDeltaIdr ?? 0)
  }
  const agreed = lease.monthlyIdr ?? undefined
  const monthly_idr = agreed ?? listPrice(1)
  const periodPrice = () =>
    lease.periodPriceIdr ?? (agreed === undefined ? listPrice(months) : months * agreed)
  return {
    monthly_idr,
    period_months: months,
    period_price_idr: months > 1 ? periodPrice() : monthly_idr,
  }
}

/** "Tambah orang": the rent is for the tenant, and this for each one beside them. */
export const FURTHER_PERSON = 'tambah_orang'

/** The chosen fees at the prices of the building; what has no price yet is left out. */
function feeTerms(
  db: LocalDb,
  unit: KosUnit,
  { fees = [], vehicles = [] }: LeaseTermsInput,
  besideTenant: number,
) {
  const catalog = listFeeCatalog(db, unit.location_id ?? resolveCurrentLocationId(db))
  return fees.flatMap(({ code, qty, before }) => {
    const entry = catalog.find((fee) => fee.code === code)
    if (!entry && before) return before
    if (!entry) throw new AppError('INVALID', `Biaya ${code} tidak ada di daftar biaya lain`)
    if (entry.amount_idr < 1) return []
    // Whoever agrees on it has somebody with them, also where nobody has entered that person.
    if (code === FURTHER_PERSON && entry.per === 'PERSON') {
      return { ...feeOf(entry, Math.max(1, besideTenant)), per: 'ITEM' }
    }
    if (entry.per !== 'ITEM') return feeOf(entry, 1)
    if (entry.needs_plate !== 1) return feeOf(entry, Math.max(1, qty))
    const plates = vehicles
      .filter(({ feeCode }) => feeCode === code)
      .flatMap(({ plate }) => cleanText(plate, 15)?.toUpperCase() ?? [])
    return plates.length > 0 ? feeOf(entry, plates.length, ` (${plates.join(', ')})`) : []
  })
}

/** A fee as the terms of a lease keep it. */
export const feeOf = (
  { code, label, amount_idr, per }: FeeCatalogEntry,
  qty: number,
  plates = '',
) => ({
  code,
  label: `${label}${qty > 1 ? ` × ${qty}` : ''}${plates}`,
  amount_idr,
  per,
  qty,
})
