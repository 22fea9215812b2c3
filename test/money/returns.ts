/*
 * Plans the return of some or all lines of a random sale and works out what it is worth. The
 * amount first lowers what is still due on the sale, and only the rest is paid out, in cash, by
 * transfer or as credit.
 */
import { newId } from '../../src/db/ids'
import type { Row } from '../../src/db/schema/tables'
import { type RefundMethod, refundApprovedSale } from '../../src/pos/returns/refund-sale'
import { headOf } from './credit'
import { anyRow, type Operation, type Plan } from './house'
import { add } from './recount'
import { withoutShift } from './sales'

type SoldLine = Row<'sale_items'> & { returned: number }

const saleReturn: Operation = {
  name: 'return',
  weight: 50,
  plan(house) {
    const { db, random } = house
    const sale = anyRow<Row<'sales'>>(house, 'sales')
    // Only lines with something left to return, each with the money already given back for it.
    const left = db
      .select<SoldLine>(
        `SELECT i.*, (SELECT coalesce(sum(amount), 0) FROM refund_items
           WHERE sale_item_id = i.id) AS returned
         FROM sale_items i WHERE sale_id = ? AND refunded_qty_milli < qty_milli ORDER BY id`,
        [sale?.id ?? ''],
      )
      .map((line) => ({ line, most: line.qty_milli - line.refunded_qty_milli }))
    if (!sale || left.length === 0) return undefined

    const isWhole = random.percent(50)
    const chosen = left
      .map(({ line, most }) => ({ line, most, qty: isWhole ? most : random.from(1, most) }))
      .filter(() => isWhole || random.percent(70))
    if (chosen.length === 0) return undefined
    // The last piece takes whatever remains, so rounding loses nothing. A line of 10,000 for three
    // pieces gives 3,333, then 3,333, then 3,334.
    const worth = chosen.map(({ line, most, qty }) => {
      const rest = line.total - line.returned
      return qty === most
        ? rest
        : Math.min(rest, Math.floor((qty * line.total) / line.qty_milli + 0.5))
    })
    const empties = chosen.length === left.length && chosen.every(({ most, qty }) => qty === most)
    const unreturned = sale.grand_total - sale.refunded_total
    // A return that empties the sale gives back all that is left of its total, which may differ
    // from the sum of the lines by rounding.
    const total = empties
      ? unreturned
      : Math.min(
          unreturned,
          worth.reduce((a, b) => a + b),
        )
    // Of 100,000 with 30,000 still due, 30,000 lowers the debt and 70,000 is paid out.
    const credited = Math.min(total, sale.due_amount)
    const payout = total - credited

    const method = random.oneOf<RefundMethod>(['CASH', 'CASH', 'TRANSFER', 'STORE_CREDIT'])
    const moves: Plan['moves'] = {}
    add(moves, 'debt', -credited)
    if (method === 'STORE_CREDIT') {
      if (sale.customer_id) add(moves, `credit ${headOf(house, sale.customer_id)}`, payout)
    } else add(moves, `account ${house.accounts[method]}`, -payout)
    if (method === 'CASH') add(moves, 'drawer', -payout)

    const request = {
      saleId: sale.id,
      lines: chosen.map(({ line, qty }) => ({ saleItemId: line.id, qtyMilli: qty, restock: true })),
      method,
      reason: 'Salah catat',
      idempotencyKey: newId(),
    }
    const run: Plan['run'] = (store) =>
      refundApprovedSale(store, { ...request, approvedBy: store.session.userId }).refundId
    // A voided sale is refused before the drawer matters, and cash needs a drawer only when
    // something is paid out.
    const refused =
      (sale.status === 'VOIDED' && 'INVALID') ||
      (method === 'CASH' && payout > 0 && withoutShift(house)) ||
      (method === 'STORE_CREDIT' && !sale.customer_id && 'INVALID') ||
      undefined
    return { run, again: run, moves, refused }
  },
}

export const returnOperations = [saleReturn]
