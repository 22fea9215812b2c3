import type { LocalDb } from '../../db/local-db'
import { sharedIds } from '../../db/shared-ids'
import type { StoreService } from '../../store/store-service'
import { addDays, type Day, isDay } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { sumOf } from '../../values/sum-of'
import { billingAppFor, requireBillingPermission, type ScheduleSource } from '../billing-apps'
import { draftDay, planRentPeriods, termsOn, walkPeriods } from '../plan/rent-plan'
import type { RentPeriod } from '../plan/rent-plan-types'
import { DamagedTerms } from '../terms/damaged-terms'
import { loadTermsOfSchedules } from '../terms/schedule-terms'
import { type BillSchedule, loadBillSchedule } from '../terms/schedules'
import type { Month, ScheduleTerms } from '../terms/terms'
import { type BilledPeriods, billedPeriods } from './billed-periods'
import { linesByInvoice } from './invoice-rows'
import {
  clearUnplannedInvoice,
  isWaitingLine,
  loadStoredInvoices,
  upsertPeriodInvoice,
} from './planned-invoices'

export const planHorizon = (day: Day) => addDays(day, 62)

/** Brings the bills of a schedule in line with its plan and returns the ids of those it keeps up. */
export function refreshScheduleInvoices(store: StoreService, scheduleId: string, day: Day) {
  const schedule = loadBillSchedule(store.db, scheduleId)
  requireBillingPermission(store, schedule.app, 'services.operate')
  return refreshInvoicesOf(store.db, [schedule], day, (error) => {
    throw error
  })
}

/** The same for many schedules in a few queries; one that fails is told and holds up no other. */
export function refreshInvoicesOf(
  db: LocalDb,
  schedules: readonly BillSchedule[],
  day: Day,
  onError: (error: unknown) => void,
): string[] {
  const attempt: Attempt = (work) => {
    try {
      return work()
    } catch (error) {
      onError(error)
      return undefined
    }
  }
  const plans = planSchedules(db, schedules, day, attempt)
  if (plans.length === 0) return []
  const stored = loadStoredInvoices(
    db,
    plans.flatMap(({ planned, unplannedIds }) => [...planned.keys(), ...unplannedIds]),
  )
  const write = ({ schedule, planned, unplannedIds }: SchedulePlan) => {
    for (const [id, period] of planned) upsertPeriodInvoice(db, schedule, period, stored(id))
    for (const id of unplannedIds) clearUnplannedInvoice(db, stored(id))
    return [...planned.keys()]
  }
  // One commit for all: on a phone it takes longer than the bills of a schedule.
  return db.transaction(() =>
    plans.flatMap((plan) => attempt(() => db.transaction(() => write(plan))) ?? []),
  )
}

/**
 * What is still to be billed, of periods that begin until a day. Schedules are taken as they are given:
 * without their last day as if their tenants stayed. Damaged ones have no bills.
 */
export function forecastBills(db: LocalDb, schedules: readonly BillSchedule[], until: Day) {
  const attempt: Attempt = (work) => {
    try {
      return work()
    } catch (error) {
      if (error instanceof DamagedTerms) return undefined
      throw error
    }
  }
  const planned = planSchedules(db, schedules, until, attempt).flatMap(({ schedule, planned }) =>
    [...planned]
      .filter(([, { from }]) => from <= until)
      .map(([id, { from, lines }]) => ({ scheduleId: schedule.id, id, from, lines })),
  )
  const stored = linesByInvoice(
    db,
    planned.map(({ id }) => id),
  )
  return planned.map(({ scheduleId, id, from, lines }) => {
    const written = (stored.get(id) ?? []).filter(({ source }) => source === 'MANUAL')
    return {
      scheduleId,
      from,
      amountIdr:
        sumOf(lines, ({ amountIdr }) => amountIdr) + sumOf(written, ({ amount_idr }) => amount_idr),
      isWaiting: lines.some(isWaitingLine),
    }
  })
}

/** undefined: the work failed. Whether anybody is told of it is up to who hands it in. */
type Attempt = <T>(work: () => T) => T | undefined

