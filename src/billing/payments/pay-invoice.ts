import { freeCustomerCredit, postCustomerCredit } from '../../backoffice/customers/customer-credit'
import { nowIso } from '../../db/clock'
import {
  newId,
  newIdInVersion,
  stableIdFromText,
  withIdsOfPart,
  withIdsOfVersion,
} from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow } from '../../db/rows'
import { requireOpenShift } from '../../pos/cash/open-shifts'
import { saleFromLines } from '../../pos/checkout/sale-from-lines'
import { ensureServiceVariantBySku } from '../../pos/checkout/service-variants'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { syncDeviceCode } from '../../store/sync-settings'
import { AppError } from '../../values/app-error'
import type { Day } from '../../values/days'
import { type BillingApp, billingAppFor, requireBillingPermission } from '../billing-apps'
import { lineKindLabel } from '../billing-settings'
import { allocatePayments } from '../invoices/allocation'
import {
  type BillInvoice,
  type BillPayment,
  listBillPayments,
  listInvoiceLines,
  loadBillInvoice,
} from '../invoices/invoice-rows'
import { isIssuedStatus, recomputeInvoiceStatus } from '../invoices/invoice-status'
import {
  type AllocJson,
  allocationPayment,
  creditedExcess,
  parseAllocJson,
} from '../invoices/payment-record'
import { loadBillSchedule } from '../terms/schedules'
import { spendDeposit } from './deposit-use'
import { freezeLateFeeLine, lateFeeDay } from './late-fee-line'
import { nextRentFrom } from './next-rent'
import { postKosPaymentExcess } from './payment-excess'
import { isCreditMethod, paymentMethodByCode } from './payment-methods'
import { nextReceiptNumber } from './receipt-number'

export interface BillPaymentRequest {
  invoiceId: string
  /** Whole rupiah; what the bill doesn't need becomes the tenant's credit. */
  amountIdr: number
  /** CASH, TRANSFER, QRIS, SALDO or DEPOSIT */
  method: string
  /**
   * One key makes one payment on this phone, however often it is asked for. What two phones may note needs
   * `withIdsOnce` around it.
   */
  idempotencyKey: string
  /** Up to which the late fee counts. */
  day: Day
  /** When the tenant sent the money, if that was earlier: nobody is late because it was noticed late. */
  sentOn?: Day
  /** Whose deposit pays; left out: that of the bill. */
  depositRefId?: string
  /** The transfer proof that was accepted. */
  proofId?: string
  reason?: string
  /** Free credit that pays without being asked to: it needs no right and no shift. */
  isAutomatic?: boolean | undefined
  /**
   * Brought before there is a bill to pay: all of it becomes credit, with a paid bill to stand on. Left out:
   * it is, where the bill lacks only its fine and this is the next rent.
   */
  isEarly?: boolean | undefined
}

export interface BillPaymentResult {
  paymentId: string
  invoiceId: string
  /** Of the receipt. */
  number: string
  /** What the bill took. */
  appliedIdr: number
  /** What became the tenant's credit. */
  excessIdr: number
  /** Of the bill after the payment. */
  status: string
  /** The bill got the same amount within 24 hours. */
  maybeTwice: boolean
}

/**
 * Takes money for an issued bill: it is sold as what it pays for, and lands in the shift and the
 * accounts like all other takings. Whoever calls it has seen to an open shift.
 */
export function payInvoice(store: StoreService, asked: BillPaymentRequest): BillPaymentResult {
  const { db } = store
  return db.transaction(() => {
    const invoice = loadBillInvoice(db, asked.invoiceId)
    if (!asked.isAutomatic) requireBillingPermission(store, invoice.app, 'sales.checkout')
    const earlier = paymentOfKey(db, asked)
    if (earlier) return paymentResult(db, earlier)
    checkRequest(invoice, asked)
    const request = { ...asked, isEarly: asked.isEarly ?? isNextRent(db, invoice, asked) }
    if (request.isEarly) requireOpenShift(store)
    else freezeLateFeeLine(db, invoice, lateFeeDay(db, invoice, request))
    return withIdsOfPart(`payment|${request.idempotencyKey}`, () =>
      newPayment(store, invoice, request),
    )
  })
}

