/*
 * Plans the cancelling of one sale and foretells its effect on debt, drawer, accounts and store
 * credit. The plan reads the sale, its payments, its shift and whatever else hangs on it before
 * the run changes them. From these rows come both the moves and the refusal to expect, while the
 * run only passes the sale on with the user of the session as approver.
 */
import type { Row } from '../../src/db/schema/tables'
import { voidApprovedSale } from '../../src/pos/voids/void-sale'
import { headOf } from './credit'
import { anyRow, type House, type Operation, type Plan } from './house'
import { add } from './recount'

/** Most sales lie in shifts long closed. */
const lateSale = ({ db, random }: House) =>
  db.selectOne<Row<'sales'>>('SELECT * FROM sales ORDER BY rowid DESC LIMIT 1 OFFSET ?', [
    random.below(6),
  ])

const saleVoid: Operation = {
  name: 'sale cancelled',
  weight: 40,
  plan(house) {
    const { db, random, accounts } = house
    // The offset can lie beyond the last sale while there are few of them; then nothing is found
    // and nothing planned.
    const sale = random.percent(80) ? lateSale(house) : anyRow<Row<'sales'>>(house, 'sales')
    if (!sale) return undefined
    const { id: saleId, customer_id, change_amount, due_amount, shift_id } = sale
    const moves: Plan['moves'] = {}
    // Payments are taken back below as tendered, so the change has to be added here. For 85,000
    // paid with 100,000 in cash, drawer and cash account get 15,000 and lose 100,000, which is
    // 85,000 less.
    add(moves, 'debt', -due_amount)
    add(moves, `drawer ${shift_id}`, change_amount)
    add(moves, `account ${accounts.CASH}`, change_amount)
    const payments = db.select<Row<'payments'>>('SELECT * FROM payments WHERE sale_id = ?', [
      saleId,
    ])
    for (const { method, amount } of payments) {
      const account = accounts[method]
      if (account) add(moves, `account ${account}`, -amount)
      if (method === 'CASH') add(moves, `drawer ${shift_id}`, -amount)
      if (method === 'STORE_CREDIT') add(moves, `credit ${headOf(house, customer_id!)}`, amount)
    }
    const shift = db.selectOne<{ status: string }>('SELECT status FROM shifts WHERE id = ?', [
      shift_id,
    ])
    // A bill payment stops counting once another row of the same invoice names it under 'voids'.
    const paysBill = db.selectOne(
      `SELECT 1 FROM bill_payments p WHERE sale_id = ? AND NOT EXISTS (SELECT 1 FROM bill_payments
         WHERE invoice_id = p.invoice_id AND alloc_json ->> 'voids' = p.id)`,
      [saleId],
    )
    const isCredited = db.selectOne(
      `SELECT 1 FROM kos_guest_stays g JOIN customer_credits c ON c.ref_id = g.id
       WHERE ? LIKE 'Tamu menginap ' || g.number || ':%'`,
      [sale.note],
    )
    const isFetched =
      sale.idempotency_key?.startsWith('kos-cod|') &&
      !db.selectOne(
        `SELECT 1 FROM kos_package_logs WHERE event = 'UBAH_PENERIMA' AND at >= ?
           AND ? LIKE 'kos-cod|' || package_id || '%'`,
        [sale.at, sale.idempotency_key],
      )
    const wasPaidLater = db.selectOne(
      'SELECT 1 FROM receivables WHERE sale_id = ? AND paid_amount > 0',
      [saleId],
    )
    // The first reason that applies is the one expected: a sale already voided in a closed shift
    // gives INVALID, not VOID_WINDOW_CLOSED.
    return {
      run: (store) =>
        voidApprovedSale(store, {
          saleId,
          reason: 'Salah catat',
          approvedBy: store.session.userId,
        }),
      moves,
      refused:
        (sale.status === 'VOIDED' && 'INVALID') ||
        (paysBill && 'BILL_PAID') ||
        ((isCredited || isFetched) && 'INVALID') ||
        (sale.refunded_total > 0 && 'INVALID') ||
        (shift?.status !== 'OPEN' && 'VOID_WINDOW_CLOSED') ||
        (wasPaidLater && 'INVALID') ||
        undefined,
    }
  },
}

export const voidOperations = [saleVoid]
