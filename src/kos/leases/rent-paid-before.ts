import { rentPeriodBounds } from '../../billing/plan/rent-period-bounds'
import { addScheduleTerms } from '../../billing/terms/schedules'
import type { TermsDocument } from '../../billing/terms/terms'
import type { StoreService } from '../../store/store-service'
import { addDays, type Day } from '../../values/days'
import { isObject } from '../../values/json'
import type { NewLeaseInput } from './new-lease'

/**
 * The rent of several months was paid before the app was in use, but not electricity, parking and what
 * else is paid by the month: from the period of today on there are bills, and none has rent. They begin
 * on the same day of the month as the lease. undefined: it was not, or no whole period is left.
 */
export function billedWithoutRentFrom(
  { startOn, periodMonths, billingStartOn, renewedLeaseId }: NewLeaseInput,
  endOn: Day | null,
  today: Day,
): Day | undefined {
  const isPaid = endOn && billingStartOn && billingStartOn > endOn
  if (!isPaid || periodMonths < 2 || renewedLeaseId) return undefined
  for (const { from, next } of rentPeriodBounds(startOn, 'FOLLOW_START', 1)) {
    if (from > endOn) return undefined
    if (next > today && from.slice(8) === startOn.slice(8)) return from
  }
  return undefined
}

/**
 * Rent for several months stands only on the bill that begins them: that one costs nothing. The price that
 * was agreed stands before and after it, for the contract and the renewal.
 */
export function leaveOutPaidRent(store: StoreService, scheduleId: string, from: Day) {
  const [without, reason] = [{ monthly_idr: 0, period_price_idr: 0 }, 'Sewa sudah dibayar']
  let agreed: TermsDocument = {}
  const withoutRent = (terms: TermsDocument) => {
    agreed = terms
    return { ...terms, rent: { ...(isObject(terms.rent) && terms.rent), ...without } }
  }
  addScheduleTerms(store, scheduleId, from, withoutRent, reason)
  addScheduleTerms(store, scheduleId, addDays(from, 1), () => agreed, null)
}
