/*
 * Holds what the app stored and says about money against the separate count of `heldIn`, and puts
 * each disagreement into a sentence. `allFaults` runs everything: the rules between tables, the
 * accounts against the documents behind them, then shifts, customers and reports; an empty list
 * means that all agree. The SQL constants are pieces that depend on their surroundings:
 * `cancelledLater` needs a shift called `h`, `paidLater` a sale called `s`, and `documents` may
 * read `account`, which exists only inside the query that `allFaults` builds.
 */
import { customerCreditBalance } from '../../src/backoffice/customers/customer-credit'
import type { LocalDb } from '../../src/db/local-db'
import { isDailyDrawerRow, type Shift } from '../../src/pos/cash/open-shifts'
import { shiftSummary } from '../../src/pos/cash/shift-summary'
import { headOf } from './credit'
import { type House, heldIn } from './house'
import { dailyFaults, reportFaults } from './reports'

/** What a tenant's credit is held for; it says itself what came in and went out. */
const heldRefs = "('kos_booking', 'kos_deposit')"

/** What tenants paid for their bills beyond what these needed. */
const neverSold = `SELECT p.id, replace(p.method, 'QRIS', 'QRIS_STATIC') AS method,
    p.amount_idr - coalesce(s.grand_total, 0) AS amount
  FROM bill_payments p LEFT JOIN sales s ON s.id = p.sale_id
  WHERE p.amount_idr > 0 AND p.method NOT IN ('SALDO', 'DEPOSIT')`

/** Cash of payments that were noted in a shift `h` and cancelled once its drawer was counted. */
const cancelledLater = `(SELECT coalesce(sum(amount), 0) FROM (
  SELECT r.total - r.receivable_credit AS amount FROM sales s JOIN refunds r ON r.sale_id = s.id
    WHERE s.shift_id = h.id AND r.shift_id <> h.id AND r.method = 'CASH'
      AND r.idempotency_key LIKE 'bill-void|%'
  UNION ALL SELECT back.amount FROM cash_movements back
    JOIN cash_movements came ON back.reason = 'Batal k' || substr(came.reason, 2)
    WHERE came.shift_id = h.id AND back.shift_id <> h.id AND came.reason LIKE 'Kelebihan bayar %'
  UNION ALL SELECT amount FROM cash_movements
    WHERE shift_id = h.id AND type = 'IN' AND reason LIKE 'Batal bayar %'))`

/**
 * Adds up bills cancelled in another shift, overpayments given back in another shift, and the
 * `Batal bayar` cash put into this one. An overpayment is found by its reason: `Kelebihan bayar X`
 * loses its first letter and becomes `Batal kelebihan bayar X`, so changing either wording breaks
 * the match. Nothing cancelled gives 0, but an unknown shift gives no row and throws.
 */
export const cancelledAfterCount = (db: LocalDb, shiftId: string) =>
  db.selectOne<{ sum: number }>(`SELECT ${cancelledLater} AS sum FROM shifts h WHERE id = ?`, [
    shiftId,
  ])!.sum

/**
 * Change is taken off cash alone, once per sale, after its cash payments are added up: 100,000
 * given with 15,000 change brings in 85,000. Voided sales stay in, because `sale_void` takes the
 * same amounts out again as a document of its own.
 */
const paidSales = `SELECT s.id, s.status, p.method,
    sum(p.amount) - iif(p.method = 'CASH', s.change_amount, 0) AS amount
  FROM sales s JOIN payments p ON p.sale_id = s.id GROUP BY s.id, p.method`

/**
 * What each kind of document says it brought into or took out of the account of a method. Nothing
 * else may stand in the accounts: a new kind of document adds its line.
 */
