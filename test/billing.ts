/*
 * Gives tests a small billing app of their own, registered as soon as this module loads, so that
 * schedules and bills can be tried without leases. `addSchedule` stores a schedule under the app's
 * code, `refresh` brings its bills up to date and `billsOf` reads them back. What a schedule
 * charges beside its terms comes from the shared `garages.sources`, where a test puts an entry
 * under the schedule's id. That map and the log of loads live as long as the module, so they carry
 * over from one test to the next unless a test clears them.
 */
import {
  type BillingApp,
  registerBillingApp,
  type ScheduleSource,
} from '../src/billing/billing-apps'
import { refreshScheduleInvoices } from '../src/billing/invoices/refresh-invoices'
import type { ChargeLineDraft } from '../src/billing/plan/rent-plan-types'
import { createBillSchedule, type NewBillSchedule } from '../src/billing/terms/schedules'
import type { TermsDocument } from '../src/billing/terms/terms'
import type { Row } from '../src/db/schema/tables'
import type { TestApp } from './store'

/**
 * Lets a test give just the parts it cares about, within `ref` too; `sourceOf` fills in the rest.
 */
type Source = Partial<Omit<ScheduleSource, 'ref'>> & { ref?: Partial<ScheduleSource['ref']> }

/** A business of garages, which has nothing but schedules; tests add what it charges beside the terms. */
export const garages = {
  code: 'GARASI',
  sources: new Map<string, Source>(),
  /** How many schedules were read at a time. */
  loads: [] as number[],
}

/**
 * `ref` is merged by itself after `...source`; otherwise a partial one would replace the whole and
 * lose `scheduleId`. With `{ ref: { moveOutOn: '2026-03-10' } }` the start and the end still come
 * from the schedule.
 */
export const sourceOf = (schedule: Row<'bill_schedules'>, source: Source = {}): ScheduleSource => ({
  occupants: null,
  extraLines: () => [],
  ...source,
  ref: {
    scheduleId: schedule.id,
    numberBase: schedule.number_base ?? '',
    leaseNumber: null,
    startOn: schedule.start_on,
    endOn: schedule.end_on,
    moveOutOn: null,
    needsLeaseNumber: false,
    ...source.ref,
  },
})

const garageApp: BillingApp = {
  code: garages.code,
  permission: 'services.manage',
  heldCreditRefs: [],
  saleLineLabel: () => undefined,
  depositRefIds: () => [],
  // The ids pass through unchanged, so no customer is left out.
  customersToBill: (_db, ids) => new Set(ids),
  loadSources(_db, schedules) {
    // One number per call: three schedules read together add a single 3, read one by one they add
    // 1 three times.
    garages.loads.push(schedules.length)
    // A schedule without an entry in `garages.sources` still gets a source, made of the defaults.
    return new Map(
      schedules.map((schedule) => [
        schedule.id,
        sourceOf(schedule, garages.sources.get(schedule.id)),
      ]),
    )
  },
}
registerBillingApp(garageApp)

/**
 * Changes replace whole parts, not single fields: `{ rent: { monthly_idr: 900_000 } }` leaves no
 * `period_months` behind.
 */
export const monthlyTerms = (changes: TermsDocument = {}): TermsDocument => ({
  rent: { monthly_idr: 1_000_000, period_months: 1, period_price_idr: 1_000_000 },
  due: { rule: 'FOLLOW_START', day: 1, draft_days_before: 5 },
  grace_days: 3,
  late: { mode: 'OFF' },
  ...changes,
})

/**
 * A quantity of 1000 thousandths is one piece, so the default line is a single repair at 50,000.
 */
export const charge = (
  period: string,
  changes: Partial<ChargeLineDraft> = {},
): ChargeLineDraft => ({
  period,
  kind: 'REPAIR',
  code: 'REPAIR',
  label: 'Perbaikan: kunci',
  qtyMilli: 1000,
  unitPriceIdr: 50_000,
  fixedIdr: 0,
  refType: null,
  refId: null,
  detail: null,
  ...changes,
})

/**
 * Called twice without changes, it asks for two schedules with the same `refId`, customer and
 * number base.
 */
export const addSchedule = ({ app }: TestApp, schedule: Partial<NewBillSchedule> = {}) =>
  createBillSchedule(app.store(), {
    app: garages.code,
    refType: 'garage',
    refId: 'g1',
    customerId: 'c1',
    locationId: null,
    numberBase: 'G-1',
    startOn: '2026-01-01',
    endOn: null,
    terms: monthlyTerms(),
    ...schedule,
  })

export const refresh = ({ app }: TestApp, scheduleId: string, day: string) =>
  refreshScheduleInvoices(app.store(), scheduleId, day)

/** The live bills of a schedule with their live lines, as somebody would read them. */
export function billsOf({ db }: TestApp, scheduleId: string) {
  // The live lines of all bills are read once and divided among the bills below, which keeps their
  // order by `sort`, with the id deciding ties.
  const lines = db.select<Row<'bill_invoice_lines'>>(
    'SELECT * FROM bill_invoice_lines WHERE deleted_at IS NULL ORDER BY sort, id',
  )
  return db
    .select<Row<'bill_invoices'>>(
      'SELECT * FROM bill_invoices WHERE schedule_id = ? AND deleted_at IS NULL ORDER BY period',
      [scheduleId],
    )
    .map((invoice) => ({
      ...invoice,
      lines: lines.filter(({ invoice_id }) => invoice_id === invoice.id),
    }))
}
