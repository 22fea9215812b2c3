/*
 * Undoes payments: the sale is refunded, the credit from an excess is taken back, and a correction
 * with the negative amount is stored. The tenant's free credit links the steps, because an excess
 * may already have paid other bills. Those payments are then cancelled first, through the same
 * entry point, and the last bill opened is paid again with the surplus once the credit has been
 * taken. A second entry point repairs balances after phones have worked apart, using the same
 * loop.
 */
import {
  freeBalances,
  freeCustomerCredit,
  isCreditPosted,
  postCustomerCredit,
} from '../../backoffice/customers/customer-credit'
import { allMergedCustomerIds } from '../../backoffice/customers/merged-customers'
import { laterThan, nowIso } from '../../db/clock'
import { newId, withIdsLike, withIdsOfPart } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow, requireRow, updateRow } from '../../db/rows'
import { sharedIds } from '../../db/shared-ids'
import { unreturnedLines } from '../../pos/returns/refund-plan'
import { type RefundMethod, refundApprovedSale } from '../../pos/returns/refund-sale'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { syncDeviceCode } from '../../store/sync-settings'
import { AppError } from '../../values/app-error'
import { rupiahText } from '../../values/money'
import { sumOf } from '../../values/sum-of'
import { billingAppFor, requireBillingPermission } from '../billing-apps'
import {
  type BillInvoice,
  type BillPayment,
  listBillPayments,
  loadBillInvoice,
} from '../invoices/invoice-rows'
import { recomputeInvoiceStatus } from '../invoices/invoice-status'
import {
  type AllocJson,
  creditedExcess,
  isCancelled,
  parseAllocJson,
  voidedPaymentIds,
} from '../invoices/payment-record'
import { settleCountedDrawers, sinceAllHeard } from './counted-drawers'
import { returnToDeposit } from './deposit-use'
import { openDrawerOf } from './noted-cash'
import { creditedLater } from './overpaid-bill'
import { payBillFromCredit } from './pay-from-credit'
import { reverseHeldExcessPosting } from './payment-excess'
import { isCreditMethod } from './payment-methods'
import { nextReceiptNumber } from './receipt-number'

/**
 * Cancels a payment: its row stays, and a correction beside it takes everything back that it moved.
 * Returns the id of the correction.
 */
export function voidBillPayment(store: StoreService, paymentId: string, typed: string): string {
  const { db } = store
  // One transaction holds the whole chain, including the later bills that are opened on the way.
  // If a step throws, none of it stays.
  return db.transaction(() => {
    const payment = requireRow(db, 'bill_payments', paymentId, 'Pembayaran')
    const invoice = loadBillInvoice(db, payment.invoice_id)
    requireBillingPermission(store, invoice.app, 'settings.manage')
    const reason = typed.trim()
    checkVoid(db, invoice, payment, reason)
    const excessIdr = creditedExcess(parseAllocJson(payment))
    // Comes before anything is taken back, as the excess must be free by then. Paying again is
    // held over until this payment is undone, or it would spend the very credit that was just
    // freed.
    const { keptIdr, payAgain } = freeSpentExcess(store, invoice, payment, excessIdr)
    const drawerId = openDrawerOf(db, payment.id)?.id
    const id = withIdsLike(payment.sale_id, `payment-void|${payment.id}`, () => {
      // Nothing runs yet; the two steps are put in order below.
      const takeBack = [
        () => takeBackExcess(store, invoice, payment, excessIdr),
        () => takeBackSale(store, invoice, payment, { reason, drawerId, keptIdr }),
      ]
      // Credit that paid comes back first: its excess may have been spent since.
      for (const step of payment.method === 'SALDO' ? takeBack.toReversed() : takeBack) step()
      reverseHeldExcessPosting(store, payment, drawerId)
      return insertCorrection(store, payment, excessIdr, reason)
    })
    // It was cancelled as it stands here: another phone's version of it is the earlier one now.
    const updated_at = laterThan(payment.updated_at)
    updateRow(db, 'bill_payments', { updated_at }, 'id = ?', [payment.id])
    // Counts the bill anew after the correction is in, so that the cancelled money no longer holds
    // it as paid.
    recomputeInvoiceStatus(db, invoice.id)
    const { number, amount_idr: amount, method } = payment
    const before = { payment: number, amount, method }
    writeAudit(store, 'BILL_PAY_VOID', 'bill_invoices', invoice.id, null, { before, note: reason })
    payAgain()
    if (method === 'CASH' && !drawerId) settleCountedDrawers(store)
    return id
  })
}

