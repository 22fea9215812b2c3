import type { LocalDb } from '../../db/local-db'
import { businessZone, localDateInZone } from '../../store/business-zone'
import { addDays, type Day, daysBetween } from '../../values/days'
import { isObject, type JsonObject, readJsonList, readJsonObject } from '../../values/json'
import { bpsOf } from '../../values/rounding'
import { isLateMode, type LateMode } from '../billing-settings'
import {
  amountsBeforeLateFee,
  type BillInvoice,
  listBillPayments,
  loadBillInvoice,
} from './invoice-rows'
import { isIssuedStatus } from './invoice-status'
import { allocationPayment } from './payment-record'

export interface LateFeeRule {
  mode: LateMode
  amountIdr: number
  bps: number
  /** 0: without a limit. */
  capIdr: number
}

type PaymentToCount = Parameters<typeof allocationPayment>[0]

export interface LateFeeQuote {
  /** Only those on which the bill was open. */
  days: number
  /** The first day that counts as late. */
  startsOn: Day
  /** Since when payments cover the bill, which stops the clock until one is cancelled. */
  coveredOn: Day | undefined
  /** After what was waived. */
  amountIdr: number
}

/** The late fee of a bill as of a day, none before it was issued: nothing is written until the tenant pays. */
export const computeLateFee = (db: LocalDb, invoiceId: string, asOf: Day): LateFeeQuote =>
  lateFeeQuote(loadBillInvoice(db, invoiceId), {
    baseIdr: amountsBeforeLateFee(db, [invoiceId]).get(invoiceId) ?? 0,
    payments: listBillPayments(db, invoiceId),
    asOf,
    zone: businessZone(db),
  })

export function lateFeeQuote(
  invoice: BillInvoice,
  parts: {
    /** Without late fees. */
    baseIdr: number
    payments: readonly PaymentToCount[]
    asOf: Day
    /** Of the business: its days count. */
    zone: string
  },
): LateFeeQuote {
  const { baseIdr, payments, asOf, zone } = parts
  const start = addDays(invoice.due_on, invoice.grace_days ?? 0)
  const { coveredOn, openDays } = coverOf(paidByDay(payments, zone), baseIdr, [start, asOf])
  const days = isIssuedStatus(invoice.status) ? openDays : 0
  const rule = parseLateFeeRule(invoice)
  const feeIdr = lateFeeAmount(rule, days, baseIdr)
  const cappedIdr = rule.capIdr > 0 ? Math.min(feeIdr, rule.capIdr) : feeIdr
  return {
    days,
    startsOn: addDays(start, 1),
    coveredOn,
    amountIdr: Math.max(0, cappedIdr - waivedLateFeeTotal(invoice)),
  }
}

/**
 * What came in on each day, or left again with a payment that was cancelled. What became the tenant's
 * credit never covered anything.
 */
function paidByDay(payments: readonly PaymentToCount[], zone: string): [Day, number][] {
  const rows = payments.map(allocationPayment)
  const dayOf = ({ sentOn, at }: (typeof rows)[number]) =>
    sentOn ?? localDateInZone(new Date(at), zone)
  const days = new Map<Day, number>()
  const add = (day: Day, idr: number) => days.set(day, (days.get(day) ?? 0) + idr)
  for (const row of rows) {
    if (row.voids) continue
    const idr = row.amountIdr - row.creditedIdr
    add(dayOf(row), idr)
    // Two phones may each have cancelled it.
    const [cancelledOn] = rows
      .flatMap((other) => (other.voids === row.id ? dayOf(other) : []))
      .sort()
    if (cancelledOn) add(cancelledOn, -idr)
  }
  return [...days].sort(([a], [b]) => (a < b ? -1 : 1))
}

/** Since when the bill is covered, and on how many days after the start it was open. */
function coverOf(paid: readonly [Day, number][], baseIdr: number, [start, asOf]: [Day, Day]) {
  let [paidIdr, openDays, openSince] = [0, 0, start]
  let coveredOn: Day | undefined
  const daysUntil = (end: Day) =>
    Math.max(0, daysBetween(openSince > start ? openSince : start, end < asOf ? end : asOf))
  for (const [day, idr] of paid) {
    paidIdr += idr
    if (paidIdr < baseIdr) {
      if (coveredOn) openSince = day
      coveredOn = undefined
    } else if (!coveredOn) {
      openDays += daysUntil(day)
      coveredOn = day
    }
  }
  return { coveredOn, openDays: coveredOn ? openDays : openDays + daysUntil(asOf) }
}

function lateFeeAmount(
  { mode, amountIdr, bps }: LateFeeRule,
  days: number,
  baseIdr: number,
): number {
  if (days === 0) return 0
  switch (mode) {
    case 'PER_DAY':
      return days * amountIdr
    case 'ONCE':
      return amountIdr
    case 'PERCENT':
      return bpsOf(baseIdr, bps)
    case 'OFF':
      return 0
  }
}

export const parseLateFeeRule = ({ late_rule_json }: Pick<BillInvoice, 'late_rule_json'>) =>
  lateFeeRuleOf(readJsonObject(late_rule_json, 'bill_invoices.late_rule_json'))

/** As the terms of a lease hold it too; OFF for a mode that only newer phones know. */
export const lateFeeRuleOf = (rule: JsonObject): LateFeeRule => ({
  mode: isLateMode(rule.mode) ? rule.mode : 'OFF',
  amountIdr: amountOr0(rule.amount_idr),
  bps: amountOr0(rule.bps),
  capIdr: amountOr0(rule.cap_idr),
})

export const waivedLateFeeTotal = ({
  late_fee_waived_json,
}: Pick<BillInvoice, 'late_fee_waived_json'>) =>
  readJsonList(late_fee_waived_json, 'bill_invoices.late_fee_waived_json')
    .filter(isObject)
    .reduce((total, { amount }) => total + amountOr0(amount), 0)

const amountOr0 = (value: unknown) => (Number.isFinite(value) ? Number(value) : 0)
