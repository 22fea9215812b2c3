/*
 * Takes back a sale or parts of it, and works out beforehand what that would come to. refundSale
 * checks the request, answers a repeated key with the stored return, and obtains an approver
 * before it opens a transaction; refundApprovedSale is the entry for callers who already have one.
 * Both end in newRefund, which plans the amounts with computeRefund and then writes the return,
 * its lines, the sale, the debt, the payout and the audit log. All of these writes share one
 * transaction, so a failure in any of them undoes the whole return.
 */
import { insertAccountTransaction } from '../../backoffice/accounts/account-transactions'
import { postCustomerCredit } from '../../backoffice/customers/customer-credit'
import { laterThan, nowIso } from '../../db/clock'
import { isStableId, newId, withIdsLike, withIdsOfPart } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow, updateRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { writeAudit } from '../../store/audit'
import { nextDocumentNumber } from '../../store/document-numbers'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { kosEnsureCashShift } from '../cash/kos-cash'
import { currentOpenShift, requireOpenShift } from '../cash/open-shifts'
import { paymentAccountIdForMethod } from '../cash/payment-accounts'
import { saleEffectsOf } from '../effects/sale-effects'
import { requireNoBillPaid } from '../sale-records/bill-of-sale'
import { returnToStock, saleHasStockMovements } from '../sale-records/returned-stock'
import { reduceReceivableForRefund, refreshSaleDue } from '../sale-records/sale-debt'
import {
  computeRefund,
  type RefundLine,
  type RefundPlan,
  type RefundRequestLine,
  returnableSale,
} from './refund-plan'
import { resolveApprover, type SupervisorApproval } from './supervisor-approval'

/**
 * The type below and the check in checkRequest both come from this list, so a new method is added
 * here; payOut must then know where its money comes from.
 */
const refundMethods = ['CASH', 'TRANSFER', 'STORE_CREDIT'] as const
export type RefundMethod = (typeof refundMethods)[number]

export interface RefundRequest {
  saleId: string
  lines: readonly RefundRequestLine[]
  method: RefundMethod
  reason: string
  /** One key makes one return, however often it is asked for. */
  idempotencyKey: string
  /** The open shift whose drawer gives cash back; left out: that of who takes it back. */
  drawerId?: string
}

/**
 * total is always receivableCredit plus payout; earlierRefund relies on that.
 */
export interface RefundResult {
  refundId: string
  number: string
  total: number
  /** The part that was taken off the customer's debt. */
  receivableCredit: number
  /** The part that went back to the customer. */
  payout: number
}

/** What a return would come to, before anybody agrees to it. */
export function refundPreview(
  store: StoreService,
  saleId: string,
  requested: readonly RefundRequestLine[],
) {
  store.requirePermission('sales.checkout')
  requireNoBillPaid(store.db, saleId)
  // The same calculation that newRefund uses, so the preview and the return agree as long as
  // nothing changes in between.
  const { lines, total, receivableCredit, payout } = computeRefund(store, saleId, requested)
  return { amounts: lines.map(({ amount }) => amount), total, receivableCredit, payout }
}

/** Takes back a sale or parts of it. Who may not do so alone needs a supervisor beside them. */
export async function refundSale(
  store: StoreService,
  { approval, ...request }: RefundRequest & { approval?: SupervisorApproval },
): Promise<RefundResult> {
  checkRequest(store, request)
  // Comes before the checks of the sale and the approval, so that a repeat gets its answer even
  // when nothing is left to return, and without asking for a supervisor again.
  const earlier = earlierRefund(store.db, request)
  if (earlier) return earlier
  // Called only for its refusal: a sale that can't be returned fails before anybody's PIN is
  // looked at.
  returnableSale(store, request.saleId)
  requireNoBillPaid(store.db, request.saleId)
  const approver = await resolveApprover(store, approval)
  return store.db.transaction(() => {
    // Checked again, because a bill may have been paid while the approval was awaited.
    requireNoBillPaid(store.db, request.saleId)
    return refundApprovedSale(store, { ...request, approvedBy: approver() })
  })
}

