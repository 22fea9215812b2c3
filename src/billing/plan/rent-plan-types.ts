import type { Day } from '../../values/days'
import type { JsonObject } from '../../values/json'
import type { Month } from '../terms/terms'

/** What the plan has to know of the lease behind a schedule. */
export interface LeaseBillingRef {
  scheduleId: string
  /** The room's code, or else the lease's number. */
  numberBase: string
  leaseNumber: string | null
  startOn: Day
  endOn: Day | null
  moveOutOn: Day | null
  /** Another bill of the same month may carry the same number: add the lease's. */
  needsLeaseNumber: boolean
}

export interface OccupantSpan {
  fromOn: Day
  /** null: still living there. */
  toOn: Day | null
}

/** A period that was walked, also one without lines. Both days are billed. */
export interface PeriodWindow {
  period: Month
  from: Day
  to: Day
}

/** A line as its row will keep it. */
export interface InvoiceLineDraft {
  kind: string
  code: string
  label: string
  qtyMilli: number
  unitPriceIdr: number
  fixedIdr: number
  amountIdr: number
  refType: string | null
  refId: string | null
  detail: JsonObject | null
}

/** What is charged beside the terms, in the period whose bill carries it. */
export interface ChargeLineDraft {
  period: Month
  kind: string
  code: string
  label: string
  qtyMilli: number
  unitPriceIdr: number
  fixedIdr: number
  refType: string | null
  refId: string | null
  detail: JsonObject | null
}

export interface RentPeriod extends PeriodWindow {
  number: string
  dueOn: Day
  /** From here on the bill is made. */
  draftOn: Day
  graceDays: number
  lateRule: JsonObject
  lines: InvoiceLineDraft[]
}

export interface RentPlan {
  /**
   * In time order, only those with a line. Periods whose bill was issued are left out: nothing can be
   * added to them.
   */
  periods: RentPeriod[]
  /** Every period from the first day on, also those whose bill was issued. */
  windows: PeriodWindow[]
}
