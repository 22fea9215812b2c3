import { entryToGoBy, loadScheduleTerms } from '../../billing/terms/schedule-terms'
import type { ScheduleTerms, Terms } from '../../billing/terms/terms'
import type { LocalDb } from '../../db/local-db'
import type { StoreService } from '../../store/store-service'
import { AppError, notFound } from '../../values/app-error'
import { addDays, type Day } from '../../values/days'
import { loadKosUnit, typeOfUnit } from '../rooms/room-records'
import { priceForMonths, unitFeatures, unitTypePricesByMonths } from '../rooms/rooms'
import { depositHeld } from '../tenancies/held-money'
import { type KosLease, loadKosLease } from '../tenancies/lease-records'
import { leaseEndDate, leasePeriods } from './lease-period'

/** What a renewal comes to. */
export interface RenewalQuote extends RenewalDates {
  monthlyIdr: number
  /** For the whole new period; where it runs on, for a month. */
  periodPriceIdr: number
  agreedDepositIdr: number
}

interface RenewalDates {
  startOn: Day
  /** null: it runs on. */
  endOn: Day | null
  /** Of the deposit that is held, what the new lease takes over. */
  depositMovedIdr: number
  /** What is held beyond the agreed deposit becomes the tenant's own. */
  depositSurplusIdr: number
  depositShortfallIdr: number
}

/** For so many months; 0: until somebody ends it. */
export function renewalQuote(
  { db }: Pick<StoreService, 'db'>,
  leaseId: string,
  months: number,
): RenewalQuote {
  const lease = loadKosLease(db, leaseId)
  const endOn = lastDayToRenew(lease)
  if (!leasePeriods.includes(months)) throw new AppError('INVALID', 'Lama sewa tidak valid')
  const { rent } = lastTerms(termsOfLease(db, lease), endOn).terms
  return {
    ...renewalDates(endOn, depositHeld(db, leaseId), months, lease.deposit_idr),
    monthlyIdr: rent.monthlyIdr,
    periodPriceIdr: newPeriodPrice(db, lease.unit_id, rent, Math.max(1, months)),
    agreedDepositIdr: lease.deposit_idr,
  }
}

export function lastDayToRenew({ end_on }: Pick<KosLease, 'end_on'>): Day {
  if (end_on) return end_on
  throw new AppError('INVALID', 'Kontrak bulanan terus tidak perlu diperpanjang')
}

export const termsOfLease = (db: LocalDb, { schedule_id }: Pick<KosLease, 'schedule_id'>) =>
  schedule_id ? loadScheduleTerms(db, schedule_id) : []

/** A renewal goes on with what holds on the last day, or where bills begin only later, then. */
export function lastTerms(history: readonly ScheduleTerms[], endOn: Day): ScheduleTerms {
  const last = entryToGoBy(history, endOn)
  // They may still be on their way from another phone; a damaged price must not make a cheap lease.
  if (!last || last.terms.missing) throw notFound('Jadwal tagihan')
  return last
}

export function renewalDates(
  oldEndOn: Day,
  heldIdr: number,
  months: number,
  agreedIdr: number,
): RenewalDates {
  const startOn = addDays(oldEndOn, 1)
  // Two phones may have paid the same deposit back.
  const held = Math.max(0, heldIdr)
  const depositMovedIdr = Math.min(held, agreedIdr)
  return {
    startOn,
    endOn: leaseEndDate(startOn, months),
    depositMovedIdr,
    depositSurplusIdr: held - depositMovedIdr,
    depositShortfallIdr: agreedIdr - depositMovedIdr,
  }
}

/** The same period goes on at its price; another one costs what the type of the room asks for it. */
function newPeriodPrice(db: LocalDb, unitId: string, rent: Terms['rent'], months: number) {
  const { monthlyIdr, periodMonths, periodPriceIdr } = rent
  const perMonth = months * monthlyIdr
  if (months === 1) return monthlyIdr
  if (months === periodMonths) return periodPriceIdr ?? perMonth
  const unit = loadKosUnit(db, unitId)
  const type = typeOfUnit(db, unit)
  const prices = type ? unitTypePricesByMonths(type) : {}
  return prices[months] === undefined
    ? perMonth
    : priceForMonths(prices, months, unitFeatures(unit).priceDeltaIdr ?? 0)
}