/** For callers who have made sure that the return may be made; nests in their transaction. */
export function refundApprovedSale(
  store: StoreService,
  request: RefundRequest & { approvedBy: string },
): RefundResult {
  checkRequest(store, request)
  const { idempotencyKey: key, lines } = request
  // checkRequest has refused an empty list, so there is a first line; the fallback only satisfies
  // the type.
  const soldId = lines[0]?.saleItemId ?? ''
  const write = () => newRefund(store, request)
  // The key is looked up once more inside the transaction, since refundSale looked before it
  // awaited the approval, and other callers haven't looked at all.
  return store.db.transaction(
    () =>
      earlierRefund(store.db, request) ??
      // Of a sale that two phones made, it takes back the version that is here.
      (isStableId(soldId) ? withIdsLike(soldId, key, write) : withIdsOfPart(key, write)),
  )
}

function checkRequest(store: StoreService, request: RefundRequest) {
  store.requirePermission('sales.checkout')
  const { reason, lines, method, idempotencyKey: key } = request
  // The first failed check gives the message; if none fails, the chain ends in false.
  const problem =
    (reason.trim().length < 3 && 'Alasan retur wajib diisi') ||
    (lines.length === 0 && 'Pilih barang yang dikembalikan') ||
    (!refundMethods.includes(method) && 'Cara pengembalian uang tidak valid') ||
    ((key.length < 8 || key.length > 100) && 'Kunci retur tidak valid')
  if (problem) throw new AppError('INVALID', problem)
}

function earlierRefund(
  db: LocalDb,
  { idempotencyKey, saleId }: RefundRequest,
): RefundResult | undefined {
  const refund = db.selectOne<Row<'refunds'>>('SELECT * FROM refunds WHERE idempotency_key = ?', [
    idempotencyKey,
  ])
  if (!refund) return undefined
  // Only the sale is compared. A repeat with other lines or another method still gets the return
  // that was first made.
  if (refund.sale_id !== saleId) {
    throw new AppError('INVALID', 'Kunci retur sudah dipakai untuk transaksi lain')
  }
  const { id, number, total, receivable_credit: receivableCredit } = refund
  // The payout isn't read from the row but derived: 40,000 in total with 20,000 off the debt means
  // 20,000 paid out.
  return { refundId: id, number, total, receivableCredit, payout: total - receivableCredit }
}

function newRefund(
  store: StoreService,
  {
    saleId,
    lines: requested,
    method,
    approvedBy,
    ...request
  }: RefundRequest & { approvedBy: string },
): RefundResult {
  const { db, session } = store
  const { userId } = session
  // Everything that can refuse the return comes first: the plan, the shift and the customer are
  // settled before its first row is written.
  const plan = computeRefund(store, saleId, requested)
  const { sale, total, receivable, receivableCredit, payout } = plan
  const shiftId = payingShiftId(store, method, payout, request.drawerId)
  if (method === 'STORE_CREDIT' && !sale.customer_id) {
    throw new AppError(
      'INVALID',
      'Refund ke saldo pelanggan hanya untuk transaksi yang memiliki pelanggan',
    )
  }
  const movedStock = saleHasStockMovements(db, saleId)
  // A wish to restock counts only if the sale moved stock; the adjusted value is what the line,
  // the effects and the audit log get.
  const lines = plan.lines.map((line) => ({ ...line, restock: line.restock && movedStock }))

  // One moment for all rows of this return.
  const at = nowIso()
  const reason = request.reason.trim()
  const refund = {
    id: withIdsOfPart('refund', newId),
    number: nextDocumentNumber(db, 'RFD', 'refunds'),
    at,
    method,
    reason,
  }
  insertRow(db, 'refunds', {
    ...refund,
    sale_id: saleId,
    shift_id: shiftId,
    user_id: userId,
    approved_by: approvedBy,
    idempotency_key: request.idempotencyKey,
    total,
    receivable_credit: receivableCredit,
    created_at: at,
  })
  const ids = withIdsOfPart('lines', () => lines.map(newId))
  // ids were made in the order of the lines, so the index pairs them.
  for (const [index, line] of lines.entries()) takeBack(store, sale, refund, line, ids[index]!)
  const changes = {
    refunded_total: sale.refunded_total + total,
    updated_at: laterThan(sale.updated_at, at),
  }
  updateRow(db, 'sales', changes, 'id = ?', [saleId])
  // A sale paid in full may have no receivable, and then there is no debt to reduce.
  if (receivable && receivableCredit > 0) {
    const note = `Dikurangi retur ${refund.number} sebesar ${receivableCredit}`
    reduceReceivableForRefund(db, receivable, { amount: receivableCredit, at, note, userId })
    // Gets no amount, so it has to run after the debt was reduced.
    refreshSaleDue(db, saleId)
  }
  // When the debt swallows the whole return, no money moves and no payment is recorded.
  if (payout > 0) payOut(store, plan, refund)
  const result = { refundId: refund.id, number: refund.number, total, receivableCredit, payout }
  const after = { ...result, method, approvedBy, lines: lines.map(auditLine) }
  writeAudit(store, 'REFUND', 'sales', saleId, after, { note: reason })
  return result
}

