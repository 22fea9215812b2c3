/*
 * Ranks what was sold in a period by quantity, for people who may view reports. One query reads
 * the lines of completed sales, gift cards left out. They are grouped in memory by variant, or by
 * the name on the line where it has no variant, and each group is folded into one row. A return
 * lowers the row of the period in which the thing was sold, whenever it came back.
 */
import type { StoreService } from '../../store/store-service'
import { groupBy } from '../../values/group-by'
import { roundMoney } from '../../values/rounding'
import { type Period, reportScope } from './report-scope'
import { GIFT_CARD } from './sales-summary'

/** What was sold of one thing and not returned. */
export interface ItemSalesRow {
  name: string
  category: string | null
  qtyMilli: number
  /** Without tax. */
  revenue: number
  cost: number
  /** Lines of sales. */
  transactions: number
}

interface SoldLine {
  what: string
  name: string
  category: string | null
  qty: number
  kept: number
  net: number
  cost: number
}

/** Sales of a period by what was sold, the largest quantity first. */
export function itemSales(store: StoreService, period: Period): ItemSalesRow[] {
  store.requirePermission('reports.view')
  const { sales, values } = reportScope(store, period)
  const lines = store.db.select<SoldLine>(
    `SELECT coalesce(si.variant_id, si.name_snapshot) AS what, si.name_snapshot AS name,
       c.name AS category, si.qty_milli AS qty, si.qty_milli - si.refunded_qty_milli AS kept,
       si.net - iif(s.tax_inclusive = 1, si.tax, 0) AS net, si.cost_snapshot AS cost
     FROM sales s CROSS JOIN sale_items si ON si.sale_id = s.id
       LEFT JOIN item_variants v ON v.id = si.variant_id LEFT JOIN items i ON i.id = v.item_id
       LEFT JOIN categories c ON c.id = i.category_id
     WHERE ${sales} AND s.status = 'COMPLETED' AND si.sku IS NOT ?
     ORDER BY s.at, s.id, si.id`,
    [...values, GIFT_CARD],
  )
  return [...groupBy(lines, ({ what }) => what).values()]
    .map(rowOfLines)
    .sort((a, b) => b.qtyMilli - a.qtyMilli)
}

function rowOfLines(lines: readonly SoldLine[]): ItemSalesRow {
  // A group has at least one line. Name and category come from its first, so a variant sold under
  // two names still gives one row.
  const { name, category } = lines[0]!
  const sum = (amountOf: (line: SoldLine) => number) =>
    lines.reduce((total, line) => total + amountOf(line), 0)
  // Of 3,000 thousandths sold for 10,000 net with 1,000 returned, 2,000 are kept: 10,000 * 2,000 /
  // 3,000 rounds to 6,667. A quantity below 1 gives 0 instead of a division by zero. Lines
  // returned in full still count as transactions.
  return {
    name,
    category,
    qtyMilli: sum(({ kept }) => kept),
    revenue: sum(({ net, qty, kept }) => (qty < 1 ? 0 : roundMoney((net * kept) / qty))),
    cost: sum(({ cost, kept }) => roundMoney((cost * kept) / 1000)),
    transactions: lines.length,
  }
}
