/*
 * Gathers the charges that no bill has taken yet for a set of tenancies: guests, parking, repairs,
 * parcels and gas. Each kind has its own module that finds its charges; here they are called with
 * the same scope and grouped by lease. Guests stay apart from the rest. The result also carries
 * the issued bills that might already have had one of the other charges.
 */
import type { LocalDb } from '../../db/local-db'
import { groupBy } from '../../values/group-by'
import { type BillScope, type IssuedBill, loadIssuedBills } from './billed-lines'
import type { Charge } from './charge-periods'
import { gasCharges } from './gas-charges'
import { guestCharges } from './guest-charges'
import type { Stay, StayTerms } from './lease-stays'
import { parcelCharges } from './parcel-charges'
import { repairCharges } from './repair-charges'
import { loadBilledParking, type ParkedVehicle, vehicleCharges } from './vehicle-charges'

/**
 * The three parts belong together: each vehicle's lease has to be among the stays of `tenancies`,
 * and `terms` gives the billing windows of those stays.
 */
interface ChargeSearch {
  /** Each with the leases that the last one renews. */
  tenancies: readonly (readonly Stay[])[]
  vehicles: readonly ParkedVehicle[]
  terms: StayTerms
  scope: BillScope
}

/** What no bill has taken yet, by lease, in the order in which bills show it. */
export function loadUnbilledCharges(db: LocalDb, search: ChargeSearch) {
  const { tenancies, scope } = search
  // Flattens the tenancies to single stays by lease, so the lease ids taken from its keys hold no
  // duplicates.
  const stays = new Map(tenancies.flat().map((stay) => [stay.leaseId, stay]))
  const leaseIds = [...stays.keys()]
  const guests = guestCharges(db, leaseIds, scope)
  // The order of these four calls is the order in which a lease's charges appear, so moving one
  // changes how bills look.
  const others = [
    ...parkingCharges(db, search, stays),
    ...repairCharges(db, leaseIds, scope),
    ...parcelCharges(db, stays, scope),
    ...gasCharges(db, tenancies, scope),
  ]
  return {
    guests: groupBy(guests, ({ leaseId }) => leaseId),
    others: groupBy(others, ({ leaseId }) => leaseId),
    issued: issuedBills(db, tenancies, others),
  }
}

function parkingCharges(
  db: LocalDb,
  { vehicles, terms, scope }: ChargeSearch,
  stays: ReadonlyMap<string, Stay>,
): Charge[] {
  // Without vehicles there is nothing to compare, which spares the query for billed parking.
  if (vehicles.length === 0) return []
  const leaseIds = [...new Set(vehicles.map(({ leaseId }) => leaseId))]
  const billed = loadBilledParking(db, leaseIds, scope)
  // The `!` relies on the lease of each vehicle being in `stays`; `windowsOf` would get undefined
  // otherwise. A lease with no billed parking yet gets an empty list, so nothing counts as
  // charged.
  return vehicles.flatMap((vehicle) =>
    vehicleCharges(
      vehicle,
      terms.windowsOf(stays.get(vehicle.leaseId)!),
      billed.get(vehicle.leaseId) ?? [],
    ),
  )
}

/** The bills that might have had a charge, by the last lease of a tenant. */
function issuedBills(
  db: LocalDb,
  tenancies: readonly (readonly Stay[])[],
  charges: readonly Charge[],
): ReadonlyMap<string, IssuedBill[]> {
  // The earliest day among charges that carry a `notedAt`; the others don't count. Sorting as text
  // works because days are written year first: "2025-02-25" comes before "2025-03-01".
  const [since] = charges.flatMap(({ notedAt, on }) => (notedAt ? [on] : [])).sort()
  // With no such charge there is no day to search from, and no bill is loaded.
  if (!since) return new Map()
  const scheduleIds = tenancies.flat().map(({ scheduleId }) => scheduleId)
  const issued = groupBy(loadIssuedBills(db, scheduleIds, since), (bill) => bill.scheduleId)
  // Bills of all leases of a tenancy are put together under its last lease, so those from before a
  // renewal are found there too.
  return new Map(
    tenancies.map((tenancy) => [
      tenancy.at(-1)?.leaseId ?? '',
      tenancy.flatMap(({ scheduleId }) => issued.get(scheduleId) ?? []),
    ]),
  )
}