const auditLine = ({ item, qtyMilli, restock, amount }: RefundLine) => ({
  saleItemId: item.id,
  qtyMilli,
  restock,
  amount,
})

interface Refund {
  id: string
  number: string
  at: string
  method: RefundMethod
  reason: string
}

/** Cash comes out of somebody's drawer; other money only belongs to a shift when there is one. */
function payingShiftId(
  store: StoreService,
  method: RefundMethod,
  payout: number,
  drawerId: string | undefined,
) {
  // Also covers a cash return that pays out nothing: it takes the open shift if there is one, and
  // otherwise null.
  if (method !== 'CASH' || payout === 0) return currentOpenShift(store)?.id ?? null
  if (drawerId) return drawerId
  // May open a shift by itself, depending on the settings; if none is open after that, the next
  // line refuses.
  kosEnsureCashShift(store)
  return requireOpenShift(store, 'SHIFT_REQUIRED', 'Refund tunai memerlukan shift yang terbuka').id
}

/**
 * Records one returned line, then lets stock and the other effects of the sale follow.
 */
function takeBack(
  store: StoreService,
  sale: Row<'sales'>,
  refund: Refund,
  line: RefundLine,
  id: string,
) {
  const { db, session } = store
  const { id: refundId, at, reason } = refund
  const { item, qtyMilli, restock, amount } = line
  insertRow(db, 'refund_items', {
    id,
    refund_id: refundId,
    sale_item_id: item.id,
    variant_id: item.variant_id,
    qty_milli: qtyMilli,
    amount,
    restock,
  })
  // Counts on from the row as the plan read it: 1000 returned before and 1500 now make 2500. A
  // line listed twice in one return would overwrite its own first count.
  const refunded_qty_milli = item.refunded_qty_milli + qtyMilli
  updateRow(db, 'sale_items', { refunded_qty_milli }, 'id = ?', [item.id])
  if (restock) {
    // Goods go back to the location of the sale, wherever the user is working now.
    const { location_id: locationId } = sale
    const movement = { refId: refundId, locationId, at, reason, userId: session.userId }
    returnToStock(db, line, { ...movement, type: 'REFUND', refType: 'refund' })
  }
  // Told of every line, restocked or not; handlers without refundLine are passed over.
  for (const handler of saleEffectsOf(db)) {
    handler.refundLine?.(store, { refundId, at, qtyMilli, restock, sale, item })
  }
}

function payOut(store: StoreService, { sale, payout }: RefundPlan, refund: Refund) {
  const { db, session } = store
  const { id: refId, at, method } = refund
  const note = `${refund.number} retur ${sale.number}`
  if (method === 'STORE_CREDIT') {
    // newRefund has already refused store credit without a customer, so the fallback isn't
    // reached.
    const customerId = sale.customer_id ?? ''
    const credit = { customerId, amount: payout, kind: 'REFUND', note, at } as const
    postCustomerCredit(store, { ...credit, refType: 'refund', refId })
    // Credit stays with the store as a balance, so no money leaves an account and the entry below
    // is skipped.
    return
  }
  insertAccountTransaction(db, {
    accountId: paymentAccountIdForMethod(db, method),
    amount: payout,
    at,
    direction: 'OUT',
    category: 'REFUND',
    note,
    refType: 'refund',
    refId,
    userId: session.userId,
  })
}
