import { type BillPayment, paymentsByInvoice } from '../../billing/invoices/invoice-rows'
import {
  findTwicePaidPairs,
  isCancelled,
  isEarlyPayment,
  isOneForNext,
  keptOf,
  paidBeyond,
  parseAllocJson,
  voidedPaymentIds,
} from '../../billing/invoices/payment-record'
import { sinceAllHeard } from '../../billing/payments/counted-drawers'
import { isCreditMethod } from '../../billing/payments/payment-methods'
import type { Month } from '../../billing/terms/terms'
import { appClock } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { businessToday, businessZone, localDateInZone } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { addDays, type Day, isDay } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { sumOf } from '../../values/sum-of'
import { creditOf, getRentBefore, SOON_DAYS } from '../billing/early-rent'
import { KOS } from '../billing/kos-billing-app'
import { dueNow, type KosInvoiceRow, listKosInvoices } from '../billing/kos-invoices'
import { billsToIssue, lateUnissued, listUnissuedKosInvoices } from '../billing/ready-bills'
import { listUnpaidKosInvoices } from '../billing/unpaid-bills'

export interface KosInvoiceCounters {
  toCheck: number
  ready: number
  waitingMeter: number
  /** The oldest month of what should have been paid by now: of bills that are ready, and of those held up. */
  lateMonths: { ready: Month | undefined; heldUp: Month | undefined }
  unpaidCount: number
  /** With the late fees up to today. */
  totalOwedIdr: number
}

/** What is left to do with bills, before and after they are issued. */
export function kosInvoiceCounters(
  store: StoreService,
  unpaid = listUnpaidKosInvoices(store),
): KosInvoiceCounters {
  const pending = listUnissuedKosInvoices(store)
  const count = (status: KosInvoiceRow['displayStatus']) =>
    pending.filter(({ displayStatus }) => displayStatus === status).length
  const late = lateUnissued(store.db, pending)
  const lateMonth = (isWanted: (status: KosInvoiceRow['displayStatus']) => boolean) =>
    late.find(({ row }) => isWanted(row.displayStatus))?.row.invoice.period
  return {
    toCheck: count('CHECK'),
    ready: billsToIssue(store.db, pending).length,
    waitingMeter: count('WAITING'),
    lateMonths: {
      ready: lateMonth((status) => status === 'READY'),
      heldUp: lateMonth((status) => status !== 'READY'),
    },
    unpaidCount: unpaid.length,
    totalOwedIdr: unpaid.reduce((sum, row) => sum + dueNow(row), 0),
  }
}

const TWICE_PAID_DAYS = 30
const DAY_MS = 24 * 60 * 60 * 1000

export interface TwicePaidInvoice {
  row: KosInvoiceRow
  /** What nobody owed, taken by phones that had not heard of each other; 0: the bill needed both. */
  overpaidIdr: number
  /** One of the two was brought for the next bill. */
  isForNext: boolean
  /** The later one, which may be cancelled or kept. */
  payment: { id: string; number: string; amountIdr: number }
  /** One payment may be too many. Otherwise the bill needs each of them, and what it has too much is credit. */
  isTwice: boolean
}

/**
 * Bills paid lately with two payments that look like one, or with too much, while nobody decided. What came in too
 * much shows only once all phones have met.
 */
export function listTwicePaidKosInvoices(store: StoreService): TwicePaidInvoice[] {
  const { db } = store
  const lately = new Date(appClock().getTime() - TWICE_PAID_DAYS * DAY_MS).toISOString()
  // Joined across, so that SQLite starts from the few payments of these days.
  const ids = db
    .select<{ id: string }>(
      `SELECT p.invoice_id AS id FROM bill_payments p CROSS JOIN bill_invoices i ON i.id = p.invoice_id
       WHERE i.app = ? AND i.deleted_at IS NULL AND p.at >= ? AND p.deleted_at IS NULL
         AND (EXISTS (SELECT 1 FROM bill_payments other WHERE other.invoice_id = p.invoice_id
             AND other.id <> p.id AND other.amount_idr = p.amount_idr AND other.deleted_at IS NULL)
           OR i.subtotal_idr < (SELECT sum(amount_idr) FROM bill_payments
             WHERE invoice_id = p.invoice_id AND deleted_at IS NULL))`,
      [KOS, sinceAllHeard()],
    )
    .map(({ id }) => id)
  if (ids.length === 0) return []
  const payments = paymentsByInvoice(db, ids)
  return listKosInvoices(store, { ids })
    .sort((a, b) => (a.invoice.number < b.invoice.number ? -1 : 1))
    .flatMap((row) => {
      const ofInvoice = payments.get(row.invoice.id) ?? []
      const overpaidIdr = paidBeyond(row.invoice, ofInvoice)
      if (overpaidIdr === 0 && !ofInvoice.some(({ at }) => at >= lately)) return []
      const [pair] = findTwicePaidPairs(ofInvoice)
      const spare = pair
        ? ofInvoice.find(({ id }) => id === pair[1])
        : overpaidIdr > 0 && sparePayment(ofInvoice, overpaidIdr)
      const payment = spare || (overpaidIdr > 0 && countingPayments(ofInvoice).at(-1))
      if (!payment) return []
      const { id, number, amount_idr: amountIdr } = payment
      return {
        row,
        overpaidIdr,
        isForNext: isOneForNext(ofInvoice, pair),
        payment: { id, number, amountIdr },
        isTwice: payment === spare,
      }
    })
}

/** What paid the bill and was not taken back. */
function countingPayments(payments: readonly BillPayment[]) {
  const cancelled = voidedPaymentIds(payments)
  return payments.filter(
    (payment) => payment.amount_idr > 0 && !cancelled.has(payment.id) && !isEarlyPayment(payment),
  )
}

