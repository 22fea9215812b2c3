import { resolveMergedCustomerId } from '../../../backoffice/customers/merged-customers'
import { type BillPayment, loadBillInvoices } from '../../../billing/invoices/invoice-rows'
import { isIssuedStatus } from '../../../billing/invoices/invoice-status'
import { issueWithPayment } from '../../../billing/invoices/issue-invoices'
import { leastRent, nextRentFrom } from '../../../billing/payments/next-rent'
import {
  type BillPaymentResult,
  payInvoice,
  paymentIdOfKey,
  paymentResult,
} from '../../../billing/payments/pay-invoice'
import { isCreditMethod } from '../../../billing/payments/payment-methods'
import type { LocalDb } from '../../../db/local-db'
import { kosEnsureCashShift } from '../../../pos/cash/kos-cash'
import { businessToday } from '../../../store/business-zone'
import type { StoreService } from '../../../store/store-service'
import { AppError, notFound } from '../../../values/app-error'
import type { Day } from '../../../values/days'
import { sumOf } from '../../../values/sum-of'
import { storedKosSetting } from '../../settings/kos-settings'
import { earlyRent, getsBillBefore } from '../early-rent'
import { dueNow, inTurn, type KosInvoiceRow, listKosInvoices, openFineOf } from '../kos-invoices'
import { billsToIssue, lessCredit } from '../ready-bills'

export interface BillsPayment {
  /** Open bills of one tenant. */
  invoiceIds: readonly string[]
  /** What was received for all of them. */
  amountIdr: number
  method: string
  /** Made when the screen opens: whatever is tapped there twice is paid once. */
  idempotencyKey: string
  /** Brought before the next bill is there: the only bill given is one that was paid already. */
  isEarly?: boolean | undefined
}

/** Which money a person may take for bills; the first is offered first. */
export function allowedBillPayMethods(store: StoreService): string[] {
  if (store.hasPermission('services.manage') || store.hasPermission('settings.manage')) {
    return ['CASH', 'TRANSFER', 'QRIS', 'SALDO', 'DEPOSIT']
  }
  return storedKosSetting(store.db).guardTransfer === true ? ['CASH', 'TRANSFER', 'QRIS'] : ['CASH']
}

/** Money that never reaches their hands is checked by others, unless the owner lets them. */
export const takesOnlyCash = (store: StoreService) =>
  !allowedBillPayMethods(store).includes('TRANSFER')

export const onlyCash = () => new AppError('FORBIDDEN', 'Penjaga hanya menerima tunai')

/**
 * Pays a tenant's bills out of one sum, all or none, the one that was due first before the others and mere
 * fines last. Those that are ready are issued with it.
 */
export function payKosBills(
  store: StoreService,
  payment: BillsPayment,
  day: Day = businessToday(store.db),
): BillPaymentResult[] {
  const { db } = store
  const { invoiceIds, amountIdr, method, idempotencyKey, isEarly } = payment
  store.requirePermission('services.operate')
  if (!allowedBillPayMethods(store).includes(method)) {
    throw onlyCash()
  }
  if (invoiceIds.length === 0) throw new AppError('INVALID', 'Pilih tagihan yang dibayar')
  if (!(amountIdr > 0)) throw new AppError('INVALID', 'Nominal harus lebih dari 0')
  const results = db.transaction(() => {
    const earlier = storedKosPayments(db, idempotencyKey)
    if (earlier.length > 0) return earlier
    const invoices = chosenInvoices(store, invoiceIds, day)
    const paidBillId = isEarly ? invoices[0]!.invoice.id : billBeforeRent(store, invoices, payment)
    const shares: PaymentShare[] = paidBillId
      ? [{ invoiceId: paidBillId, shareIdr: amountIdr, isEarly: true }]
      : splitKosPayment(invoices, amountIdr, ({ invoice }) =>
          isCreditMethod(method) ? Number.POSITIVE_INFINITY : nextRentFrom(db, invoice),
        )
    issueWithPayment(
      store,
      shares.flatMap((share) => (share.isEarly ? [] : share.invoiceId)),
    )
    kosEnsureCashShift(store)
    return shares.map((share) =>
      payInvoice(store, {
        invoiceId: share.invoiceId,
        amountIdr: share.shareIdr,
        method,
        idempotencyKey: share.isEarly
          ? earlyKey(idempotencyKey)
          : `${idempotencyKey}|${share.invoiceId}`,
        day,
        isEarly: share.isEarly,
      }),
    )
  })
  return paidAsOfNow(db, results)
}

