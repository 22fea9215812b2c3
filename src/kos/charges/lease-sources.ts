/*
 * Gives each bill schedule the reference, occupants and extra lines that its lease adds to a rent
 * plan. All leases behind the schedules are read together into one group, which the per-schedule
 * sources then share. A source is built from a tenancy: the lease itself preceded by those it
 * renews. Its extra lines are worked out later, when a plan and the issued months are handed in,
 * and combine charges not yet billed with electricity and water use. Both look across the tenancy,
 * because around a renewal two leases may have open bills, yet each source returns lines for its
 * own schedule.
 */
import type { ScheduleSource } from '../../billing/billing-apps'
import { type BilledPeriods, billedPeriods } from '../../billing/invoices/billed-periods'
import { isWaitingLine } from '../../billing/invoices/planned-invoices'
import { livingThereOn, planRentPeriods } from '../../billing/plan/rent-plan'
import type { ChargeLineDraft, LeaseBillingRef, RentPlan } from '../../billing/plan/rent-plan-types'
import type { BillSchedule } from '../../billing/terms/schedules'
import type { Month } from '../../billing/terms/terms'
import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import type { Day } from '../../values/days'
import { loadBilledUses } from './billed-uses'
import { billOfCharge, type ChargeTaker, wasLeftOut } from './charge-periods'
import {
  firstOpenMonth,
  lastDayOf,
  loadNeighbours,
  loadStays,
  type Stay,
  StayTerms,
  tenancyOf,
  wholeTenancyOf,
} from './lease-stays'
import { loadMeterHistories } from './meter-histories'
import { firstMeteredMonth, type MeteredBill, type MeteredStay, meterLines } from './meter-lines'
import { loadOccupants } from './occupant-spans'
import { lastLeases, loadUnbilledCharges } from './unbilled-charges'
import { loadVehicleChanges } from './vehicle-charges'

type Group = ReturnType<typeof loadGroup>

/** What the leases behind bill schedules add to their bills, read for all of them together. */
export function loadLeaseSources(
  db: LocalDb,
  schedules: readonly BillSchedule[],
  until: Day,
): ReadonlyMap<string, ScheduleSource> {
  const group = loadGroup(db, schedules, until)
  return new Map(
    schedules.map((schedule) => {
      // The order is oldest first, so with B renewing A the tenancy of B is [A, B] and the last
      // entry is the lease of this schedule. It is empty when that lease was not found, which
      // leads to the bare source.
      const tenancy = tenancyOf(group.stays, schedule.ref_id)
      const stay = tenancy.at(-1)
      return [schedule.id, stay ? leaseSource(group, tenancy, stay) : bareSource(schedule)]
    }),
  )
}

function loadGroup(db: LocalDb, schedules: readonly BillSchedule[], until: Day) {
  const stays = loadStays(
    db,
    schedules.map(({ ref_id }) => ref_id),
  )
  const tenancies = schedules.map(({ ref_id }) => tenancyOf(stays, ref_id))
  const own = tenancies.flatMap((tenancy) => tenancy.slice(-1))
  const neighbours = loadNeighbours(db, own, until)
  // Earlier leases count too, since a vehicle change made under one of them may still have to be
  // charged on a later bill.
  const planned = new Set(tenancies.flat().map(({ leaseId }) => leaseId))
  const vehicles = loadVehicleChanges(db, [...planned])
  const changed = new Set(vehicles.map(({ leaseId }) => leaseId))
  // These histories are read in one go because later steps surely or probably ask for them. A
  // lease missing here still works: its terms are then read singly on first use.
  const terms = new StayTerms(
    db,
    [
      ...tenancies.flatMap(lastLeases),
      ...[...stays.values()].filter(({ leaseId, isActive }) => isActive || changed.has(leaseId)),
      ...[...neighbours.values()].flat(),
    ],
    until,
  )
  const active = [...stays.values()].filter(({ isActive }) => isActive)
  // Covers active leases on either side of a renewal, not just the planned ones, because the first
  // open month and the meter bills are judged across the whole tenancy.
  const billed = billedPeriods(
    db,
    active.map(({ scheduleId }) => scheduleId),
  )
  // An earlier lease that is still active gets a plan of its own in openBillsOf, and that plan
  // needs its occupants.
  const renewing = active.filter(({ isRenewed }) => isRenewed)
  return {
    stays,
    neighbours,
    terms,
    until,
    today: businessToday(db),
    occupants: loadOccupants(db, [...own, ...renewing]),
    charges: loadUnbilledCharges(db, { tenancies, vehicles, terms, scope: 'FIXED' }),
    meters: loadTenancyMeters(db, { stays, tenancies, terms, billed }),
    usages: loadBilledUses(
      db,
      own.map(({ scheduleId }) => scheduleId),
      until,
    ),
    billed,
  }
}