function checkVoid(db: LocalDb, invoice: BillInvoice, payment: BillPayment, reason: string) {
  // The first rule that fails gives the message. The reason arrives trimmed, so spaces don't count
  // towards its three characters. Corrections carry negative amounts, which is how the second rule
  // knows them.
  const problem =
    (reason.length < 3 && 'Alasan wajib diisi') ||
    (payment.amount_idr < 1 && 'Koreksi tidak bisa dibatalkan lagi') ||
    (voidedPaymentIds(listBillPayments(db, invoice.id)).has(payment.id) &&
      'Pembayaran ini sudah dibatalkan')
  if (problem) throw new AppError('INVALID', problem)
}

/** What was paid too much may have paid later bills: these are opened again. */
function freeSpentExcess(
  store: StoreService,
  { app, customer_id: customerId }: BillInvoice,
  { method, sale_id: saleId }: BillPayment,
  excessIdr: number,
) {
  const { db } = store
  const { heldCreditRefs } = billingAppFor(app)
  // Cancelling a payment by credit gives credit back itself, so that much need not be free
  // beforehand. With an excess of 100,000 and 60,000 of the sale not yet returned, 40,000 is
  // needed; with 500,000 not yet returned the result is negative and no other bill is opened.
  const neededIdr = method === 'SALDO' ? excessIdr - unreturnedIdr(db, saleId) : excessIdr
  // A function and not a number, since the balance changes with each payment that is cancelled.
  const lackingIdr = () => neededIdr - freeCustomerCredit(db, customerId, heldCreditRefs)
  const opened = openBillsPaidByCredit(store, app, customerId, lackingIdr)
  // Throwing here also rolls back the bills opened just above.
  if (lackingIdr() > 0) {
    throw new AppError(
      'INVALID',
      `Kelebihan bayar ${rupiahText(excessIdr)} sudah terpakai dari saldo. Batalkan dulu pemakaiannya.`,
    )
  }
  return opened
}

/**
 * Cancels payments by credit, the last one first, until the tenant lacks none any more. Gives what pays back
 * into the last bill the part that was not needed.
 */
function openBillsPaidByCredit(
  store: StoreService,
  app: string,
  customerId: string,
  lackingIdr: () => number,
  since = '',
) {
  const { db } = store
  let opened: string | undefined
  // Ends because a cancelled payment isn't picked again, and the query leaves out those whose sale
  // would return no more than their own excess. When it runs out of payments the lack remains, and
  // the caller decides what that means.
  while (lackingIdr() > 0) {
    const last = lastCreditPayment(db, app, customerId, since)
    if (!last) break
    voidBillPayment(store, last.id, 'Saldonya berasal dari pembayaran yang dibatalkan')
    opened = last.invoice_id
  }
  // The lack turns negative once more came back than was needed. If 100,000 is lacking and the
  // last payment returns 250,000, the lack is -150,000 and 150,000 is kept for that bill. If no
  // bill was opened, nothing is kept, however much credit is free.
  const keptIdr = opened ? Math.max(0, -lackingIdr()) : 0
  return {
    /** For the bill that is paid again with it. */
    keptIdr,
    // To be called after the caller has taken its credit.
    payAgain() {
      if (opened) payBillFromCredit(store, loadBillInvoice(db, opened), keptIdr)
    },
  }
}

/**
 * Credit that isn't there pays nothing: one phone took it back while another one spent it. The bills are open
 * again, as they are where both happen on one phone.
 */
export function cancelMissingCredit(
  store: StoreService,
  app: string,
  onError: (error: unknown) => void,
) {
  const { db } = store
  // Cancelling asks for this same right, so without it the work is left undone quietly instead of
  // failing for each tenant.
  if (!store.hasPermission('settings.manage')) return
  const balancesOf = (ids: readonly string[]) =>
    freeBalances(db, ids, billingAppFor(app).heldCreditRefs)
  const since = sinceAllHeard()
  // This pass comes first because it lowers balances that the next one reads. Each credit has its
  // own transaction, so one failure is reported and the others still go through.
  for (const credit of creditOfCancelled(db, app, since)) {
    try {
      db.transaction(() => takeBackCredit(store, app, credit))
    } catch (error) {
      onError(error)
    }
  }
  // Tenants who paid by credit within the period; the loop below goes on with those whose balance
  // is below zero.
  const payers = db.select<{ id: string }>(
    `SELECT DISTINCT i.customer_id AS id FROM bill_payments p JOIN bill_invoices i ON i.id = p.invoice_id
     WHERE p.at >= ? AND p.method = 'SALDO' AND p.amount_idr > 0 AND i.app = ?`,
    [since, app],
  )
  for (const [customerId, balanceIdr] of balancesOf(payers.map(({ id }) => id))) {
    if (balanceIdr >= 0) continue
    // A balance of -30,000 is a lack of 30,000. It is read again on each call, so the loop stops
    // as soon as enough has come back.
    const lackingIdr = () => -(balancesOf([customerId]).get(customerId) ?? 0)
    try {
      db.transaction(() =>
        openBillsPaidByCredit(store, app, customerId, lackingIdr, since).payAgain(),
      )
    } catch (error) {
      onError(error)
    }
  }
}

