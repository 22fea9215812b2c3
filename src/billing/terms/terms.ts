import type { Day } from '../../values/days'
import type { JsonObject } from '../../values/json'

/** "2026-03" */
export type Month = string

/** What a lease pays, as its dated rows keep it. Unknown keys travel on untouched. */
export type TermsDocument = JsonObject

/** The same with its gaps filled, as the planning of bills reads it. */
export interface Terms {
  rent: {
    monthlyIdr: number
    /** For a whole period of several months; undefined: not agreed. */
    periodPriceIdr: number | undefined
    /** At least 1. */
    periodMonths: number
    /** A short first or last period is charged by its days. */
    prorateIn: boolean
    prorateOut: boolean
  }
  due: {
    /** Periods begin with the lease, or always on one day of the month. */
    rule: 'FOLLOW_START' | 'FIXED_DAY'
    day: number
    draftDaysBefore: number
  }
  graceDays: number
  /** As it is copied to the bill. */
  late: JsonObject
  fees: Fee[]
  addons: Addon[]
  relief: Relief[]
  electricity: UtilityTerms
  water: UtilityTerms
  /** Where the lease names no occupants. */
  occupants: number
  /** What the stored terms lack and no bill can be planned without. */
  missing: string | undefined
}

export interface Fee {
  code: string
  label: string
  amountIdr: number
  per: 'UNIT' | 'PERSON' | 'ITEM'
  /** Of ITEM. */
  qty: number
  /** undefined: in every period. */
  cycle: { from: Month | undefined; months: number[]; everyMonths: number } | undefined
}

export interface Addon {
  code: string
  label: string
  amountIdr: number
}

export interface Relief {
  /** Of the fee that it lightens. */
  code: string
  mode: string
  amountIdr: number
  bps: number
  from: Month | undefined
  until: Month | undefined
  reasonId: string | undefined
}

/** How electricity or water is paid; TERMASUK where nothing is said. */
export interface UtilityTerms {
  mode: string
  /** Rupiah for a kWh or m³. */
  priceIdr: number
  fixedIdr: number
  /** For water at a fixed price. */
  amountIdr: number
  per: 'UNIT' | 'PERSON'
}

/** Terms that hold from a day on; a later written entry wins over all before it. */
export interface ScheduleTerms {
  effectiveOn: Day
  terms: Terms
  document: TermsDocument
  /** When they were written. */
  at: string
}