const documents: Record<string, string> = {
  sale: paidSales,
  sale_void: `SELECT id, method, -amount AS amount FROM (${paidSales}) WHERE status = 'VOIDED'`,
  refund: 'SELECT id, method, receivable_credit - total AS amount FROM refunds',
  cash_movement: `SELECT id, 'CASH' AS method, iif(type = 'IN', amount, -amount) AS amount
    FROM cash_movements WHERE coalesce(reason, '') NOT IN (SELECT number || ' · ' || category FROM expenses)
      AND reason || ' (CASH)' NOT IN (SELECT note FROM account_transactions WHERE ref_type IN ${heldRefs})
      AND reason NOT LIKE '%elebihan bayar %' AND reason NOT LIKE 'Batal bayar %'
      AND reason NOT LIKE 'Selisih % ternyata salah catat'`,
  expense: "SELECT id, 'CASH' AS method, -amount AS amount FROM expenses",
  kos_titipan: neverSold,
  kos_titipan_void: `SELECT id, method, -amount AS amount FROM (${neverSold})
    WHERE id IN (SELECT alloc_json ->> 'voids' FROM bill_payments)`,
  receivable_payment: `SELECT id, (SELECT key FROM account WHERE value = account_id LIMIT 1) AS method,
    amount FROM receivable_payments WHERE account_id NOT NULL`,
  shift_close_void: `SELECT id, 'CASH' AS method, min(max(0, -cash_diff), ${cancelledLater}) AS amount
    FROM shifts h WHERE cash_diff < 0`,
  shift_close: "SELECT id, 'CASH' AS method, counted_cash - expected_cash AS amount FROM shifts",
}

/** For a sale `s`. */
const paidLater = `SELECT coalesce(sum(p.amount), 0) FROM receivables r
  JOIN receivable_payments p ON p.receivable_id = r.id WHERE r.sale_id = s.id`