/** Credit may have paid the rest of a bill since the transaction that took the money. */
export function paidAsOfNow(db: LocalDb, results: readonly BillPaymentResult[]) {
  const bills = loadBillInvoices(
    db,
    results.map(({ invoiceId }) => invoiceId),
  )
  return results.map((result, index) => ({ ...result, status: bills[index]!.status }))
}

/** No sale tells of such a payment: it is found by its own id. */
const earlyKey = (key: string) => `${key}|awal`

/** What was paid together under a key, in the order in which it was. */
export const storedKosPayments = (db: LocalDb, key: string): BillPaymentResult[] =>
  db
    .select<BillPayment>(
      // "}" follows "|": between them lie the keys of all bills.
      `SELECT * FROM bill_payments WHERE id = ? OR sale_id IN
         (SELECT id FROM sales WHERE idempotency_key >= ? AND idempotency_key < ?)
       ORDER BY sale_id IS NULL, sale_id`,
      [paymentIdOfKey(earlyKey(key)), `${key}|`, `${key}}`],
    )
    .map((payment) => paymentResult(db, payment))

/** The one that was due first comes first, mere fines last; those of one day as they were chosen. */
function chosenInvoices(store: StoreService, ids: readonly string[], day: Day) {
  const rows = new Map(listKosInvoices(store, { ids }, day).map((row) => [row.invoice.id, row]))
  const invoices = [...new Set(ids)].map((id) => {
    const row = rows.get(id)
    if (!row) throw notFound('Tagihan')
    return row
  })
  const payers = invoices.map(({ invoice }) =>
    resolveMergedCustomerId(store.db, invoice.customer_id),
  )
  if (new Set(payers).size > 1) throw new AppError('INVALID', 'Pilih tagihan dari satu penghuni')
  return inTurn(invoices)
}

/**
 * A bill that is there long before its time, as that of a renewal: less than rent may be is for the bills until
 * then. Gives the paid one on which such money stands.
 */
function billBeforeRent(
  store: StoreService,
  invoices: readonly KosInvoiceRow[],
  { amountIdr, method }: BillsPayment,
) {
  const [row, ...others] = invoices
  if (!row || others.length > 0 || isCreditMethod(method)) return undefined
  const { status, customer_id, period_from, subtotal_idr } = row.invoice
  const isForLess =
    !isIssuedStatus(status) &&
    amountIdr < leastRent({ billIdr: subtotal_idr }) &&
    // With what the tenant has paid before, it may be the rest of that rent.
    lessCredit(store.db, invoices).some(({ owedIdr }) => amountIdr < owedIdr) &&
    billsToIssue(store.db, invoices).length === 0 &&
    getsBillBefore(store.db, customer_id, period_from)
  return isForLess ? earlyRent(store, customer_id)?.billId : undefined
}

interface PaymentShare {
  invoiceId: string
  shareIdr: number
  isEarly?: boolean
}

/** Of bills that are chosen beside others: who brings just their fines pays those, unless it ends a rent. */
function justFines(open: readonly KosInvoiceRow[], amountIdr: number) {
  if (open.some((row) => !openFineOf(row) && dueNow(row) <= amountIdr)) return undefined
  const fined = open.filter((row) => {
    const fine = openFineOf(row)
    return fine && amountIdr < leastRent(fine)
  })
  return amountIdr === sumOf(fined, dueNow) ? fined : undefined
}

/**
 * Each bill takes what it lacks; what is left of the sum goes to the last that lacks anything. From a sum
 * on that a bill names, all that is left is the next rent.
 */
export function splitKosPayment(
  invoices: readonly KosInvoiceRow[],
  amountIdr: number,
  nextRentFromOf: (row: KosInvoiceRow) => number,
): PaymentShare[] {
  const owing = invoices.filter((row) => dueNow(row) > 0)
  if (owing.length === 0) throw new AppError('INVALID', 'Tagihan ini sudah lunas')
  const open = justFines(owing, amountIdr) ?? owing
  let leftIdr = amountIdr
  return open.flatMap((row) => {
    if (leftIdr < 1) return []
    const isEarly = leftIdr >= nextRentFromOf(row)
    const shareIdr = isEarly || row === open.at(-1) ? leftIdr : Math.min(leftIdr, dueNow(row))
    leftIdr -= shareIdr
    return [{ invoiceId: row.invoice.id, shareIdr, isEarly }]
  })
}
