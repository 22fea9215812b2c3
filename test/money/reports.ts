import type { Row } from '../../src/db/schema/tables'
import { type KosReport, kosReport } from '../../src/kos/reports/kos-report'
import { localDateInZone } from '../../src/store/business-zone'
import { loadSession } from '../../src/store/session'
import { StoreService } from '../../src/store/store-service'
import { groupBy } from '../../src/values/group-by'
import type { House } from './house'

/** What the report of each month says, against the documents of that month. */
export function reportFaults({ app, db, people }: House): string[] {
  const monthOf = ({ at }: { at: string }) => localDateInZone(new Date(at), 'WIB').slice(0, 7)
  const byMonth = <R extends { at: string }>(query: string) => groupBy(db.select<R>(query), monthOf)
  const sales = byMonth<Row<'sales'>>(
    `SELECT * FROM sales WHERE status = 'COMPLETED' AND id IN (SELECT sale_id FROM sale_items
       JOIN item_variants v ON v.id = variant_id WHERE v.sku GLOB 'BILL-KOS-*' OR v.sku GLOB 'KOS-*')`,
  )
  const payments = byMonth<Row<'bill_payments'>>('SELECT * FROM bill_payments')
  const expenses = byMonth<Row<'expenses'>>('SELECT * FROM expenses')
  const held = db.select<{ sum: number }>(
    `SELECT sum(amount) AS sum FROM customer_credits WHERE ref_type IN ('kos_booking', 'kos_deposit')
     GROUP BY ref_id`,
  )
  // The owner reads it, whoever works just now.
  const store = new StoreService(app, loadSession(db, people[0]!))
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
      const [saidText, countedText] = [JSON.stringify(said), JSON.stringify(counted)]
      return saidText === countedText
        ? []
        : [`report of ${month} says ${saidText} instead of ${countedText}`]
    },
  )
}

const sumOf = <Item>(items: readonly Item[] = [], amountOf: (item: Item) => number) =>
  items.reduce((sum, item) => sum + amountOf(item), 0)

const receivedIn = ({ tables }: KosReport) =>
  tables.find(({ title }) => title === 'Ditagih dan diterima')!.rows[1]![1]
