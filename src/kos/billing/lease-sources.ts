/*
 * Gives each bill schedule a source of lease details, occupants and extra bill lines. Everything
 * is read up front into one group for all schedules; the extraLines functions later work from that
 * group and the rent plan they are handed. A tenancy is a chain of leases that renew one another,
 * with the schedule's own lease at its end. Around a renewal two leases may both have open bills,
 * so charges and meter use are settled between them by rules that both sides apply alike, which
 * keeps a line from landing on both.
 */
import type { ScheduleSource } from '../../billing/billing-apps'
import { billedPeriods } from '../../billing/invoices/billed-periods'
import { livingThereOn, planRentPeriods } from '../../billing/plan/rent-plan'
import type { ChargeLineDraft, LeaseBillingRef, RentPlan } from '../../billing/plan/rent-plan-types'
import type { BillSchedule } from '../../billing/terms/schedules'
import type { Month } from '../../billing/terms/terms'
import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import type { Day } from '../../values/days'
import { loadBillableReadings } from './billable-readings'
import { billOfCharge, type ChargeTaker, wasLeftOut } from './charge-periods'
import {
  lastDayOf,
  loadNeighbours,
  loadStays,
  type Stay,
  StayTerms,
  tenancyOf,
} from './lease-stays'
import { isWaitingLine, meterLines } from './meter-lines'
import { loadOccupants } from './occupant-spans'
import { loadUnbilledCharges } from './unbilled-charges'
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
  // The last lease of each chain. An empty chain adds nothing here and gets a bare source later.
  const own = tenancies.flatMap((tenancy) => tenancy.slice(-1))
  const neighbours = loadNeighbours(db, own, until)
  const vehicles = loadVehicleChanges(db, [...stays.keys()])
  const changed = new Set(vehicles.map(({ leaseId }) => leaseId))
  // Has to exist before the charges and readings below, which ask it. The last two leases of a
  // chain are needed because meter lines look at the months of the lease before; active ones
  // because their open bills are planned again.
  const terms = new StayTerms(
    db,
    [
      ...tenancies.flatMap((tenancy) => tenancy.slice(-2)),
      ...[...stays.values()].filter(({ leaseId, isActive }) => isActive || changed.has(leaseId)),
      ...[...neighbours.values()].flat(),
    ],
    until,
  )
  // Leases that are renewed but still running. Their own bills can still change, so their
  // occupants and issued months are needed too.
  const renewing = [...stays.values()].filter(({ isActive, isRenewed }) => isActive && isRenewed)
  return {
    stays,
    neighbours,
    terms,
    until,
    today: businessToday(db),
    occupants: loadOccupants(db, [...own, ...renewing]),
    charges: loadUnbilledCharges(db, { tenancies, vehicles, terms, scope: 'FIXED' }),
    readings: loadBillableReadings(
      db,
      tenancies.filter((tenancy) => terms.countsUse(tenancy)),
    ),
    billed: billedPeriods(
      db,
      renewing.map(({ scheduleId }) => scheduleId),
    ),
  }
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
  // Without a lease there is no room to read meters for and no charge to add.
  extraLines: () => [],
})

function leaseSource(group: Group, tenancy: readonly Stay[], stay: Stay): ScheduleSource {
  return {
    ref: billingRef(group, stay),
    occupants: group.occupants.get(stay.leaseId) ?? null,
    // Called once the plan is known. The order is kept on the bill draft: guests, then meters,
    // then the other charges.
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
  // Spares planning the bills of earlier leases when no lease of the chain has a charge.
  if (!tenancy.some(({ leaseId }) => guests.has(leaseId) || others.has(leaseId))) {
    return { guests: [], others: [] }
  }
  const stay = tenancy.at(-1)!
  // One taker for each lease, in the order of the chain. An earlier lease that is no longer active
  // gets no bills, so its charges pass on to the ones after it.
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
        // A charge is offered to its own lease and later ones, never to an earlier one: in a chain
        // A, B, C, a charge of B sees the takers of B and C.
        const bill = billOfCharge(charge, takers.slice(index))
        // A charge that another lease's bill takes is dropped here, because that lease's own
        // source adds it. Returning it as well would bill it twice.
        if (bill?.scheduleId !== stay.scheduleId || wasLeftOut(charge, issued, bill)) return []
        return [{ ...charge.line, period: bill.period }]
      }),
    )
  return { guests: linesOf(guests), others: linesOf(others) }
}

/**
 * Issued months leave both lists, so a charge can't be put on a bill that is already out.
 */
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
  // No months, nothing to plan. The blank number fields in the ref do no harm, as the plan is used
  // here for its periods and windows and not to number bills.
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
  { terms, readings, occupants, billed, today }: Group,
  tenancy: readonly Stay[],
  { windows }: RentPlan,
  isIssued: (period: Month) => boolean,
): ChargeLineDraft[] {
  // Safe to assert: a lease source is made just for chains that have a last lease.
  const stay = tenancy.at(-1)!
  const before = tenancy.at(-2)
  if (!terms.countsUse(tenancy)) return []
  const own = new Set(windows.map(({ period }) => period))
  const previous = before ? terms.windowsOf(before) : []
  // The empty text sorts before every month, so without an earlier lease each own month counts as
  // later.
  const lastBefore = previous.at(-1)?.period ?? ''
  // Says whether a month can no longer change. If the earlier lease runs to 2025-03 and this one
  // starts in that month, March is judged by the earlier lease: fixed once it is issued there or
  // that lease is no longer active. April is judged by this lease's own bills.
  const isFixed = (period: Month) => {
    if (own.has(period) && period > lastBefore) return isIssued(period)
    return !before?.isActive || billed(before.scheduleId).issued.has(period)
  }
  const spans = occupants.get(stay.leaseId)
  const lines = meterLines({
    windows,
    previous,
    isFixed,
    isIssued,
    firstPeriod: tenancy[0]!.startOn.slice(0, 7),
    renewedOn: tenancy[1]?.startOn,
    // A day belongs to the latest lease begun by then. With starts on 2025-01-15 and 2025-07-15,
    // 14 July still has the first lease's terms. A day before all of them falls back to this
    // lease.
    termsOn: (day) => terms.on(tenancy.findLast(({ startOn }) => startOn <= day) ?? stay, day),
    occupantsOn: (day) =>
      spans ? livingThereOn(spans, day) : (terms.on(stay, day)?.occupants ?? 1),
    readings: readings.get(stay.unitId) ?? [],
  })
  // The lease that renews this one bills what nobody read in time.
  const last = lastDayOf(stay)
  // Strictly before today, so on the last day itself a line may still wait for its reading. A
  // lease without a last day is never over.
  const isOver = stay.isRenewed && last !== null && last < today
  return isOver ? lines.filter((line) => !isWaitingLine(line)) : lines
}
