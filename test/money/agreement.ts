/*
 * Checks the database for consistency and returns a line of text for each disagreement, so an
 * empty array means that all agrees. It first runs the queries that look for rows contradicting
 * each other, then sets the account transactions against the documents that explain them. Drawers
 * and customer credit are compared with the pots that the caller passes in. A mismatch does not
 * stop the checks, so one call can report several.
 */
import { customerCreditBalance } from '../../src/backoffice/customers/customer-credit'
import type { Shift } from '../../src/pos/cash/open-shifts'
import { shiftSummary } from '../../src/pos/cash/shift-summary'
import type { House, Pots } from './house'

/**
 * What each kind of document says it brought into or took out of the account of a method. Nothing
 * else may stand in the accounts: a new kind of document adds its line.
 */
const documents: Record<string, string> = {
  sale: `SELECT s.id, p.method, sum(p.amount) - iif(p.method = 'CASH', s.change_amount, 0) AS amount
    FROM sales s JOIN payments p ON p.sale_id = s.id GROUP BY s.id, p.method`,
  refund: 'SELECT id, method, receivable_credit - total AS amount FROM refunds',
  cash_movement: `SELECT id, 'CASH' AS method, iif(type = 'IN', amount, -amount) AS amount
    FROM cash_movements WHERE reason NOT IN (SELECT number || ' · ' || category FROM expenses)`,
  expense: "SELECT id, 'CASH' AS method, -amount AS amount FROM expenses",
  shift_close: "SELECT id, 'CASH' AS method, counted_cash - expected_cash AS amount FROM shifts",
}

/** Rows that contradict each other: each of these finds none. */
const contradictions: Record<string, string> = {
  'a sale is worth its lines': `SELECT * FROM sales s WHERE grand_total <> rounding_adjustment
    + (SELECT coalesce(sum(total), 0) FROM sale_items WHERE sale_id = s.id)`,
  'a sale is paid by its payments': `SELECT * FROM sales s WHERE paid_total + change_amount <>
    (SELECT coalesce(sum(amount), 0) FROM payments WHERE sale_id = s.id)`,
  'what was not paid is owed until it is returned': `SELECT * FROM sales s
    WHERE due_amount <> grand_total - paid_total
      - (SELECT coalesce(sum(receivable_credit), 0) FROM refunds WHERE sale_id = s.id)
    OR due_amount <> (SELECT coalesce(sum(amount - paid_amount), 0) FROM receivables
      WHERE sale_id = s.id)
    OR (due_amount = 0) <> (payment_status = 'PAID')`,
  'a debt is open until it is paid': `SELECT * FROM receivables
    WHERE (amount > paid_amount) <> (status = 'OPEN') OR amount < paid_amount`,
  'no more comes back than was sold and paid': `SELECT * FROM sales s WHERE refunded_total <>
      (SELECT coalesce(sum(total), 0) FROM refunds WHERE sale_id = s.id)
    OR refunded_total > grand_total
    OR paid_total < (SELECT coalesce(sum(total - receivable_credit), 0) FROM refunds
      WHERE sale_id = s.id)`,
  'a return is worth its lines': `SELECT * FROM refunds r WHERE total <>
    (SELECT coalesce(sum(amount), 0) FROM refund_items WHERE refund_id = r.id)`,
  'no more of a line comes back than was sold': `SELECT * FROM sale_items i
    WHERE refunded_qty_milli > qty_milli OR refunded_qty_milli <>
      (SELECT coalesce(sum(qty_milli), 0) FROM refund_items WHERE sale_item_id = i.id)`,
  'what came back whole gave back everything': `SELECT * FROM sales s
    WHERE refunded_total <> grand_total AND NOT EXISTS
      (SELECT 1 FROM sale_items WHERE sale_id = s.id AND refunded_qty_milli < qty_milli)`,
  'cash is taken by who sells, in a shift that is open': `SELECT * FROM sales s
    LEFT JOIN shifts h ON h.id = s.shift_id
    WHERE h.user_id IS NOT s.user_id OR s.at > coalesce(h.closed_at, '9999')`,
}

/** Holds every stored total, and every answer of the app, against the pots. */
export function disagreements({ db, accounts }: House, pots: Pots): string[] {
  const found: string[] = []
  // Compares without conversion, so a stored null does not pass for a counted 0.
  const compare = (what: string, said: unknown, counted: unknown) => {
    if (said !== counted) found.push(`${what}: ${said} instead of ${counted}`)
  }
  for (const [rule, query] of Object.entries(contradictions)) {
    for (const row of db.select(query)) found.push(`${rule}: ${JSON.stringify(row)}`)
  }

  // Turns each document query into one that names its type, to match `ref_type`, and the account
  // behind the method. The join drops a document whose method has no account; a transaction booked
  // for it then shows up as unexplained.
  const explained = Object.entries(documents).map(
    ([type, query]) =>
      `SELECT '${type}' AS type, d.id, a.value AS account, d.amount
       FROM (${query}) d JOIN account a ON a.key = d.method`,
  )
  // Transactions count with their sign and documents with the opposite one, so what agrees sums to
  // 0 and is filtered out. For a cash sale of 15,000 paid with 20,000 the document says 15,000
  // after change, and its transactions must come to the same. A missing booking leaves -15,000, a
  // doubled one 15,000. UNION ALL matters, since UNION would merge equal rows and hide a double
  // booking.
  const unexplained = db.select(
    `WITH account AS (SELECT key, value FROM json_each(?))
     SELECT type, id, account, sum(amount) AS rest FROM (
       SELECT ref_type AS type, ref_id AS id, account_id AS account,
         iif(direction = 'IN', amount, -amount) AS amount FROM account_transactions
       UNION ALL SELECT type, id, account, -amount FROM (${explained.join(' UNION ALL ')}))
     GROUP BY type, id, account HAVING rest <> 0`,
    [JSON.stringify(accounts)],
  )
  for (const row of unexplained) found.push(`in an account without reason: ${JSON.stringify(row)}`)

  for (const shift of db.select<Shift>('SELECT * FROM shifts')) {
    // A shift without a pot counts as holding 0.
    const held = pots[`drawer ${shift.id}`] ?? 0
    compare(`drawer of ${shift.number}`, shiftSummary(db, shift).expectedCash, held)
    // The stored figures below belong to the count at the close, so an open shift is done here.
    if (shift.status !== 'CLOSED') continue
    compare(`expected at the close of ${shift.number}`, shift.expected_cash, held)
    // The difference is measured against the pot: 95,000 counted with 100,000 held must be stored
    // as -5,000.
    compare(`difference of ${shift.number}`, shift.cash_diff, (shift.counted_cash ?? 0) - held)
  }

  const credits: Pots = {}
  const customers = db.select<{ id: string; head: string }>(
    'SELECT id, coalesce(merged_into, id) AS head FROM customers',
  )
  // Merged customers pool their credit under the one that remains: 30,000 and 20,000 make 50,000,
  // and the app must then answer 50,000 for either id. The sums have to be complete before the
  // next loop compares them.
  for (const { id, head } of customers) {
    credits[head] = (credits[head] ?? 0) + (pots[`credit ${id}`] ?? 0)
  }
  for (const { id, head } of customers) {
    compare(`credit of ${id}`, customerCreditBalance(db, id), credits[head])
    if (credits[head]! < 0) found.push(`credit of ${id} below nothing: ${credits[head]}`)
  }
  return found
}
