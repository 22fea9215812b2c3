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
  const billed = db.select<{ lastDay: string | null; billedTo: string | null }>(
    `SELECT l.move_out_on AS lastDay, (SELECT max(period_to) FROM bill_invoices
         WHERE schedule_id = s.id AND deleted_at IS NULL AND sent_at IS NOT NULL) AS billedTo
     FROM bill_schedules s JOIN kos_leases l ON l.schedule_id = s.id
     WHERE s.status = 'ACTIVE' AND s.customer_id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(records)],
  )
  if (!billed.some(({ lastDay, billedTo }) => !lastDay || lastDay > (billedTo ?? ''))) {
    return Number.POSITIVE_INFINITY
  }
  const fined = listKosInvoices(app.store(), { statuses: ['ISSUED', 'PART'] }).filter(
    (row) => records.includes(row.invoice.customer_id) && lacksOnlyFine(row),
  )
  const fineIdr = fined.reduce((sum, row) => sum + row.balanceIdr + row.pendingLateFeeIdr, 0)
  const quarters = fined.map(
    ({ invoice }) => (invoice.subtotal_idr - (invoice.late_fee_idr ?? 0)) / 4,
  )
  return Math.max(fineIdr + 1, Math.min(...quarters))
}

/** Who lacks rent again since a payment was cancelled today: credit pays that tomorrow, and no fine before. */
export const withRentOfTomorrow = (
  unpaid: readonly KosInvoiceRow[],
  open: readonly KosInvoiceRow[],
  payerOf: (row: KosInvoiceRow) => string,
): ReadonlySet<string> =>
  new Set(unpaid.filter((row) => !open.includes(row) && !lacksOnlyFine(row)).map(payerOf))
