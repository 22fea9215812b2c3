/*
 * Fills a store with let rooms and a past of bills, payments and sales, large enough to measure
 * with. Leases and meter readings are written first, the app's own planner makes the bills from
 * them, and plain SQL then marks those as issued or paid. Payments, sales and early rent are
 * derived from the bills in that order, each step reading what the one before it wrote. The SQL
 * works on whole tables, so it expects a store without other bills or sales.
 */
import { newRow } from '../src/db/ids'
import { insertRow } from '../src/db/rows'
import { refreshAllKosInvoices } from '../src/kos/billing/refresh-invoices'
import { ensureServiceVariantBySku } from '../src/pos/checkout/service-variants'
import type { AppContext } from '../src/store/app-context'
import { businessToday } from '../src/store/business-zone'
import { resolveCurrentLocationId } from '../src/store/locations'
import { addDays, type Day, monthDate } from '../src/values/days'
import { addReading, addRunningLease, byMeter } from './billed-leases'
import { monthlyTerms } from './billing'

/**
 * A large house with its bills as the app itself plans them: every other tenant renews each year, two
 * of three pay electricity by meter, and all bills up to today are out. Nothing is due to be planned. One
 * of ten brings each month's rent early.
 */
export function fillWithBills(
  app: AppContext,
  { rooms, months = 36 }: { rooms: number; months?: number },
) {
  const { db } = app
  const today = businessToday(db)
  db.transaction(() => {
    for (let index = 0; index < rooms; index++) letRoom(app, index, months, today)
  })
  // Throwing here stops the filling at the first lease that can't be planned, rather than leaving
  // a house with bills missing.
  refreshAllKosInvoices(app.store(), (error) => {
    throw error
  })
  // The condition holds one placeholder and is used twice in the update, which is why `lately` is
  // bound twice.
  const isPaid = `(due_on < ? OR customer_id IN (${EARLY_PAYERS}))`
  // Bills due more than 31 days ago count as paid. Later ones stay open, except those of the early
  // payers.
  const lately = addDays(today, -31)
  db.execute(
    `UPDATE bill_invoices SET issued_at = due_on || 'T03:00:00.000Z',
       status = CASE WHEN ${isPaid} THEN 'PAID' ELSE 'ISSUED' END,
       paid_idr = CASE WHEN ${isPaid} THEN subtotal_idr ELSE 0 END`,
    [lately, lately],
  )
  db.execute(
    `INSERT INTO bill_payments (id, invoice_id, number, amount_idr, method, at, created_at, updated_at)
     SELECT 'pay-' || id, id, 'KWT-' || number, paid_idr, 'CASH', issued_at, issued_at, issued_at
     FROM bill_invoices WHERE paid_idr > 0`,
  )
  // The sales must come before the early rent: `sellPaidBills` links every payment in the table to
  // a sale of its bill, and the early ones must not be linked.
  sellPaidBills(app)
  bringRentEarly(app)
}

/**
 * If the table was empty before, this picks the tenants at index 9, 19, 29 and so on, who all have
 * a single open lease because their index is odd.
 */
const EARLY_PAYERS = 'SELECT id FROM customers WHERE rowid % 10 = 0'

/** On each bill stands the money for the next one, which takes it from the tenant's credit. */
function bringRentEarly({ db }: AppContext) {
  // The early money arrives twenty days after the bill's due date, and all the rows written below
  // share that moment.
  const at = "date(i.due_on, '+20 days') || 'T03:00:00.000Z'"
  // The text ends inside a WHERE clause, so a query can add a further condition with AND, as the
  // last one does.
  const paid = `bill_invoices i WHERE i.paid_idr > 0 AND i.customer_id IN (${EARLY_PAYERS})`
  db.execute(
    `INSERT INTO bill_payments (id, invoice_id, number, amount_idr, method, at, alloc_json, created_at, updated_at)
     SELECT 'early-' || i.id, i.id, 'KWT-early-' || i.number, 1000000, 'CASH', ${at},
       '{"excess":1000000}', ${at}, ${at} FROM ${paid}`,
  )
  db.execute(
    `INSERT INTO account_transactions (id, account_id, direction, category, amount, ref_type, ref_id, at, created_at)
     SELECT 'early-' || i.id, 'drawer', 'IN', 'OTHER_IN', 1000000, 'kos_titipan', 'early-' || i.id, ${at}, ${at}
     FROM ${paid}`,
  )
  db.execute(
    `INSERT INTO customer_credits (id, customer_id, at, amount, kind, ref_type, ref_id, created_at)
     SELECT 'early-' || i.id, i.customer_id, ${at}, 1000000, 'TOPUP', 'bill_invoice', i.id, ${at} FROM ${paid}`,
  )
  // A top-up is spent only if the tenant has a bill of a later period. With three paid bills there
  // are three top-ups and two spendings, so 1,000,000 remains as credit.
  db.execute(
    `INSERT INTO customer_credits (id, customer_id, at, amount, kind, ref_type, ref_id, created_at)
     SELECT 'spent-' || i.id, i.customer_id, ${at}, -1000000, 'PAYMENT', 'bill_invoice', i.id, ${at} FROM ${paid}
       AND EXISTS (SELECT 1 FROM bill_invoices next
         WHERE next.customer_id = i.customer_id AND next.period > i.period)`,
  )
}