/** By the last lease of each tenant whose bills may have a line for electricity or water. */
function loadTenancyMeters(
  db: LocalDb,
  { stays, tenancies, terms, billed }: TenanciesToMeter,
): ReadonlyMap<string, TenancyMeters> {
  // An empty tenancy has no terms and so never counts use, which is why the last entry exists for
  // all that pass.
  const counted = tenancies
    .filter((tenancy) => terms.countsUse(tenancy))
    .map((tenancy) => tenancy.at(-1)!)
  const whole = counted.map(({ leaseId }) => wholeTenancyOf(stays, leaseId))
  // Each lease asks for two histories, electricity first and water second. The unpacking below
  // relies on the answers keeping that order.
  const histories = loadMeterHistories(
    db,
    counted.flatMap(({ unitId }, index) =>
      (['LISTRIK', 'AIR'] as const).map((meter) => {
        const tenancy = whole[index]!
        // If the only active lease starts in March and the bills of March and April are issued,
        // the first open month is May.
        return { unitId, meter, tenancy, firstOpen: firstOpenMonth(tenancy, billed) }
      }),
    ),
  )
  return new Map(
    counted.map(({ leaseId }, index) => {
      // The lease at index 2 finds its pair at positions 4 and 5.
      const [electricity, water] = histories.slice(2 * index)
      const both = { electricity: electricity!, water: water! }
      return [leaseId, { tenancy: whole[index]!, histories: both }]
    }),
  )
}

interface TenanciesToMeter {
  stays: ReadonlyMap<string, Stay>
  tenancies: readonly (readonly Stay[])[]
  terms: StayTerms
  billed: (scheduleId: string) => BilledPeriods
}

interface TenancyMeters {
  /** Also the leases that renew the planned one. */
  tenancy: readonly Stay[]
  histories: MeteredStay['meters']
}

/** The lease has not arrived yet: only its terms are billed. */
const bareSource = (schedule: BillSchedule): ScheduleSource => ({
  ref: {
    scheduleId: schedule.id,
    numberBase: schedule.number_base ?? '',
    leaseNumber: null,
    startOn: schedule.start_on,
    endOn: schedule.end_on,
    moveOutOn: null,
    needsLeaseNumber: false,
  },
  occupants: null,
  extraLines: () => [],
})

function leaseSource(group: Group, tenancy: readonly Stay[], stay: Stay): ScheduleSource {
  return {
    ref: billingRef(group, stay),
    occupants: group.occupants.get(stay.leaseId) ?? null,
    // Meter lines stand between the charges for guests and the other charges.
    extraLines(plan, isIssued) {
      const charges = chargeLines(group, tenancy, plan, isIssued)
      const meters = leaseMeterLines(group, tenancy, plan, isIssued)
      return [...charges.guests, ...meters, ...charges.others]
    },
  }
}

const billingRef = ({ neighbours, terms }: Group, stay: Stay): LeaseBillingRef => ({
  scheduleId: stay.scheduleId,
  numberBase: stay.roomCode ?? stay.numberBase ?? '',
  leaseNumber: stay.leaseNumber,
  startOn: stay.startOn,
  endOn: stay.endOn,
  moveOutOn: stay.moveOutOn,
  needsLeaseNumber: (neighbours.get(stay.leaseId) ?? []).some((other) =>
    terms.shareMonth(stay, other),
  ),
})