/** Rows that contradict each other: each of these finds none. */
const contradictions: Record<string, string> = {
  'a sale is worth its lines': `SELECT * FROM sales s WHERE grand_total <> rounding_adjustment
    + (SELECT coalesce(sum(total), 0) FROM sale_items WHERE sale_id = s.id)`,
  'a sale is paid by its payments': `SELECT * FROM sales s WHERE paid_total + change_amount <>
    (SELECT coalesce(sum(amount), 0) FROM payments WHERE sale_id = s.id)`,
  'what was not paid is owed until it is returned': `SELECT * FROM sales s
    WHERE due_amount <> grand_total - paid_total - (${paidLater})
      - (SELECT coalesce(sum(receivable_credit), 0) FROM refunds WHERE sale_id = s.id)
    OR due_amount <> (SELECT coalesce(sum(amount - paid_amount), 0) FROM receivables
      WHERE sale_id = s.id)
    OR (due_amount = 0) <> (payment_status = 'PAID')`,
  'a debt is open until it is paid or its sale cancelled': `SELECT r.* FROM receivables r
    LEFT JOIN sales s ON s.id = r.sale_id
    WHERE (amount > paid_amount AND r.status <> 'CANCELLED') <> (r.status = 'OPEN')
      -- Two phones may have taken it: then their payments tell so, and it goes back.
      OR (amount < paid_amount AND paid_amount <>
        (SELECT coalesce(sum(p.amount), 0) FROM receivable_payments p WHERE receivable_id = r.id))
      OR (r.sale_id IS NOT NULL AND (r.status = 'CANCELLED') <> (s.status IS 'VOIDED'))`,
  'a cancelled sale gave back the credit it was paid with': `SELECT s.id, sum(c.amount) AS rest
    FROM sales s JOIN customer_credits c ON c.ref_id = s.id AND c.ref_type IN ('sale', 'sale_void')
    WHERE s.status = 'VOIDED' GROUP BY s.id HAVING rest <> 0`,
  'no more comes back than was sold and paid': `SELECT * FROM sales s WHERE refunded_total <>
      (SELECT coalesce(sum(total), 0) FROM refunds WHERE sale_id = s.id)
    OR refunded_total > grand_total
    OR paid_total + (${paidLater}) < (SELECT coalesce(sum(total - receivable_credit), 0) FROM refunds
      WHERE sale_id = s.id)`,
  'a return is worth its lines': `SELECT * FROM refunds r WHERE total <>
    (SELECT coalesce(sum(amount), 0) FROM refund_items WHERE refund_id = r.id)`,
  'no more of a line comes back than was sold': `SELECT * FROM sale_items i
    WHERE refunded_qty_milli > qty_milli OR refunded_qty_milli <>
      (SELECT coalesce(sum(qty_milli), 0) FROM refund_items WHERE sale_item_id = i.id)`,
  'what came back whole gave back everything': `SELECT * FROM sales s
    WHERE refunded_total <> grand_total AND NOT EXISTS
      (SELECT 1 FROM sale_items WHERE sale_id = s.id AND refunded_qty_milli < qty_milli)`,
  'held money is with the tenant as it came in and went out': `SELECT ref_id, sum(amount) AS rest
    FROM (SELECT ref_id, amount FROM customer_credits
        WHERE kind = 'DEPOSIT' AND note NOT LIKE 'Saldo awal deposit %'
          OR note LIKE '% dikembalikan%'
      UNION ALL SELECT ref_id, iif(direction = 'IN', -amount, amount)
        FROM account_transactions WHERE ref_type IN ${heldRefs})
    GROUP BY ref_id HAVING rest <> 0`,
  'booking money is held only for a booking': `SELECT l.number, sum(amount) AS held
    FROM customer_credits c JOIN kos_leases l ON l.id = c.ref_id
    WHERE c.ref_type = 'kos_booking' AND l.status <> 'DIPESAN' GROUP BY l.id HAVING held <> 0`,
  'the deposit moves along with a renewal': `SELECT l.number, sum(amount) AS held
    FROM customer_credits c JOIN kos_leases l ON l.id = c.ref_id
    WHERE c.ref_type = 'kos_deposit' AND l.id IN (SELECT prev_lease_id FROM kos_leases)
    GROUP BY l.id HAVING held <> 0`,
  'a repair cost the house what was paid for it': `SELECT number, cost_idr FROM kos_tickets t
    WHERE charge_to_tenant = 0 AND coalesce(cost_idr, 0) <> (SELECT coalesce(sum(e.amount), 0)
      FROM kos_cost_links c JOIN expenses e ON e.id = c.expense_id WHERE c.ticket_id = t.id)`,
  'a bill is worth its lines': `SELECT * FROM bill_invoices i WHERE subtotal_idr <>
    (SELECT sum(amount_idr) FROM bill_invoice_lines WHERE invoice_id = i.id AND deleted_at IS NULL)`,
  'what was paid for a bill paid it or became credit': `SELECT * FROM bill_invoices i
    WHERE paid_idr <> (SELECT coalesce(sum(amount_idr - (alloc_json ->> 'excess')), 0)
      FROM bill_payments WHERE invoice_id = i.id)
    OR paid_idr > max(0, subtotal_idr) OR (paid_idr >= subtotal_idr) <> (status = 'PAID')`,
  'cash is taken by who sells, in a shift that is open': `SELECT * FROM sales s
    LEFT JOIN shifts h ON h.id = s.shift_id
    WHERE (h.user_id IS NOT s.user_id OR s.at > coalesce(h.closed_at, '9999'))
      -- Credit pays bills by itself, in nobody's shift.
      AND (s.shift_id NOT NULL OR s.idempotency_key NOT LIKE 'bill-credit|%')`,
}

/**
 * Strict on purpose of the count: a stored `null` doesn't pass for 0. The result is a list so that
 * callers can spread it.
 */
const compare = (what: string, said: unknown, counted: unknown) =>
  said === counted ? [] : [`${what} is ${said} instead of ${counted}`]

/** What the app says of a shift, and what it wrote down at its close, against the count. */
export function drawerFaults(house: House, shiftId: string) {
  const shift = house.db.selectOne<Shift>('SELECT * FROM shifts WHERE id = ?', [shiftId])!
  const { number, status, expected_cash, counted_cash, cash_diff } = shift
  const held = heldIn(house, `drawer ${shiftId}`)
  const { expectedCash, openingCash, receivableCash } = shiftSummary(house.db, shift)
  // Another edition counts all debts collected at a place in its daily drawers, one after the other.
  const elsewhere = isDailyDrawerRow(shift) ? openingCash - shift.opening_cash + receivableCash : 0
  // What the summary adds for a daily drawer is taken off before comparing. If it opens with
  // 150,000 where the row says 100,000, and has 20,000 of collected debts, 70,000 goes.
  const faults = compare(`drawer of ${number}`, expectedCash - elsewhere, held)
  // Only a closed shift has figures of its close to compare. Its drawer still has to hold in the
  // count what was expected then, so closing must not empty it there: 100,000 held and 80,000
  // counted must be stored as 100,000 expected and a difference of -20,000.
  return status === 'OPEN'
    ? faults
    : [
        ...faults,
        ...compare(`expected at the close of ${number}`, expected_cash, held),
        ...compare(`difference of ${number}`, cash_diff, (counted_cash ?? 0) - held),
      ]
}

