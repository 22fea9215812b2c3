/*
 * Compares the monthly and daily reports with sums taken directly from the rows, and returns one
 * sentence for each difference, so an empty list means that all agree. Rows are grouped by month
 * or day first, and every period in which one of the chosen tables has a row is checked. Both
 * checks read as the first person of the house.
 */
import { dailySummary } from '../../src/backoffice/reports/daily-summary'
import type { Row } from '../../src/db/schema/tables'
import { type KosReport, kosReport } from '../../src/kos/reports/kos-report'
import { localDateInZone } from '../../src/store/business-zone'
import { loadSession } from '../../src/store/session'
import { StoreService } from '../../src/store/store-service'
import { localDay } from '../../src/values/days'
import { groupBy } from '../../src/values/group-by'
import type { House } from './house'

/** What the report of each month says, against the documents of that month. */
export function reportFaults({ app, db, people }: House): string[] {
  // The month is that of the local clock: 2024-01-31T18:00Z is already 01:00 on 1 February in WIB,
  // seven hours ahead, and counts for '2024-02'.
  const monthOf = ({ at }: { at: string }) => localDateInZone(new Date(at), 'WIB').slice(0, 7)
  const byMonth = <R extends { at: string }>(query: string) => groupBy(db.select<R>(query), monthOf)
  const sales = byMonth<Row<'sales'>>(
    `SELECT * FROM sales WHERE status = 'COMPLETED' AND id IN (SELECT sale_id FROM sale_items
       JOIN item_variants v ON v.id = variant_id WHERE v.sku GLOB 'BILL-KOS-*' OR v.sku GLOB 'KOS-*')`,
  )
  const payments = byMonth<Row<'bill_payments'>>('SELECT * FROM bill_payments')
  const expenses = byMonth<Row<'expenses'>>('SELECT * FROM expenses')
  // One sum for each booking or deposit over all time, so every month is held against the same
  // figure.
  const held = db.select<{ sum: number }>(
    `SELECT sum(amount) AS sum FROM customer_credits WHERE ref_type IN ('kos_booking', 'kos_deposit')
     GROUP BY ref_id`,
  )
  // The owner reads it, whoever works just now.
  const store = new StoreService(app, loadSession(db, people[0]!))
  // A month with only an expense is checked too; its missing groups count as 0.
  return [...new Set([...sales.keys(), ...payments.keys(), ...expenses.keys()])].flatMap(
    (month) => {
      const report = kosReport(store, month)
      const { moneyIn, expenses: spent, depositsHeld } = report.figures
      const counted = {
        moneyIn: sumOf(sales.get(month), (sale) => sale.grand_total - sale.refunded_total),
        received: sumOf(payments.get(month), ({ amount_idr }) => amount_idr),
        expenses: sumOf(expenses.get(month), ({ amount }) => amount),
        depositsHeld: sumOf(held, ({ sum }) => Math.max(0, sum)),
      }
      const said = { moneyIn, received: receivedIn(report), expenses: spent, depositsHeld }
      // The texts are equal only if the keys stand in the same order, so a new figure must take
      // the same place in both objects.
      const [saidText, countedText] = [JSON.stringify(said), JSON.stringify(counted)]
      return saidText === countedText
        ? []
        : [`report of ${month} says ${saidText} instead of ${countedText}`]
    },
  )
}

/** The figures of each day, against the documents of that day. */
export function dailyFaults({ app, db, people }: House): string[] {
  // Rows without the time are left out, as a shift that has not been closed has no day of closing.
  const byDay = <R extends object>(table: string, time = 'at') =>
    groupBy(db.select<R>(`SELECT * FROM ${table} WHERE ${time} NOT NULL`), (row) =>
      localDay(new Date((row as Record<string, string>)[time]!)),
    )
  const sales = byDay<Row<'sales'>>('sales')
  const refunds = byDay<Row<'refunds'>>('refunds')
  const expenses = byDay<Row<'expenses'>>('expenses')
  const movements = byDay<Row<'cash_movements'>>('cash_movements')
  const closes = byDay<Row<'shifts'>>('shifts', 'closed_at')
  // Gathered over all days, because a refund may fall on a later day than the voided sale it
  // belongs to.
  const voided = new Set(
    [...sales.values()].flat().flatMap(({ id, status }) => (status === 'VOIDED' ? id : [])),
  )
  const store = new StoreService(app, loadSession(db, people[0]!))
  const days = [sales, refunds, expenses, movements, closes].flatMap((rows) => [...rows.keys()])
  return [...new Set(days)].flatMap((day) => {
    const said = dailySummary(store, day)
    const sold = sales.get(day)?.filter(({ id }) => !voided.has(id)) ?? []
    const returned = refunds.get(day)?.filter(({ sale_id }) => !voided.has(sale_id))
    const cash = (type: string) =>
      sumOf(movements.get(day), (row) => (row.type === type ? row.amount : 0))
    // Keys must be named as in the summary, since each is looked up there by its name. Voided
    // sales count only in voidCount: of five sales with one voided, four are transactions.
    const counted = {
      transactions: sold.length,
      netSales: sumOf(sold, (sale) => sale.subtotal - sale.discount_total),
      paid: sumOf(sold, ({ paid_total }) => paid_total),
      refunds: sumOf(returned, ({ total }) => total),
      voidCount: (sales.get(day)?.length ?? 0) - sold.length,
      cashIn: cash('IN'),
      cashOut: cash('OUT'),
      cashDiff: sumOf(closes.get(day), ({ cash_diff }) => cash_diff ?? 0),
      expenseTotal: sumOf(expenses.get(day), ({ amount }) => amount),
    }
    // Payments are summed over the lines of the methods and compared as one figure.
    const paid = sumOf(said.methodLines, ({ amount }) => amount)
    return Object.entries(counted).flatMap(([figure, amount]) => {
      const saidAmount = { ...said, paid }[figure as keyof typeof counted]
      return saidAmount === amount
        ? []
        : [`${figure} of ${day} is ${saidAmount} instead of ${amount}`]
    })
  })
}

/**
 * The default lets a period without rows, where the map gives undefined, sum to 0.
 */
const sumOf = <Item>(items: readonly Item[] = [], amountOf: (item: Item) => number) =>
  items.reduce((sum, item) => sum + amountOf(item), 0)

/**
 * Relies on the title of the table and on the place of the figure, second row and second column; a
 * renamed table makes this throw.
 */
const receivedIn = ({ tables }: KosReport) =>
  tables.find(({ title }) => title === 'Ditagih dan diterima')!.rows[1]![1]