/** Charges of the lease, and of those that it renews once their own bills can't take them. */
function chargeLines(
  group: Group,
  tenancy: readonly Stay[],
  plan: RentPlan,
  isIssued: (period: Month) => boolean,
) {
  const { guests, others } = group.charges
  // Leaves early so that earlier leases are not planned when there is nothing to charge.
  if (!tenancy.some(({ leaseId }) => guests.has(leaseId) || others.has(leaseId))) {
    return { guests: [], others: [] }
  }
  const stay = tenancy.at(-1)!
  // One taker for each lease, in the order of the tenancy. A closed earlier lease has no bills to
  // offer but keeps its place, as the index is used for slicing below.
  const takers = tenancy.map((lease) =>
    lease === stay
      ? chargeTaker(stay, plan, isIssued)
      : lease.isActive
        ? openBillsOf(group, lease)
        : { scheduleId: lease.scheduleId, bills: [], windows: [] },
  )
  const issued = group.charges.issued.get(stay.leaseId) ?? []
  const linesOf = (charges: typeof others) =>
    tenancy.flatMap(({ leaseId }, index) =>
      (charges.get(leaseId) ?? []).flatMap((charge): ChargeLineDraft[] => {
        // A charge may go to a bill of its own lease or of a later one, never of an earlier one.
        // In [A, B], a charge of B sees the bills of B alone.
        const bill = billOfCharge(charge, takers.slice(index))
        // A charge that lands on a bill of another lease is dropped here, as is one that finds no
        // bill.
        if (bill?.scheduleId !== stay.scheduleId || wasLeftOut(charge, issued, bill)) return []
        return [{ ...charge.line, period: bill.period }]
      }),
    )
  return { guests: linesOf(guests), others: linesOf(others) }
}

const chargeTaker = (
  { scheduleId }: Stay,
  { periods, windows }: RentPlan,
  isIssued: (period: Month) => boolean,
): ChargeTaker => ({
  scheduleId,
  bills: periods.filter(({ period }) => !isIssued(period)),
  windows: windows.filter(({ period }) => !isIssued(period)),
})

/** Around a renewal both leases have bills that can still change. */
function openBillsOf({ terms, occupants, until, billed }: Group, stay: Stay): ChargeTaker {
  const { issued } = billed(stay.scheduleId)
  const isIssued = (period: Month) => issued.has(period)
  const windows = terms.windowsOf(stay)
  // Without windows, as with damaged terms, there is nothing to plan. Otherwise the plan only
  // serves to place charges, so its number parts can stay blank.
  const plan =
    windows.length === 0
      ? { periods: [], windows }
      : planRentPeriods({
          ref: { ...stay, numberBase: '', leaseNumber: null, needsLeaseNumber: false },
          terms: terms.historyOf(stay),
          occupants: occupants.get(stay.leaseId) ?? null,
          until,
          isIssued,
        })
  return chargeTaker(stay, plan, isIssued)
}

function leaseMeterLines(
  { terms, meters, usages, occupants, billed, today }: Group,
  tenancy: readonly Stay[],
  { windows }: RentPlan,
  isIssued: (period: Month) => boolean,
): ChargeLineDraft[] {
  const stay = tenancy.at(-1)!
  const held = meters.get(stay.leaseId)
  if (!held) return []
  const spans = occupants.get(stay.leaseId)
  const lines = meterLines({
    bills: held.tenancy.flatMap((lease, index): MeteredBill[] => {
      const isOwn = lease === stay
      // Earlier leases and renewals join in while their bills can still change, so that use is
      // shared out over all open bills of the tenant.
      if (!isOwn && !lease.isActive) return []
      const before = held.tenancy[index - 1]
      const periods = isOwn ? windows : terms.windowsOf(lease)
      const lastBefore = before && terms.windowsOf(before).at(-1)?.period
      // Months are compared as text, which works for year-month values. Bills before this month
      // stay in the list but take no use.
      const from = firstMeteredMonth(periods[0]?.period ?? '', lastBefore)
      const { issued } = billed(lease.scheduleId)
      return periods
        .filter(({ period }) => !(isOwn ? isIssued(period) : issued.has(period)))
        .map((window) => ({ ...window, isOwn, takesUse: window.period >= from }))
    }),
    isLeaving: stay.moveOutOn !== null,
    termsOn: (day) => terms.ofTenancy(tenancy, day),
    // Without occupant spans the number in the terms counts, and without terms one person.
    occupantsOn: (day) =>
      spans ? livingThereOn(spans, day) : (terms.on(stay, day)?.occupants ?? 1),
    meters: held.histories,
    usages: usages(stay.scheduleId),
  })
  // The lease that renews this one bills what nobody read in time.
  const last = lastDayOf(stay)
  // For a renewed lease ending on 30 June, waiting lines remain through that day and go from 1
  // July. A lease without a last day is never over.
  const isOver = stay.isRenewed && last !== null && last < today
  return isOver ? lines.filter((line) => !isWaitingLine(line)) : lines
}