interface SchedulePlan {
  schedule: BillSchedule
  /** By the id of their bill, which is due to be made, or is there and not issued yet. */
  planned: ReadonlyMap<string, RentPeriod>
  /** Bills that the plan no longer knows. */
  unplannedIds: string[]
}

interface ScheduleState extends BilledPeriods {
  schedule: BillSchedule
  terms: readonly ScheduleTerms[]
}

function planSchedules(
  db: LocalDb,
  schedules: readonly BillSchedule[],
  day: Day,
  attempt: Attempt,
): SchedulePlan[] {
  const active = schedules.filter(({ status }) => status === 'ACTIVE')
  const ids = active.map(({ id }) => id)
  const terms = loadTermsOfSchedules(db, ids)
  const billed = billedPeriods(db, ids)
  const open = active.flatMap((schedule) => {
    const state = { schedule, terms: terms.get(schedule.id) ?? [], ...billed(schedule.id) }
    const horizon = () =>
      hasOpenPeriod(state, day) ? { ...state, until: horizonOf(state, day) } : []
    return attempt(horizon) ?? []
  })
  return [...groupBy(open, ({ until }) => until)].flatMap(([until, states]) => {
    const schedules = states.map(({ schedule }) => schedule)
    const sources = loadSources(db, schedules, until, attempt)
    return states.flatMap((state) => {
      const source = sources.get(state.schedule.id)
      return (source && attempt(() => planSchedule(state, source, { day, until }))) ?? []
    })
  })
}

/** The first bill of a lease that starts later is there long before its time, and stays up to date. */
function horizonOf({ open }: ScheduleState, day: Day): Day {
  const endOfOpen = [...open].map((period) => addDays(`${period}-01`, 30))
  return [planHorizon(day), ...endOfOpen].sort().at(-1)!
}

/**
 * Most schedules have nothing to do most days: their periods tell so before meters, vehicles and all
 * else that makes up a bill is read.
 */
function hasOpenPeriod({ schedule, terms, issued, open }: ScheduleState, day: Day) {
  if (!isDay(schedule.start_on)) throw new DamagedTerms(`Billed from ${schedule.start_on}`)
  if (open.size > 0) return true
  const lease = { startOn: schedule.start_on, endOn: schedule.end_on, moveOutOn: null }
  return walkPeriods(lease, termsOn(terms, schedule.start_on), planHorizon(day)).some(
    ({ period, from }) => !issued.has(period) && draftDay(from, termsOn(terms, from)) <= day,
  )
}

function planSchedule(
  { schedule, terms, issued, open }: ScheduleState,
  source: ScheduleSource,
  { day, until }: { day: Day; until: Day },
): SchedulePlan {
  const isIssued = (period: Month) => issued.has(period)
  const ref = { ...source.ref, startOn: schedule.start_on, endOn: schedule.end_on }
  const input = { ref, terms, occupants: source.occupants, until, isIssued }
  const ofTerms = planRentPeriods(input)
  const charges = source.extraLines(ofTerms, isIssued)
  const { periods } = charges.length > 0 ? planRentPeriods(input, charges) : ofTerms
  const invoiceId = (period: Month) => sharedIds.invoice(schedule.id, period)
  const isPlanned = new Set(periods.map(({ period }) => period))
  return {
    schedule,
    planned: new Map(
      periods
        .filter(({ period, draftOn }) => draftOn <= day || open.has(period))
        .map((period) => [invoiceId(period.period), period]),
    ),
    unplannedIds: [...open].filter((period) => !isPlanned.has(period)).map(invoiceId),
  }
}

function loadSources(
  db: LocalDb,
  schedules: readonly BillSchedule[],
  until: Day,
  attempt: Attempt,
): ReadonlyMap<string, ScheduleSource> {
  const load = (app: string, some: readonly BillSchedule[]) => [
    ...billingAppFor(app).loadSources(db, some, until),
  ]
  const apps = [...new Set(schedules.map(({ app }) => app))]
  return new Map(
    apps.flatMap((app) => {
      const ofApp = schedules.filter((schedule) => schedule.app === app)
      try {
        return load(app, ofApp)
      } catch {
        // One damaged lease must not keep the bills of all others.
        return ofApp.flatMap((schedule) => attempt(() => load(app, [schedule])) ?? [])
      }
    }),
  )
}
