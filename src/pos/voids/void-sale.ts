/*
 * Undoes a sale with counter-entries and status changes; the rows that the sale wrote are not
 * deleted. voidSale checks permission, reason and voidability, waits for an approver and hands
 * over to voidApprovedSale, which loads and checks the sale again inside its transaction. There
 * the receivable is cancelled, then stock, customer credit and account takings are reversed, the
 * sale is marked VOIDED, the effect handlers run and the audit entry is written. All these steps
 * share one timestamp, and the order matters where a later step could change what an earlier one
 * reads.
 */
import { insertAccountTransaction } from '../../backoffice/accounts/account-transactions'
import { postCustomerCredit } from '../../backoffice/customers/customer-credit'
import { laterThan, nowIso } from '../../db/clock'
import { withIdsLike } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { updateRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { saleEffectsOf } from '../effects/sale-effects'
import { resolveApprover, type SupervisorApproval } from '../returns/supervisor-approval'
import { requireSale } from '../sale-records/known-sale'
import { returnToStock, saleHasStockMovements } from '../sale-records/returned-stock'
import { receivableOf } from '../sale-records/sale-debt'
import { requireVoidable } from './void-block'

export interface VoidRequest {
  saleId: string
  reason: string
}

export interface SaleVoidResult {
  /** The vouchers that paid for a part of the sale; they can be used again. */
  voucherIds: string[]
}

/** Cancels a whole sale while its shift is open. Who may not do so alone needs a supervisor. */
export async function voidSale(
  store: StoreService,
  { approval, ...request }: VoidRequest & { approval?: SupervisorApproval | undefined },
): Promise<SaleVoidResult> {
  store.requirePermission('sales.checkout')
  requireReason(request)
  // Checked before the approver is resolved, so that nobody is asked to approve a sale that can't
  // be voided anyway.
  requireVoidable(store.db, requireSale(store, request.saleId))
  const approver = await resolveApprover(store, approval)
  // The transaction callback is synchronous, so the wait has to be over before it starts.
  // approver() is called inside it, and an error from there stops the void before its first write.
  return store.db.transaction(() => voidApprovedSale(store, { ...request, approvedBy: approver() }))
}

function requireReason({ reason }: VoidRequest) {
  // Spaces at the ends don't count: " ab " has two characters and is refused, "abc" passes.
  if (reason.trim().length < 3) throw new AppError('INVALID', 'Alasan void wajib diisi')
}

/** For callers who have made sure that the sale may be cancelled; nests in their transaction. */
export function voidApprovedSale(
  store: StoreService,
  request: VoidRequest & { approvedBy: string },
): SaleVoidResult {
  store.requirePermission('sales.checkout')
  requireReason(request)
  const { db } = store
  const { saleId, approvedBy } = request
  return db.transaction(() => {
    // Loaded anew because the sale may have changed while voidSale waited for the approver; the
    // status and updated_at used below must come from this row.
    const sale = requireSale(store, saleId)
    requireVoidable(db, sale)
    const [at, reason] = [nowIso(), request.reason.trim()]
    const items = db.select<Row<'sale_items'>>(
      'SELECT * FROM sale_items WHERE sale_id = ? ORDER BY id',
      [saleId],
    )
    cancelReceivable(db, saleId, { at, reason })
    withIdsLike(items[0]?.id, `sale-void|${saleId}`, () => {
      // Without this check a sale that never moved stock would add goods that had not left it.
      if (saleHasStockMovements(db, saleId)) restock(store, sale, items, { at, reason })
      giveBackCredit(store, sale, at)
      takeOutOfAccounts(store, sale, at)
    })
    // Has to run before the effect handlers: a handler that frees a voucher would leave no USED
    // row for this query to find.
    const vouchers = db.select<{ id: string }>(
      "SELECT id FROM loyalty_vouchers WHERE used_sale_id = ? AND status = 'USED' ORDER BY id",
      [saleId],
    )
    const changes = {
      status: 'VOIDED',
      voided_at: at,
      voided_by: approvedBy,
      void_reason: reason,
      updated_at: laterThan(sale.updated_at, at),
    }
    updateRow(db, 'sales', changes, 'id = ?', [saleId])
    // Handlers without a voidSale are passed over. They get the row as it was loaded, so
    // sale.status still holds the status from before the void, as does the audit entry's "before".
    for (const handler of saleEffectsOf(db)) handler.voidSale?.(store, { sale, items, at })
    const before = { status: sale.status }
    writeAudit(
      store,
      'VOID',
      'sales',
      saleId,
      { status: 'VOIDED', approvedBy },
      { before, note: reason },
    )
    return { voucherIds: vouchers.map(({ id }) => id) }
  })
}

interface Cancellation {
  at: string
  reason: string
}

function cancelReceivable(db: LocalDb, saleId: string, { at, reason }: Cancellation) {
  const receivable = receivableOf(db, saleId)
  if (!receivable) return
  const changes = {
    status: 'CANCELLED',
    note: `Void: ${reason}`,
    updated_at: laterThan(receivable.updated_at, at),
  }
  updateRow(db, 'receivables', changes, 'id = ?', [receivable.id])
}

function restock(
  { db, session }: StoreService,
  { id: refId, location_id: locationId }: Row<'sales'>,
  items: readonly Row<'sale_items'>[],
  cancellation: Cancellation,
) {
  const movement = { ...cancellation, refId, locationId, userId: session.userId }
  for (const item of items) {
    const line = { item, qtyMilli: item.qty_milli }
    returnToStock(db, line, { ...movement, type: 'VOID', refType: 'sale_void' })
  }
}

/** What the customer paid with their credit. */
function giveBackCredit(store: StoreService, { id, number }: Row<'sales'>, at: string) {
  // Entries are netted for each customer: -50,000 and +20,000 leave -30,000, so 30,000 is given
  // back. A sum of zero or more drops out, which keeps the amount posted below positive.
  const spent = store.db.select<{ customer_id: string; amount: number }>(
    `SELECT customer_id, sum(amount) AS amount FROM customer_credits
     WHERE ref_type = 'sale' AND ref_id = ? GROUP BY customer_id HAVING sum(amount) < 0`,
    [id],
  )
  for (const { customer_id: customerId, amount } of spent) {
    const credit = { customerId, amount: -amount, kind: 'ADJUST', note: `Void ${number}` } as const
    postCustomerCredit(store, { ...credit, refType: 'sale_void', refId: id, at })
  }
}

/**
 * Writes one OUT for each IN, so a sale paid into two accounts gives each account back its own
 * amount. The new rows carry the type "sale_void" and therefore don't match the query for the
 * sale's takings.
 */
function takeOutOfAccounts({ db, session }: StoreService, sale: Row<'sales'>, at: string) {
  const takings = db.select<Row<'account_transactions'>>(
    `SELECT * FROM account_transactions
     WHERE ref_type = 'sale' AND ref_id = ? AND direction = 'IN' ORDER BY id`,
    [sale.id],
  )
  for (const { account_id: accountId, amount } of takings) {
    insertAccountTransaction(db, {
      accountId,
      amount,
      at,
      direction: 'OUT',
      category: 'SALE',
      note: `Void ${sale.number}`,
      refType: 'sale_void',
      refId: sale.id,
      userId: session.userId,
    })
  }
}
