import { type KosInvoiceRow, listKosInvoices } from '../src/kos/billing/kos-invoices'
import type { TestApp } from './store'

/** Its rent is paid, and what came of paying it late is not. */
export const lacksOnlyFine = ({ invoice, balanceIdr, pendingLateFeeIdr }: KosInvoiceRow) =>
  balanceIdr + pendingLateFeeIdr > 0 &&
  balanceIdr <= (invoice.late_fee_idr ?? 0) &&
  ['ISSUED', 'PART'].includes(invoice.status)

/** From which sum on a tenant's money is no longer for their fines, but for the bill to come. */
export function leastRentBesideFines({ app, db }: Pick<TestApp, 'app' | 'db'>, customerId: string) {
  const records = db
    .select<{ id: string }>(
      `SELECT id FROM customers WHERE coalesce(merged_into, id) =
         (SELECT coalesce(merged_into, id) FROM customers WHERE id = ?)`,
      [customerId],
    )
    .map(({ id }) => id)
  const isBilled = db.selectOne(
    `SELECT 1 FROM bill_schedules
     WHERE status = 'ACTIVE' AND customer_id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(records)],
  )
  if (!isBilled) return Number.POSITIVE_INFINITY
  const fined = listKosInvoices(app.store(), { statuses: ['ISSUED', 'PART'] }).filter(
    (row) => records.includes(row.invoice.customer_id) && lacksOnlyFine(row),
  )
  const fineIdr = fined.reduce((sum, row) => sum + row.balanceIdr + row.pendingLateFeeIdr, 0)
  const quarters = fined.map(
    ({ invoice }) => (invoice.subtotal_idr - (invoice.late_fee_idr ?? 0)) / 4,
  )
  return Math.max(fineIdr + 1, ...quarters)
}
