/*
 * Builds the sentence that tells when a customer last brought money, and how much. It reads the
 * newest payments on their lease bills, also under merged customer records, and joins those noted
 * together into one sum.
 */
import { allMergedCustomerIds } from '../../../backoffice/customers/merged-customers'
import { allocationPayment, isCancelled } from '../../../billing/invoices/payment-record'
import type { LocalDb } from '../../../db/local-db'
import type { Row } from '../../../db/schema/tables'
import { businessZone, localDateInZone } from '../../../store/business-zone'
import { shortDateText } from '../../../values/days'
import { rupiahText } from '../../../values/money'

/** One sum may have paid several bills: its payments were noted within this time. */
const AT_ONCE_MS = 5000

/** "Terakhir dibayar Rp1.000.000 pada 10 Mar 2026, dicatat Pak Joko.", for whichever bill. */
export function lastPaidText(db: LocalDb, customerId: string) {
  // Credit and deposit are left out because they bring no new money. The left join keeps payments
  // whose user is unknown.
  const payments = db.select<Row<'bill_payments'> & { userName: string | null }>(
    `SELECT p.*, u.name AS userName FROM bill_payments p LEFT JOIN users u ON u.id = p.user_id
     WHERE p.invoice_id IN (SELECT i.id FROM kos_leases l JOIN bill_invoices i ON i.schedule_id = l.schedule_id
         WHERE l.customer_id IN (SELECT value FROM json_each(?)))
       AND p.amount_idr > 0 AND p.method NOT IN ('SALDO', 'DEPOSIT') AND p.deleted_at IS NULL
       AND NOT ${isCancelled('p')}
     ORDER BY p.at DESC, p.id DESC LIMIT 12`,
    [JSON.stringify(allMergedCustomerIds(db, customerId))],
  )
  const [last] = payments
  if (!last) return undefined
  // Rows run from newest to oldest, so the difference is never negative. 600.000 and 400.000 noted
  // by one user two seconds apart, both in cash, read as Rp1.000.000.
  const amountIdr = payments
    .filter(
      ({ user_id, method, at }) =>
        user_id === last.user_id &&
        method === last.method &&
        Date.parse(last.at) - Date.parse(at) < AT_ONCE_MS,
    )
    .reduce((sum, { amount_idr }) => sum + amount_idr, 0)
  // The day on which the money was sent goes before the day on which it was noted.
  const day = allocationPayment(last).sentOn ?? localDateInZone(new Date(last.at), businessZone(db))
  const by = last.userName ? `, dicatat ${last.userName}` : ''
  return `Terakhir dibayar ${rupiahText(amountIdr)} pada ${shortDateText(day)}${by}.`
}
