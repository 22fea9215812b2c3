/*
 * Adds up sales, returns, cost, voids and payments of a period into one set of figures. The
 * permission is checked first, then one scope of period and locations is built and shared by the
 * queries, so that their figures cover the same ground. Sales and returns are read without their
 * gift cards, and the profit is worked out here from both. Sales count by their own time and
 * returns by theirs, so a period can hold returns of sales made before it.
 */
import type { LocalDb } from '../../db/local-db'
import type { StoreService } from '../../store/store-service'
import { roundMoney } from '../../values/rounding'
import { paymentsOf } from './payments-by-method'
import { type Period, type ReportScope, reportScope } from './report-scope'

/** Lines that sell a gift card: money taken, but nothing sold yet. */
export const GIFT_CARD = 'SYS-GIFTCARD'

/** What was sold and what came back in a period, in whole rupiah. */
export function salesSummary(store: StoreService, period: Period) {
  store.requirePermission('reports.view')
  const { db } = store
  const scope = reportScope(store, period)
  // `includedTax`, and below it `returnedNet` and `returnedCost`, are taken out by name because
  // they only feed the sums here; the spreads would otherwise put them in the result.
  const { includedTax, ...sold } = soldIn(db, scope)
  const { returnedNet, returnedCost, ...returned } = returnedIn(db, scope)
  // Without counted sales the cost is 0, but returns of earlier sales still weigh in: with 7,000
  // of returned cost, `cogs` becomes -7,000.
  const cost = sold.transactions > 0 ? costIn(db, scope) : 0
  const netSales = sold.grossSales - sold.discounts
  // Goods of 111,000 without discount, with 11,000 tax inside the price, give 100,000. Tax that
  // came on top of the price is not in `grossSales`, so it is not taken off.
  const netSalesExTax = netSales - includedTax
  return {
    ...sold,
    netSales,
    netSalesExTax,
    averageBasket: sold.transactions > 0 ? roundMoney(sold.totalBilled / sold.transactions) : 0,
    cogs: cost - returnedCost,
    grossProfit: netSalesExTax - returnedNet - (cost - returnedCost),
    ...returned,
    netAfterRefunds: netSales - returned.refunds,
    voids: voidedIn(db, scope),
    byMethod:
      sold.transactions > 0
        ? paymentsOf(db, scope).map(({ method, amount, saleCount }) => ({
            method,
            amount,
            transactions: saleCount,
          }))
        : [],
  }
}

/** A sale counts without its gift cards, and one of nothing else doesn't count. */
const soldIn = (db: LocalDb, { sales, values }: ReportScope) =>
  db.selectOne<{
    /**
     * A sale whose subtotal equals the net of its gift cards is dropped. One without gift cards
     * has NULL there, and IS NOT keeps it where <> would lose it.
     */
    transactions: number
    grossSales: number
    discounts: number
    tax: number
    includedTax: number
    rounding: number
    totalBilled: number
    unpaid: number
  }>(
    `WITH gifts AS (
       SELECT si.sale_id, sum(si.net) AS net, sum(si.tax) AS tax, sum(si.total) AS total
       FROM sales s CROSS JOIN sale_items si ON si.sale_id = s.id
       WHERE ${sales} AND si.sku = ? GROUP BY si.sale_id),
     counted AS (
       SELECT s.*, s.subtotal - coalesce(g.net, 0) AS goods, s.tax_total - coalesce(g.tax, 0) AS tax,
         s.grand_total - coalesce(g.total, 0) AS billed
       FROM sales s LEFT JOIN gifts g ON g.sale_id = s.id
       WHERE ${sales} AND s.status = 'COMPLETED' AND s.subtotal IS NOT g.net)
     SELECT count(*) AS transactions, coalesce(sum(goods), 0) AS grossSales,
       coalesce(sum(discount_total), 0) AS discounts, coalesce(sum(tax), 0) AS tax,
       coalesce(sum(iif(tax_inclusive = 1, tax, 0)), 0) AS includedTax,
       coalesce(sum(rounding_adjustment), 0) AS rounding, coalesce(sum(billed), 0) AS totalBilled,
       coalesce(sum(due_amount), 0) AS unpaid
     FROM counted`,
    [...values, GIFT_CARD, ...values],
  )!

/**
 * Takes the full quantity sold; what came back is taken off later through `returnedCost`. Each
 * line is rounded before the sum. Dividing by 1000.0 keeps the fraction: 333 * 1,500 thousandths
 * is 499.5 and rounds to 500, while whole-number division would cut it to 499.
 */
const costIn = (db: LocalDb, { sales, values }: ReportScope) =>
  db.selectOne<{ cost: number | null }>(
    `SELECT sum(round(si.cost_snapshot * si.qty_milli / 1000.0)) AS cost
     FROM sales s CROSS JOIN sale_items si ON si.sale_id = s.id
     WHERE ${sales} AND s.status = 'COMPLETED'`,
    values,
  )?.cost ?? 0

/**
 * Goes by the time of the sale, and totals the whole bill, gift cards included.
 */
const voidedIn = (db: LocalDb, { sales, values }: ReportScope) =>
  db.selectOne<{ count: number; total: number }>(
    `SELECT count(*) AS count, coalesce(sum(s.grand_total), 0) AS total
     FROM sales s WHERE ${sales} AND s.status = 'VOIDED'`,
    values,
  )!

/** By the day of the return, however old the sale is. */
const returnedIn = (db: LocalDb, { returns, values }: ReportScope) =>
  db.selectOne<{
    /**
     * The total of each return less its gift cards; a return with nothing beyond them is left out
     * here and in the count.
     */
    refunds: number
    refundCount: number
    /**
     * Tax is taken off in proportion: 55,500 returned of a line of 111,000 with 11,000 tax carries
     * 5,500 tax, which leaves 50,000.
     */
    returnedNet: number
    /**
     * Uses the cost kept on the sold line, so a later change of cost doesn't alter it.
     */
    returnedCost: number
  }>(
    `WITH lines AS (
       SELECT ri.refund_id, si.sku IS ? AS is_gift, ri.amount,
         iif(si.total < 1, 0, round(1.0 * ri.amount * si.tax / si.total)) AS tax,
         round(si.cost_snapshot * ri.qty_milli / 1000.0) AS cost
       FROM refunds r JOIN sales s ON s.id = r.sale_id
         CROSS JOIN refund_items ri ON ri.refund_id = r.id JOIN sale_items si ON si.id = ri.sale_item_id
       WHERE ${returns} AND s.status <> 'VOIDED'),
     counted AS (
       SELECT r.total, (SELECT sum(amount) FROM lines WHERE refund_id = r.id AND is_gift) AS gifts
       FROM refunds r JOIN sales s ON s.id = r.sale_id WHERE ${returns} AND s.status <> 'VOIDED')
     SELECT coalesce(sum(total - coalesce(gifts, 0)), 0) AS refunds, count(*) AS refundCount,
       (SELECT coalesce(sum(amount - tax), 0) FROM lines WHERE NOT is_gift) AS returnedNet,
       (SELECT coalesce(sum(cost), 0) FROM lines WHERE NOT is_gift) AS returnedCost
     FROM counted WHERE gifts IS NULL OR total > gifts`,
    [GIFT_CARD, ...values, ...values],
  )!