const isNextRent = (
  db: LocalDb,
  invoice: BillInvoice,
  { method, amountIdr }: Pick<BillPaymentRequest, 'method' | 'amountIdr'>,
) => !isCreditMethod(method) && amountIdr >= nextRentFrom(db, invoice)

/** The same id on every phone: two that take the same transfer proof make one payment. */
export const paymentIdOfKey = (key: string) => stableIdFromText(key)

const paymentOfKey = (
  db: LocalDb,
  { invoiceId, idempotencyKey: key }: Pick<BillPaymentRequest, 'invoiceId' | 'idempotencyKey'>,
) =>
  // Found by its own id it needs no sale; other devices may have given it another id.
  db.selectOne<BillPayment>(
    `SELECT * FROM bill_payments WHERE invoice_id = ?
       AND (id = ? OR sale_id = (SELECT id FROM sales WHERE idempotency_key = ?))`,
    [invoiceId, paymentIdOfKey(key), key],
  )

export function paymentResult(db: LocalDb, payment: BillPayment, maybeTwice = false) {
  const excessIdr = creditedExcess(parseAllocJson(payment))
  const { id: paymentId, invoice_id: invoiceId, number, amount_idr } = payment
  const { status } = loadBillInvoice(db, invoiceId)
  const appliedIdr = amount_idr - excessIdr
  return { paymentId, invoiceId, number, appliedIdr, excessIdr, status, maybeTwice }
}

const paid = () => new AppError('INVALID', 'Tagihan ini sudah lunas')

function checkRequest({ status }: BillInvoice, request: BillPaymentRequest) {
  const { amountIdr, method, isEarly } = request
  if (!(amountIdr >= 1)) throw new AppError('INVALID', 'Nominal harus lebih dari 0')
  if (!Number.isSafeInteger(amountIdr)) throw new AppError('INVALID', 'Nominal tidak valid')
  if (status === 'PAID' && !isEarly) throw paid()
  if (!isIssuedStatus(status) || status === 'VOID') {
    throw new AppError('INVALID', 'Terbitkan tagihan dulu sebelum menerima bayar')
  }
  if (isEarly && isCreditMethod(method)) {
    throw new AppError('INVALID', 'Saldo dipakai sendiri begitu tagihan berikutnya terbit')
  }
  paymentMethodByCode(method)
}

function newPayment(store: StoreService, invoice: BillInvoice, request: BillPaymentRequest) {
  const { amountIdr, method, idempotencyKey, isAutomatic, isEarly } = request
  const id = isAutomatic ? newId() : newIdInVersion(paymentIdOfKey(idempotencyKey))
  const payment = { id, amountIdr, method, at: nowIso() }
  const spent = spread(store.db, invoice.id, payment, isEarly ? amountIdr : 0)
  // Another phone may take another amount, or find the bill in another state.
  return withIdsOfVersion([amountIdr, method, spent.parts], () =>
    bookPayment(store, invoice, request, { ...payment, ...spent }),
  )
}

function bookPayment(
  store: StoreService,
  invoice: BillInvoice,
  request: BillPaymentRequest,
  { id, at, parts, excessIdr, maybeTwice }: ReturnType<typeof spread> & { id: string; at: string },
) {
  const { db, session } = store
  const { amountIdr, method, sentOn, isEarly } = request
  const app = billingAppFor(invoice.app)
  const appliedIdr = amountIdr - excessIdr
  if (appliedIdr < 1 && !isEarly) throw paid()
  if (isCreditMethod(method)) spendCredit(store, app, invoice, request, excessIdr, at)
  const payment = {
    id,
    invoice_id: invoice.id,
    number: nextReceiptNumber(db),
    amount_idr: amountIdr,
    method,
    sale_id: isEarly ? null : sellParts(store, app, invoice, parts, { ...request, appliedIdr }),
    alloc_json: JSON.stringify({ parts, excess: excessIdr, sentOn } satisfies AllocJson),
    proof_id: request.proofId ?? null,
    confirmed_by: session.userId,
    user_id: session.userId,
    reason: request.reason ?? null,
    device_code: syncDeviceCode(db),
    at,
    created_at: at,
    updated_at: at,
  }
  insertRow(db, 'bill_payments', payment)
  if (excessIdr > 0) {
    postCustomerCredit(store, {
      customerId: invoice.customer_id,
      amount: excessIdr,
      kind: 'TOPUP',
      note: isEarly ? 'Dibayar lebih awal' : `Kelebihan bayar ${invoice.number}, periksa`,
      refType: 'bill_invoice',
      refId: invoice.id,
      at,
    })
    postKosPaymentExcess(store, payment, excessIdr)
  }
  recomputeInvoiceStatus(db, invoice.id)
  const after = { number: payment.number, amount: amountIdr, method, excess: excessIdr }
  writeAudit(store, 'BILL_PAY', 'bill_invoices', invoice.id, after)
  const { status } = loadBillInvoice(db, invoice.id)
  const { number } = payment
  return { paymentId: id, invoiceId: invoice.id, number, appliedIdr, excessIdr, status, maybeTwice }
}