/** Each payment as the sale that it is: the rent, and all other lines in one. */
function sellPaidBills(app: AppContext) {
  const { db } = app
  const rentId = ensureServiceVariantBySku(app.store(), 'BILL-KOS-RENT', 'Sewa kamar kos')
  const restId = ensureServiceVariantBySku(app.store(), 'BILL-KOS-FEE', 'Biaya kos')
  db.execute(
    `INSERT INTO sales (id, customer_id, location_id, number, idempotency_key, at, status, subtotal,
       grand_total, paid_total, created_at, updated_at)
     SELECT 'sale-' || i.id, i.customer_id, i.location_id, 'INV-' || i.id, i.id, i.issued_at, 'COMPLETED',
       i.paid_idr, i.paid_idr, i.paid_idr, i.issued_at, i.issued_at
     FROM bill_invoices i WHERE i.paid_idr > 0`,
  )
  db.execute("UPDATE bill_payments SET sale_id = 'sale-' || invoice_id")
  // A sale of 1,200,000 becomes 1,000,000 rent and 200,000 for the rest; one of 900,000 is all
  // rent, with a rest of 0. The two lines therefore add up to the sale's total.
  for (const [kind, variantId, name, amount] of [
    ['rent', rentId, 'Sewa kamar kos', 'min(grand_total, 1000000)'],
    ['rest', restId, 'Biaya kos', 'max(grand_total - 1000000, 0)'],
  ] as const) {
    // The amounts are SQL expressions and have to be put into the text, while the plain values are
    // bound.
    db.execute(
      `INSERT INTO sale_items (id, sale_id, variant_id, name_snapshot, qty_milli, base_price,
         unit_price, net, total)
       SELECT id || ?, id, ?, ?, 1000, ${amount}, ${amount}, ${amount}, ${amount} FROM sales`,
      [`-${kind}`, variantId, name],
    )
  }
}

function letRoom(app: AppContext, index: number, months: number, today: Day) {
  const { db } = app
  const [unit, tenant] = [newRow(), newRow()]
  const code = `${Math.floor(index / 50) + 1}${String((index % 50) + 1).padStart(2, '0')}`
  const location_id = resolveCurrentLocationId(db)
  insertRow(db, 'kos_units', { ...unit, location_id, code, status: 'TERISI' })
  insertRow(db, 'customers', { ...tenant, name: `Penghuni ${index + 1}` })
  const [year, month] = today.split('-').map(Number) as [number, number]
  // Moving in on different days spreads the due dates over the month, away from those drafted today.
  const day = (Number(today.slice(8)) + 10 + (index % 12)) % 28 || 28
  // Because `day` lies between 1 and 28, it exists in every month: 28 % 28 would give 0 and
  // becomes 28. The month passed on here can be zero or negative, so `monthDate` has to carry it
  // into earlier years.
  const startOf = (monthsAgo: number) => monthDate(year, month - monthsAgo, day)
  const isMetered = index % 3 > 0
  const terms = monthlyTerms({
    late: { mode: 'PER_DAY', amount_idr: 5000, cap_idr: 100_000 },
    fees: [{ code: 'sampah', label: 'Iuran sampah', amount_idr: 20_000 }],
    ...(isMetered && byMeter),
  })
  const lease = { customer_id: tenant.id, terms }
  // An odd index gets one lease without an end, an even one a chain of yearly leases.
  if (index % 2) addRunningLease(app, unit.id, { ...lease, start_on: startOf(months) })
  else {
    let prev_lease_id: string | null = null
    for (let left = months; left > 0; left -= 12) {
      // With 36 months the leases start 36, 24 and 12 months ago. The first two end the day before
      // the next begins, and the last runs until six months from now, so it is still current.
      const end_on = addDays(startOf(left > 12 ? left - 12 : -6), -1)
      const dates = { start_on: startOf(left), end_on }
      prev_lease_id = addRunningLease(app, unit.id, { ...lease, ...dates, prev_lease_id }).id
    }
  }
  if (!isMetered) return
  // The count runs past zero if needed and stops at the first date more than five days ahead.
  // Readings rise by 80 a month from 1000, and the first has no period because it only gives the
  // meter's starting value.
  for (let ago = months; startOf(ago) <= addDays(today, 5); ago--) {
    const period = ago < months ? startOf(ago).slice(0, 7) : null
    addReading(app, unit.id, startOf(ago), 1000 + (months - ago) * 80, { period })
  }
}
