/*
 * Turns a stored terms document, whose fields may be absent or of the wrong type, into `Terms`
 * that the planning code can use without checking types again. Gaps get a default, and a price or
 * due rule that can't be used is named in `missing`. Reading itself goes on in that case;
 * `termsOn` throws once such terms are needed for a bill.
 */
import { isObject, isText, type JsonObject } from '../../values/json'
import type { Addon, Fee, Relief, Terms, TermsDocument, UtilityTerms } from './terms'

/** Fills the gaps of a stored terms document. What can't be filled is told in `missing`. */
export function readTerms(document: TermsDocument): Terms {
  const [rent, due] = [objectOr(document.rent), objectOr(document.due)]
  return {
    rent: {
      monthlyIdr: numberOr(rent.monthly_idr, 0),
      periodPriceIdr: isNumber(rent.period_price_idr) ? rent.period_price_idr : undefined,
      periodMonths: Math.max(1, numberOr(rent.period_months, 1)),
      prorateIn: rent.prorate_in === true,
      prorateOut: rent.prorate_out === true,
    },
    due: {
      rule: due.rule === 'FOLLOW_START' ? due.rule : 'FIXED_DAY',
      day: numberOr(due.day, 1),
      draftDaysBefore: numberOr(due.draft_days_before, 5),
    },
    graceDays: numberOr(document.grace_days, 3),
    late: isObject(document.late) ? document.late : { mode: 'OFF' },
    fees: objectsOf(document.fees).map(feeOf),
    addons: objectsOf(document.addons).map(addonOf),
    relief: objectsOf(document.relief).map(reliefOf),
    electricity: utilityTerms(document.electricity, 'price_per_kwh_idr'),
    water: utilityTerms(document.water, 'price_per_m3_idr'),
    occupants: numberOr(document.occupants, 1),
    missing: missingIn(document),
  }
}

/** A damaged price must stop the bill, not make it cheap. */
function missingIn({ rent, due, fees, addons }: TermsDocument) {
  // The raw document is checked here, because after filling a lost price would look like a real 0.
  // A stored 0 passes, so a room may be free. Only the first gap found is named.
  if (!isObject(rent) || !isNumber(rent.monthly_idr)) return 'rent.monthly_idr'
  if (!isObject(due) || !isText(due.rule)) return 'due.rule'
  const isPriced = ({ code, amount_idr }: JsonObject) => isText(code) && isNumber(amount_idr)
  // `every` is true for an empty list, so terms without fees are complete.
  if (!objectsOf(fees).every(isPriced)) return 'fees.amount_idr'
  return objectsOf(addons).every(isPriced) ? undefined : 'addons.amount_idr'
}

/**
 * Without `per` a fee is charged once for the room; any value other than `PERSON` and `UNIT`
 * counts pieces by `qty`. The interval is at least 1, because `feeAppliesInPeriod` divides by it.
 */
const feeOf = ({ code, label, amount_idr, per, qty, cycle }: JsonObject): Fee => ({
  code: String(code),
  label: isText(label) ? label : String(code),
  amountIdr: numberOr(amount_idr, 0),
  per: per === 'PERSON' || per === 'UNIT' ? per : per ? 'ITEM' : 'UNIT',
  qty: numberOr(qty, 1),
  cycle: isObject(cycle)
    ? {
        from: textOf(cycle.from),
        months: Array.isArray(cycle.months) ? cycle.months.filter(isNumber) : [],
        everyMonths: Math.max(1, numberOr(cycle.every_months, 1)),
      }
    : undefined,
})

const addonOf = ({ code, label, amount_idr }: JsonObject): Addon => ({
  code: String(code),
  label: isText(label) ? label : String(code),
  amountIdr: numberOr(amount_idr, 0),
})

/**
 * An unknown mode is kept as text and a missing amount becomes 0; both end without a relief line.
 */
const reliefOf = (relief: JsonObject): Relief => ({
  code: String(relief.code),
  mode: String(relief.mode),
  amountIdr: numberOr(relief.amount_idr, 0),
  bps: numberOr(relief.bps, 0),
  from: textOf(relief.from),
  until: textOf(relief.until),
  reasonId: textOf(relief.reason_id),
})

/** Also for the rule of a room; without a mode it is included in the rent. */
export function utilityTerms(
  stored: unknown,
  priceKey: 'price_per_kwh_idr' | 'price_per_m3_idr',
): UtilityTerms {
  const rule = objectOr(stored)
  return {
    mode: textOf(rule.mode) ?? 'TERMASUK',
    priceIdr: numberOr(rule[priceKey], 0),
    fixedIdr: numberOr(rule.fixed_idr, 0),
    amountIdr: numberOr(rule.amount_idr, 0),
    per: rule.per === 'PERSON' ? 'PERSON' : 'UNIT',
  }
}

/**
 * `Number.isFinite` converts nothing, so the text "5", null and NaN are all refused.
 */
const isNumber = (value: unknown): value is number => Number.isFinite(value)
/**
 * Only a value that isn't a number is replaced: 0 draft days stay 0 and don't become 5.
 */
const numberOr = (value: unknown, absent: number) => (isNumber(value) ? value : absent)
const textOf = (value: unknown) => (isText(value) ? value : undefined)
/**
 * An empty object lets the callers read fields of an absent section, which then get their
 * defaults.
 */
const objectOr = (value: unknown): JsonObject => (isObject(value) ? value : {})
const objectsOf = (value: unknown) => (Array.isArray(value) ? value.filter(isObject) : [])
