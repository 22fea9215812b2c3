import type { LocalDb } from '../../db/local-db'
import { groupBy } from '../../values/group-by'
import { type BillScope, loadIssuedBills } from './billed-lines'
import { type Charge, wasLeftOut } from './charge-periods'
import { gasCharges } from './gas-charges'
import { guestCharges } from './guest-charges'
import type { Stay, StayTerms } from './lease-stays'
import { parcelCharges } from './parcel-charges'
import { repairCharges } from './repair-charges'
import { loadBilledParking, type ParkedVehicle, vehicleCharges } from './vehicle-charges'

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
  const stays = new Map(tenancies.flat().map((stay) => [stay.leaseId, stay]))
  const leaseIds = [...stays.keys()]
  const guests = guestCharges(db, leaseIds, scope)
  const others = [
    ...parkingCharges(db, search, stays),
    ...repairCharges(db, leaseIds, scope),
    ...parcelCharges(db, stays, scope),
    ...gasCharges(db, tenancies, scope),
  ]
  return {
    guests: groupBy(guests, ({ leaseId }) => leaseId),
    others: groupBy(withoutLeftOut(db, tenancies, others), ({ leaseId }) => leaseId),
  }
}

function parkingCharges(
  db: LocalDb,
  { vehicles, terms, scope }: ChargeSearch,
  stays: ReadonlyMap<string, Stay>,
): Charge[] {
  if (vehicles.length === 0) return []
  const leaseIds = [...new Set(vehicles.map(({ leaseId }) => leaseId))]
  const billed = loadBilledParking(db, leaseIds, scope)
  return vehicles.flatMap((vehicle) =>
    vehicleCharges(
      vehicle,
      terms.windowsOf(stays.get(vehicle.leaseId)!),
      billed.get(vehicle.leaseId) ?? [],
    ),
  )
}

function withoutLeftOut(
  db: LocalDb,
  tenancies: readonly (readonly Stay[])[],
  charges: readonly Charge[],
) {
  const days = charges.flatMap(({ notedAt, on }) => (notedAt ? [on] : [])).sort()
  if (!days[0]) return charges
  const scheduleIds = tenancies.flat().map(({ scheduleId }) => scheduleId)
  const issued = groupBy(loadIssuedBills(db, scheduleIds, days[0]), (bill) => bill.scheduleId)
  const issuedAfter = new Map(
    tenancies.flatMap((tenancy) => {
      const bills = tenancy.flatMap(({ scheduleId }) => issued.get(scheduleId) ?? [])
      return tenancy.map(({ leaseId }) => [leaseId, bills] as const)
    }),
  )
  return charges.filter((charge) => !wasLeftOut(charge, issuedAfter.get(charge.leaseId) ?? []))
}