type Part = NonNullable<AllocJson['parts']>[number]

/** What of the money goes to which line, after all that was paid before. */
function spread(
  db: LocalDb,
  invoiceId: string,
  payment: { id: string; amountIdr: number; method: string; at: string },
  creditedIdr: number,
) {
  const lines = listInvoiceLines(db, invoiceId)
  const { payments, twicePaidPairs } = allocatePayments(
    lines.map(({ kind, amount_idr }) => ({ kind, amountIdr: amount_idr })),
    [
      ...listBillPayments(db, invoiceId).map(allocationPayment),
      { ...payment, creditedIdr, voids: undefined },
    ],
  )
  const { shares, excessIdr } = payments.at(-1)!
  return {
    parts: shares.map(({ line, amountIdr }): Part => {
      const { id, kind } = lines[line]!
      return { line: id, kind, amount: amountIdr }
    }),
    excessIdr,
    maybeTwice: twicePaidPairs.some((pair) => pair.includes(payment.id)),
  }
}

/** Free credit is spent by the sale itself; money out of the deposit is made free for it first. */
function spendCredit(
  store: StoreService,
  app: BillingApp,
  invoice: BillInvoice,
  { amountIdr, method, depositRefId }: BillPaymentRequest,
  excessIdr: number,
  at: string,
) {
  if (excessIdr > 0) throw new AppError('INVALID', 'Nominal melebihi sisa tagihan')
  if (method === 'DEPOSIT') {
    const refIds = depositRefId
      ? [depositRefId]
      : app.depositRefIds(store.db, loadBillSchedule(store.db, invoice.schedule_id))
    spendDeposit(store, { app, invoice, refIds, amountIdr, at })
  } else if (freeCustomerCredit(store.db, invoice.customer_id, app.heldCreditRefs) < amountIdr) {
    throw new AppError('INSUFFICIENT_CREDIT', 'Saldo bebas penghuni tidak cukup')
  }
}

/** One sale line for each kind that got money, and gives the id of the sale. */
function sellParts(
  store: StoreService,
  app: BillingApp,
  { schedule_id, customer_id, number, period }: BillInvoice,
  parts: readonly Part[],
  paid: Pick<BillPaymentRequest, 'method' | 'idempotencyKey' | 'isAutomatic'> & {
    appliedIdr: number
  },
) {
  const schedule = loadBillSchedule(store.db, schedule_id)
  const byKind = new Map<string, number>()
  for (const { kind, amount } of parts) byKind.set(kind, (byKind.get(kind) ?? 0) + amount)
  const { saleId, replayed } = saleFromLines(store, {
    customerId: customer_id,
    idempotencyKey: paid.idempotencyKey,
    lines: [...byKind].map(([kind, unitPriceOverride]) => {
      const label = app.saleLineLabel(store.db, schedule, kind) ?? lineKindLabel(kind)
      const sku = `BILL-${app.code}-${kind}-${label.toUpperCase().replace(/[^A-Z0-9]+/g, '_')}`
      return {
        key: `bill-${kind}`,
        variantId: ensureServiceVariantBySku(store, sku, label),
        qtyMilli: 1000,
        unitPriceOverride,
        note: `${label} ${number}`,
      }
    }),
    note: `Tagihan ${number} (${period})`,
    payments: [{ method: paymentMethodByCode(paid.method), amount: paid.appliedIdr }],
    isAutomatic: paid.isAutomatic,
  })
  // Its money belongs to something else and must not pay this bill as well.
  if (replayed) throw new AppError('INVALID', 'Kunci pembayaran sudah dipakai untuk transaksi lain')
  return saleId
}