/** The same for a customer, with all the records that were merged into one. */
export function creditFaults(house: House, customerId: string) {
  // Moves made before a merge stay counted under the old id, so the counts of all records with the
  // same head are added up.
  const credit = house.db
    .select<{ id: string }>('SELECT id FROM customers WHERE coalesce(merged_into, id) = ?', [
      headOf(house, customerId),
    ])
    .reduce((sum, { id }) => sum + heldIn(house, `credit ${id}`), 0)
  // The app is asked with the id as given, so a merged record has to answer with the whole balance
  // as well. Credit below zero is a fault even when both sides agree on it.
  return [
    ...compare(`credit of ${customerId}`, customerCreditBalance(house.db, customerId), credit),
    ...(credit < 0 ? [`credit of ${customerId} is below nothing`] : []),
  ]
}

/** Everything that is stored or said of money and doesn't agree with the count. */
export function allFaults(house: House): string[] {
  const { db, accounts } = house
  const rowsOf = (query: string, values: string[] = []) =>
    db.select(query, values).map((row) => JSON.stringify(row))
  // The table name becomes part of the query, as SQL takes no parameter there; pass only fixed
  // names.
  const idsOf = (table: string) =>
    db.select<{ id: string }>(`SELECT id FROM ${table}`).map(({ id }) => id)
  // The join turns a method into the id of its account. A method without a key in `accounts` drops
  // out here, and whatever was booked for it then shows up as unexplained. In `shift_close_void`
  // the smaller amount counts: a shortage of 30,000 with 20,000 cancelled later explains 20,000.
  const explained = Object.entries(documents).map(
    ([type, query]) =>
      `SELECT '${type}' AS type, d.id, a.value AS account, d.amount
       FROM (${query}) d JOIN account a ON a.key = d.method`,
  )
  // Bookings count as they moved and documents with the opposite sign, so each type, id and
  // account must come to 0. A cash sale of 85,000 that was never booked leaves -85,000; one booked
  // to another account leaves a rest in both. A shift without `counted_cash` gives NULL, which
  // `HAVING` doesn't report. Held money is left out, as a rule in `contradictions` sets it against
  // the credits instead.
  const unexplained = `WITH account AS (SELECT key, value FROM json_each(?))
    SELECT type, id, account, sum(amount) AS rest FROM (
      SELECT ref_type AS type, ref_id AS id, account_id AS account,
        iif(direction = 'IN', amount, -amount) AS amount FROM account_transactions
        WHERE ref_type NOT IN ${heldRefs}
      UNION ALL SELECT type, id, account, -amount FROM (${explained.join(' UNION ALL ')}))
    GROUP BY type, id, account HAVING rest <> 0`
  // The name of a rule is the start of its message, so it must read as what should be true. Rules
  // that compare two conditions with `<>` report both directions: a sale with nothing due that
  // isn't `PAID`, and a `PAID` one with something due. Closed shifts and merged customers are gone
  // through as well, so a later change to old records is noticed.
  return [
    ...Object.entries(contradictions).flatMap(([rule, query]) =>
      rowsOf(query).map((row) => `${rule}, but not ${row}`),
    ),
    ...rowsOf(unexplained, [JSON.stringify(accounts)]).map((row) => `in no document: ${row}`),
    ...idsOf('shifts').flatMap((id) => drawerFaults(house, id)),
    ...idsOf('customers').flatMap((id) => creditFaults(house, id)),
    ...reportFaults(house),
    ...dailyFaults(house),
  ]
}
