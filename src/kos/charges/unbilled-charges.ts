import { termsInEffect } from '../../billing/terms/schedule-terms'
import type { LocalDb } from '../../db/local-db'
import type { Day } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { type BillScope, type IssuedBill, loadIssuedBills } from './billed-lines'
import type { Charge } from './charge-periods'
import { changedFixedWater, fixedWaterCharges } from './fixed-water-charges'
import { gasCharges } from './gas-charges'
import { guestCharges } from './guest-charges'
import type { Stay, StayTerms } from './lease-stays'
import { loadMadeUpDays, loadMonthlyBills } from './monthly-days'
import { loadOccupants } from './occupant-spans'
import { parcelCharges } from './parcel-charges'
import { repairCharges } from './repair-charges'
import {
  historyWithRenewal,
  type SharedMonths,
  sharedMonthsOf,
  windowsWithRenewal,
} from './shared-months'
import { type ParkedVehicle, vehicleCharges } from './vehicle-charges'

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
    ...monthlyCharges(db, search, stays),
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

/** What is paid by the month, where bills asked for days on which it wasn't there, or left some out. */
function monthlyCharges(
  db: LocalDb,
  { tenancies, vehicles, terms, scope }: ChargeSearch,
  stays: ReadonlyMap<string, Stay>,
): Charge[] {
  const renewals = sharedMonthsOf(tenancies)
  const historyOf = (stay: Stay) => historyWithRenewal(terms, stay, renewals.get(stay))
  const windowsOf = (stay: Stay) => windowsWithRenewal(terms, stay, renewals.get(stay))
  const parked = parkedByLease(vehicles, stays, renewals)
  const last = tenancies.flatMap(lastLeases)
  const open = new Set([...last, ...withCancelledDays(db, stays)])
  const watered = [...open].filter((stay) => changedFixedWater(historyOf(stay)))
  const leases = new Set([...parked.map(({ stay }) => stay), ...watered])
  if (leases.size === 0) return []
  const idsOf = (key: 'leaseId' | 'scheduleId') => [...leases].map((stay) => stay[key])
  const madeUp = loadMadeUpDays(db, idsOf('leaseId'), scope)
  const bills = loadMonthlyBills(db, idsOf('scheduleId'), scope)
  const billsOf = ({ leaseId, scheduleId }: Stay) => ({
    bills: bills.get(scheduleId) ?? [],
    madeUp: madeUp.get(leaseId) ?? [],
  })
  const withRenewal = (stay: Stay) => [stay, renewals.get(stay) ?? []].flat()
  const occupants = watered.length > 0 ? loadOccupants(db, watered.flatMap(withRenewal)) : undefined
  return [
    ...parked.flatMap(({ stay, rows }) => {
      const history = historyOf(stay)
      const termsOn = (day: Day) => termsInEffect(history, day)
      const { leaseId } = stay
      return vehicleCharges(leaseId, rows, windowsOf(stay), { ...billsOf(stay), termsOn })
    }),
    ...watered.flatMap((stay) => {
      const spans = withRenewal(stay).flatMap(({ leaseId }) => occupants?.get(leaseId) ?? [])
      return fixedWaterCharges({
        leaseId: stay.leaseId,
        history: historyOf(stay),
        windows: windowsOf(stay),
        occupants: spans.length > 0 ? spans : undefined,
        ...billsOf(stay),
      })
    }),
  ]
}

interface ParkedInLease {
  stay: Stay
  rows: ParkedVehicle[]
}

/** Each vehicle with its rows, for every lease whose bills it concerns: one may have days of a renewal. */
function parkedByLease(
  vehicles: readonly ParkedVehicle[],
  stays: ReadonlyMap<string, Stay>,
  renewals: SharedMonths,
): ParkedInLease[] {
  const before = new Map([...renewals].map(([stay, renewal]) => [renewal, stay]))
  const parked = vehicles.flatMap((row) => {
    const stay = stays.get(row.leaseId)!
    const earlier = before.get(stay)
    return [
      ...(row.hasChanged ? [{ stay, row }] : []),
      ...(earlier ? [{ stay: earlier, row }] : []),
    ]
  })
  const byVehicle = groupBy(
    parked,
    ({ stay, row }) => `${stay.leaseId} ${row.feeCode} ${row.plate}`,
  )
  return [...byVehicle.values()].map((entries) => ({
    stay: entries[0]!.stay,
    rows: entries.map(({ row }) => row),
  }))
}

/**
 * Of which days may still be open: those of a lease that ended after the bill of the next one had gone
 * out are on that of the one after it.
 */
export const lastLeases = (tenancy: readonly Stay[]) => tenancy.slice(-3)

/** The leases whose days a bill made up for that was cancelled since, maybe one of a later lease. */
function withCancelledDays(db: LocalDb, stays: ReadonlyMap<string, Stay>): Stay[] {
  const scheduleIds = [...stays.values()].map(({ scheduleId }) => scheduleId)
  const lines = db.select<{ leaseId: string }>(
    `SELECT b.ref_id AS leaseId
     FROM bill_invoices i CROSS JOIN bill_invoice_lines b ON b.invoice_id = i.id
     WHERE i.schedule_id IN (SELECT value FROM json_each(?)) AND i.deleted_at IS NULL
       AND i.status = 'VOID' AND b.deleted_at IS NULL AND b.ref_type = 'kos_lease'`,
    [JSON.stringify(scheduleIds)],
  )
  return lines.flatMap(({ leaseId }) => stays.get(leaseId) ?? [])
}

/** The bills that might have had a charge, by the last lease of a tenant. */
function issuedBills(
  db: LocalDb,
  tenancies: readonly (readonly Stay[])[],
  charges: readonly Charge[],
): ReadonlyMap<string, IssuedBill[]> {
  const [since] = charges.flatMap(({ notedAt, on }) => (notedAt ? [on] : [])).sort()
  if (!since) return new Map()
  const scheduleIds = tenancies.flat().map(({ scheduleId }) => scheduleId)
  const issued = groupBy(loadIssuedBills(db, scheduleIds, since), (bill) => bill.scheduleId)
  return new Map(
    tenancies.map((tenancy) => [
      tenancy.at(-1)?.leaseId ?? '',
      tenancy.flatMap(({ scheduleId }) => issued.get(scheduleId) ?? []),
    ]),
  )
}
