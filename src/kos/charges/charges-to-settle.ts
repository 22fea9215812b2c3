import { chargeLine } from '../../billing/plan/period-term-lines'
import type { InvoiceLineDraft } from '../../billing/plan/rent-plan-types'
import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import type { Day } from '../../values/days'
import { wasLeftOut } from './charge-periods'
import { loadStays, StayTerms, tenancyOf } from './lease-stays'
import { loadUnbilledCharges } from './unbilled-charges'
import { loadVehicleChanges } from './vehicle-charges'

export interface ChargeToSettle extends InvoiceLineDraft {
  leaseId: string
  on: Day
}

/**
 * What a tenant who leaves still owes beside the open bills: guests, parking, repairs, parcels and gas
 * that no bill has, not even a draft. Bring the bills up to date first.
 */
export function chargesToSettle(db: LocalDb, leaseId: string): ChargeToSettle[] {
  const tenancy = tenancyOf(loadStays(db, [leaseId]), leaseId)
  const leaseIds = tenancy.map((stay) => stay.leaseId)
  const vehicles = loadVehicleChanges(db, leaseIds)
  const until = tenancy.at(-1)?.moveOutOn ?? businessToday(db)
  const terms = new StayTerms(db, tenancy, until)
  const search = { tenancies: [tenancy], vehicles, terms, scope: 'ANY' as const }
  const { guests, others, issued } = loadUnbilledCharges(db, search)
  const bills = issued.get(leaseId) ?? []
  return [guests, others].flatMap((charges) =>
    leaseIds
      .flatMap((id) => charges.get(id) ?? [])
      .filter((charge) => !wasLeftOut(charge, bills, undefined))
      .map(({ line, on, leaseId }) => ({ ...chargeLine({ ...line, period: '' }), leaseId, on })),
  )
}