/**
 * Credit that the cancellation didn't cover, with the payment it came from. A correction with an
 * excess of -50,000 took back what reaches up to 50,000; a later credit reaching up to 80,000 is
 * still with the tenant and is found here.
 */
type GivenCredit = ReturnType<typeof creditedLater>[number] & { payment: BillPayment }

/** One phone gave back what a payment had too much, while another one cancelled that payment. */
const creditOfCancelled = (db: LocalDb, app: string, since: string): GivenCredit[] =>
  db
    .select<BillPayment & { takenIdr: number }>(
      `SELECT p.*, -coalesce(iif(json_valid(v.alloc_json), v.alloc_json ->> 'excess', 0), 0) AS takenIdr
       FROM bill_payments v JOIN bill_invoices i ON i.id = v.invoice_id AND i.app = ?
         JOIN bill_payments p ON p.id = iif(json_valid(v.alloc_json), v.alloc_json ->> 'voids', '')
       WHERE v.at >= ? AND v.amount_idr < 0 AND v.deleted_at IS NULL
         AND EXISTS (SELECT 1 FROM customer_credits
           WHERE ref_type = 'bill_invoice' AND ref_id = v.invoice_id AND kind = 'TOPUP')`,
      [app, since],
    )
    .flatMap((payment) =>
      creditedLater(db, payment)
        .filter(({ untilIdr }) => untilIdr > payment.takenIdr)
        .map((credit) => ({ ...credit, payment })),
    )
    .filter(({ id }) => !isCreditPosted(db, sharedIds.overpaidBack(id)))

function takeBackCredit(store: StoreService, app: string, credit: GivenCredit) {
  const { customer_id: customerId, amount, payment } = credit
  const { heldCreditRefs } = billingAppFor(app)
  // Here the full amount of the credit must be free. If bills can't supply it, the posting goes
  // ahead with `mayOwe` instead of throwing.
  const lackingIdr = () => amount - freeCustomerCredit(store.db, customerId, heldCreditRefs)
  const { payAgain } = openBillsPaidByCredit(store, app, customerId, lackingIdr)
  // The id follows from that of the credit, and the search above skips credits whose id is already
  // posted, so a later run doesn't take the same one twice.
  postTakenBack(store, customerId, payment, amount, {
    id: sharedIds.overpaidBack(credit.id),
    mayOwe: true,
  })
  payAgain()
}

/**
 * Gives 0 without a sale, or for one that isn't completed.
 */
const unreturnedIdr = (db: LocalDb, saleId: string | null) =>
  db.selectOne<{ sum: number }>(
    `SELECT grand_total - refunded_total AS sum FROM sales WHERE id = ? AND status = 'COMPLETED'`,
    [saleId],
  )?.sum ?? 0

/** One that brings anything back. */
const lastCreditPayment = (db: LocalDb, app: string, customerId: string, since: string) =>
  db.selectOne<BillPayment>(
    `SELECT p.* FROM sales s JOIN bill_payments p ON p.sale_id = s.id
       JOIN bill_invoices i ON i.id = p.invoice_id
     WHERE s.customer_id IN (SELECT value FROM json_each(?)) AND i.app = ? AND i.deleted_at IS NULL
       AND p.method = 'SALDO' AND p.amount_idr > 0 AND p.deleted_at IS NULL AND s.status = 'COMPLETED'
       AND p.at >= ?
       AND s.grand_total - s.refunded_total >
         iif(json_valid(p.alloc_json), coalesce(p.alloc_json ->> 'excess', 0), 0)
       AND NOT ${isCancelled('p')}
     ORDER BY p.at DESC, p.id DESC LIMIT 1`,
    [JSON.stringify(allMergedCustomerIds(db, customerId)), app, since],
  )

function takeBackExcess(
  store: StoreService,
  { customer_id: customerId }: BillInvoice,
  payment: BillPayment,
  excessIdr: number,
) {
  // Splits the excess into what was credited later, taken back piece by piece, and what became
  // credit with the payment. Of 80,000 with 30,000 credited later, 50,000 goes back at once and
  // 30,000 under its own id.
  const later = creditedLater(store.db, payment).filter(({ untilIdr }) => untilIdr <= excessIdr)
  const atOnceIdr = excessIdr - sumOf(later, ({ amount }) => amount)
  // First, so that its id is the same on a phone that knows of nothing else.
  if (atOnceIdr > 0) postTakenBack(store, customerId, payment, atOnceIdr)
  for (const { id, amount } of later) {
    const backId = sharedIds.overpaidBack(id)
    // Already taken back elsewhere. It was still subtracted above, so the part taken at once
    // doesn't grow by it.
    if (isCreditPosted(store.db, backId)) continue
    postTakenBack(store, customerId, payment, amount, { id: backId })
  }
}

