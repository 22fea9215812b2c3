import type { LocalDb } from '../src/db/local-db'
import { addShift, sell } from './sales'
import type { TestApp } from './store'

/** What is the sale's own in each table; the first column names the sale. */
const ownColumns = {
  sales: ['id', 'number', 'idempotency_key'],
  sale_items: ['sale_id', 'id'],
  payments: ['sale_id', 'id'],
  account_transactions: ['ref_id', 'id'],
  audit_logs: ['entity_id', 'id'],
}

const SALES_A_SHIFT = 500

/** Years of sales from one: copies of it lie so far apart in the past, in shifts long closed. */
export function copySale(db: LocalDb, saleId: string, copies: number, minutesApart = 60) {
  db.transaction(() => {
    for (const [table, own] of Object.entries(ownColumns)) {
      const columns = db.select<{ name: string }>(`PRAGMA table_info(${table})`)
      const values = columns.map(({ name }) => {
        if (own.includes(name)) return `${name} || '-' || n`
        if (name === 'at')
          return `strftime('%Y-%m-%dT%H:%M:%fZ', at, (-n * ${minutesApart}) || ' minutes')`
        return name === 'shift_id' ? `'old-' || (n / ${SALES_A_SHIFT})` : name
      })
      db.execute(
        `WITH RECURSIVE copy(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM copy WHERE n < ?)
         INSERT INTO ${table} (${columns.map(({ name }) => name).join(', ')})
         SELECT ${values.join(', ')} FROM copy, ${table} WHERE ${own[0]} = ?`,
        [copies, saleId],
      )
    }
  })
}

/** One of the shifts that `copySale` fills. */
export const LONG_SHIFT = 'old-1'

/** A month of 5,000 sales, ten years ago. */
export const BUSY_MONTH = { from: '2016-03-01T00:00:00.000Z', until: '2016-04-01T00:00:00.000Z' }
const SALES_A_MONTH = 5000

function fillBusyMonth(test: TestApp) {
  const { until } = BUSY_MONTH
  const { saleId } = sell(test, { prices: [15_000] })
  test.db.execute('UPDATE sales SET at = ? WHERE id = ?', [until, saleId])
  copySale(test.db, saleId, SALES_A_MONTH, 8)
  test.db.execute("UPDATE sales SET shift_id = 'busy' WHERE at <= ?", [until])
}

/** A shop's sales of years, with a shift of many sales that was never closed. */
export function fillWithSales(test: TestApp, sales: number) {
  const { saleId } = sell(test, { prices: [1_000_000, 50_000, 25_000] })
  copySale(test.db, saleId, sales)
  fillBusyMonth(test)
  // Opened last, so that what is sold from now on goes into the first one.
  addShift(test, { id: LONG_SHIFT })
}
