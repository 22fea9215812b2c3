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
  days: number
  /** The first day that counts as late. */
  startsOn: Day
  /** When the payments covered the bill, which stops the clock. */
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
  const coveredOn = dayOfCover(payments, baseIdr, zone)
  const start = addDays(invoice.due_on, invoice.grace_days ?? 0)
  const end = coveredOn && coveredOn < asOf ? coveredOn : asOf
  const days = isIssuedStatus(invoice.status) ? Math.max(0, daysBetween(start, end)) : 0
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

/** Cancelled payments never covered anything, nor did what became the tenant's credit. */
function dayOfCover(payments: readonly PaymentToCount[], baseIdr: number, zone: string) {
  const rows = payments.map(allocationPayment)
  const cancelled = new Set(rows.map(({ voids }) => voids))
  const counted = rows
    .filter(({ id, voids }) => !voids && !cancelled.has(id))
    .map(({ amountIdr, creditedIdr, sentOn, at }) => ({
      day: sentOn ?? localDateInZone(new Date(at), zone),
      idr: amountIdr - creditedIdr,
    }))
    .sort((a, b) => (a.day < b.day ? -1 : Number(a.day > b.day)))
  let paidIdr = 0
  for (const { day, idr } of counted) {
    paidIdr += idr
    if (paidIdr >= baseIdr) return day
  }
  return undefined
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