/**
 * Takes a positive amount and posts it as negative, against the same bill that the credit was
 * given for.
 */
const postTakenBack = (
  store: StoreService,
  customerId: string,
  { number, invoice_id: refId }: BillPayment,
  amountIdr: number,
  more?: { id: string; mayOwe?: boolean },
) =>
  postCustomerCredit(store, {
    ...more,
    customerId,
    amount: -amountIdr,
    kind: 'ADJUST',
    note: `Batal kelebihan bayar ${number}`,
    refType: 'bill_invoice',
    refId,
  })

/** Returns what is left of the sale: parts of it may have gone back to the tenant before. */
function takeBackSale(
  store: StoreService,
  invoice: BillInvoice,
  payment: BillPayment,
  { reason, drawerId, keptIdr }: { reason: string; drawerId: string | undefined; keptIdr: number },
) {
  const { db, session } = store
  const { id, number, method, sale_id: saleId } = payment
  // A payment brought early sold nothing; its money is all excess, which is taken back separately.
  if (!saleId) return
  const app = billingAppFor(invoice.app)
  // This and the credit returned earlier are read before the refund below, which may add credit of
  // its own and would then be counted twice. What is kept for paying a bill again isn't free for
  // the deposit.
  const freeIdr = freeCustomerCredit(db, invoice.customer_id, app.heldCreditRefs) - keptIdr
  const returnedIdr = method === 'DEPOSIT' ? creditReturnedFor(db, saleId) : 0
  const sale = db.selectOne<{ status: string }>('SELECT status FROM sales WHERE id = ?', [saleId])
  // A sale that is missing or no longer completed gives no lines, and so a payout of 0.
  const lines = sale?.status === 'COMPLETED' ? unreturnedLines(db, saleId, { restock: false }) : []
  const payout =
    lines.length === 0
      ? 0
      : refundApprovedSale(store, {
          saleId,
          lines,
          method: refundMethodOf(method),
          reason: `Batal bayar ${number}: ${reason}`,
          idempotencyKey: `bill-void|${id}`,
          drawerId,
          approvedBy: session.userId,
        }).payout
  if (method !== 'DEPOSIT') return
  // If the refund pays out 400,000, and of 100,000 returned earlier 30,000 is still free, the
  // deposit gets 430,000.
  returnToDeposit(store, {
    app,
    invoice,
    payment,
    // What the tenant has spent of an earlier return is theirs already.
    amountIdr: payout + Math.min(returnedIdr, freeIdr),
    at: nowIso(),
  })
}

/**
 * Credit methods go back as store credit. What is neither cash nor credit, such as QRIS, is
 * returned by transfer.
 */
function refundMethodOf(method: string): RefundMethod {
  if (method === 'CASH') return 'CASH'
  return isCreditMethod(method) ? 'STORE_CREDIT' : 'TRANSFER'
}

/**
 * Counts credit from refunds of the sale and from voiding it as a whole.
 */
const creditReturnedFor = (db: LocalDb, saleId: string) =>
  db.selectOne<{ sum: number }>(
    `SELECT coalesce(sum(amount), 0) AS sum FROM customer_credits
     WHERE (ref_type = 'refund' AND ref_id IN (SELECT id FROM refunds WHERE sale_id = ?1))
       OR (ref_type = 'sale_void' AND ref_id = ?1)`,
    [saleId],
  )?.sum ?? 0

function insertCorrection(
  store: StoreService,
  payment: BillPayment,
  excessIdr: number,
  reason: string,
) {
  const { db, session } = store
  // The id is drawn under a part name of its own, apart from the ids of the refund steps before
  // it, whose number differs from case to case.
  const [id, at] = [withIdsOfPart('correction', newId), nowIso()]
  // Mirrors the payment with the signs turned round, so the two add up to zero. `voids` names the
  // cancelled payment, and that link is what stops a second cancellation.
  insertRow(db, 'bill_payments', {
    id,
    invoice_id: payment.invoice_id,
    number: nextReceiptNumber(db),
    amount_idr: -payment.amount_idr,
    method: payment.method,
    alloc_json: JSON.stringify({ voids: payment.id, excess: 0 - excessIdr } satisfies AllocJson),
    confirmed_by: session.userId,
    user_id: session.userId,
    reason,
    device_code: syncDeviceCode(db),
    at,
    created_at: at,
    updated_at: at,
  })
  return id
}