/**
 * One that the bill doesn't need beside the others, which paid for the same: rather credit than money that lies
 * in a drawer. undefined: there is none, as where somebody took the late fee off a bill while another phone was
 * paid for it.
 */
function sparePayment(payments: readonly BillPayment[], overpaidIdr: number) {
  const counting = countingPayments(payments)
  const linesOf = (payment: BillPayment) =>
    (parseAllocJson(payment).parts ?? []).map(({ line }) => line)
  const spare = counting.filter((payment) => {
    const others = new Set(counting.filter((other) => other !== payment).flatMap(linesOf))
    return keptOf(payment) <= overpaidIdr && linesOf(payment).some((line) => others.has(line))
  })
  return spare.findLast(({ method }) => isCreditMethod(method)) ?? spare.at(-1)
}

export interface KosOverpayment {
  customerId: string
  name: string
  amountIdr: number
}

/** Sooner after a month has begun, hardly anybody brings the next one: it may be somebody else's rent. */
const NOT_YET_EARLY_DAYS = 14

/**
 * Tenants who paid a bill too well and still have the money with the house, by name. Who only brought rent
 * early is none of them, as long as rent follows soon that takes it. Where a later bill was paid with just as much,
 * it may have been noted twice: early on one phone, and for that bill on another.
 */
export function customersWithKosOverpayment({ db }: StoreService): KosOverpayment[] {
  const ids = db
    .select<{ id: string }>(
      `SELECT DISTINCT coalesce(c.merged_into, c.id) AS id
       FROM (SELECT DISTINCT customer_id FROM customer_credits) cc JOIN customers c ON c.id = cc.customer_id`,
    )
    .map(({ id }) => id)
  const creditIdr = creditOf(db, ids)
  const withCredit = ids.filter((id) => creditIdr(id) > 0)
  const overpaid = [
    ...groupBy(leftOfExcess(db, withCredit, creditIdr), ({ customerId }) => customerId),
  ].map(([customerId, left]) => {
    const amountIdr = creditIdr(customerId)
    const isEarly =
      left.every((brought) => brought.isEarly) && amountIdr <= sumOf(left, ({ idr }) => idr)
    return { customerId, name: left[0]!.name, amountIdr, isEarly }
  })
  const early = overpaid.filter(({ isEarly }) => isEarly).map(({ customerId }) => customerId)
  const getsRent = getRentBefore(db, early, addDays(businessToday(db), SOON_DAYS))
  return overpaid.filter(({ customerId, isEarly }) => !isEarly || !getsRent(customerId))
}

interface Excess {
  customerId: string
  name: string
  idr: number
}

/**
 * What paid bills too well and is still there: the oldest is spent first, so these are the last that make up what
 * each has.
 */
function leftOfExcess(
  db: LocalDb,
  customerIds: readonly string[],
  creditIdr: (id: string) => number,
) {
  const rows = db.select<
    Excess & { at: string; from: Day; movedInOn: Day | null; isWholePayment: 0 | 1 }
  >(
    `WITH owner AS MATERIALIZED (SELECT value ->> 0 AS id, value ->> 1 AS creditIdr FROM json_each(?)),
     excess AS (
       SELECT owner.id AS customerId, owner.creditIdr, cc.amount AS idr, cc.at, cc.ref_id AS billId,
         sum(cc.amount) OVER (PARTITION BY owner.id ORDER BY cc.at DESC, cc.id DESC) AS sinceIdr
       FROM owner CROSS JOIN customers payer ON payer.id = owner.id OR payer.merged_into = owner.id
         CROSS JOIN customer_credits cc ON cc.customer_id = payer.id
       WHERE +cc.ref_type = 'bill_invoice' AND cc.kind = 'TOPUP')
     SELECT excess.customerId, c.name, excess.idr, excess.at, i.period_from AS "from",
       (SELECT l.start_on FROM bill_schedules s JOIN kos_leases l ON l.id = s.ref_id
         WHERE s.id = i.schedule_id AND l.prev_lease_id IS NULL) AS movedInOn,
       EXISTS (SELECT 1 FROM bill_payments p
         WHERE p.invoice_id = i.id AND +p.at = excess.at AND p.amount_idr = excess.idr)
       AND NOT EXISTS (SELECT 1 FROM kos_leases l JOIN bill_invoices next ON next.schedule_id = l.schedule_id
           JOIN bill_payments paid ON paid.invoice_id = next.id
         WHERE l.customer_id = i.customer_id AND next.period > i.period AND next.deleted_at IS NULL
           AND paid.amount_idr = excess.idr AND paid.method <> 'SALDO' AND paid.deleted_at IS NULL
           AND NOT ${isCancelled('paid')}) AS isWholePayment
     FROM excess JOIN customers c ON c.id = excess.customerId JOIN bill_invoices i ON i.id = excess.billId
     WHERE i.app = ? AND excess.sinceIdr - excess.idr < excess.creditIdr
     ORDER BY c.name, c.id, excess.at`,
    [JSON.stringify(customerIds.map((id) => [id, creditIdr(id)])), KOS],
  )
  const zone = businessZone(db)
  return rows.map(({ at, from, movedInOn, isWholePayment, ...brought }) => {
    const cameOn = localDateInZone(new Date(at), zone)
    // On the day they move in, many bring the rent of two months.
    const isWithFirst = movedInOn !== null && cameOn <= movedInOn
    const isNearNext = isDay(from) && cameOn > addDays(from, NOT_YET_EARLY_DAYS)
    return { ...brought, isEarly: isWholePayment === 1 && (isWithFirst || isNearNext) }
  })
}
