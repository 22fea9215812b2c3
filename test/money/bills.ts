/*
 * Describes random operations on the bills of leases: issuing one, paying, paying early,
 * cancelling a payment, changing lines and reducing a late fee. Each plan reads the state before
 * it acts, works out by itself how credit, accounts and drawers should move, and names the refusal
 * it expects. The order of the tests in `refused` matters, since the first that applies is the
 * expected error. Payments and cancellations split credit into a free part and one held for
 * bookings and deposits.
 */
import { recomputeInvoiceStatus } from '../../src/billing/invoices/invoice-status'
import { addInvoiceLine, waiveLateFee } from '../../src/billing/payments/bill-changes'
import { voidBillPayment } from '../../src/billing/payments/void-payment'
import { newId, newRow } from '../../src/db/ids'
import { insertRow } from '../../src/db/rows'
import type { Row } from '../../src/db/schema/tables'
import { type KosInvoiceRow, listKosInvoices } from '../../src/kos/billing/kos-invoices'
import { payKosBills } from '../../src/kos/billing/payments/pay-kos-bills'
import { businessToday } from '../../src/store/business-zone'
import { addDays, type Day } from '../../src/values/days'
import '../../src/kos/billing/kos-billing-app'
import { isDailyDrawerRow, type Shift } from '../../src/pos/cash/open-shifts'
import { lacksOnlyFine, leastRentBesideFines } from '../next-rent'
import { creditOf, headOf } from './credit'
import { cancelledAfterCount } from './faults'
import { anyRow, type House, type Operation, type Plan } from './house'
import { leasesOf } from './leases'
import { add } from './recount'
import { withoutShift } from './sales'

type Bill = Row<'bill_invoices'>
type BillPayment = Row<'bill_payments'>

const bill: Operation = {
  name: 'bill',
  weight: 40,
  plan(house) {
    const { random, db } = house
    const running = leasesOf(house, ['AKTIF'])
    if (running.length === 0) return undefined
    const { customer_id, schedule_id, start_on } = random.oneOf(running) as {
      customer_id: string
      schedule_id: string
      start_on: Day
    }
    const row = newRow()
    // Some go out weeks before their month, and the tenant leaves in between.
    const due_on = [addDays(businessToday(db), random.from(-14, 20)), start_on].sort()[1]!
    // `changedLine` later finds the bills without fee by this exact JSON text, so a further key
    // beside mode OFF would hide them from it.
    const late = random.oneOf([{ mode: 'OFF' }, { mode: 'PER_DAY', amount_idr: 5000 }])
    const kinds = ['RENT', 'ELECTRICITY', 'FEE', 'ADDON', 'OPENING'].filter(() =>
      random.percent(60),
    )
    // RENT comes first and is always there; it may be drawn a second time, so a bill has one to
    // six lines.
    const lines = ['RENT', ...kinds].map((kind, sort) => ({
      ...newRow(),
      invoice_id: row.id,
      kind,
      label: kind,
      source: 'AUTO',
      sort,
      amount_idr: random.oneOf([1_000_000, 35_000, random.from(1, 1_500_000)]),
    }))
    return {
      // The bill goes in without a subtotal, so the recompute has to come after the lines, in the
      // same transaction.
      run: () =>
        db.transaction(() => {
          const period = { period: due_on.slice(0, 7), period_from: due_on, period_to: due_on }
          insertRow(db, 'bill_invoices', {
            ...row,
            ...period,
            customer_id,
            schedule_id,
            due_on,
            app: 'KOS',
            number: row.id,
            late_rule_json: JSON.stringify(late),
            status: 'ISSUED',
          })
          for (const line of lines) insertRow(db, 'bill_invoice_lines', line)
          recomputeInvoiceStatus(db, row.id)
        }),
    }
  },
}

const saleMethod = (method: string) => (method === 'QRIS' ? 'QRIS_STATIC' : method)
/**
 * SALDO and DEPOSIT spend what the customer already has; any other method brings new money into an
 * account.
 */
const isMoney = (method: string) => method !== 'SALDO' && method !== 'DEPOSIT'

/**
 * The condition becomes part of the SQL text, while the values are bound. A sum without matching
 * rows is 0, so a row always comes back.
 */
const heldOf = (house: House, condition: string, values: string[]) =>
  house.db.selectOne<{ sum: number }>(
    `SELECT coalesce(sum(amount), 0) AS sum FROM customer_credits WHERE ${condition}`,
    values,
  )!.sum

const heldCreditOf = (house: House, customerId: string) =>
  heldOf(
    house,
    `ref_type IN ('kos_booking', 'kos_deposit') AND customer_id IN
       (SELECT id FROM customers WHERE coalesce(merged_into, id) = ?)`,
    [headOf(house, customerId)],
  )

/** What a customer may spend, without what is held for a booking or as deposit. */
const freeCreditOf = (house: House, customerId: string) =>
  Math.max(0, creditOf(house, customerId) - Math.max(0, heldCreditOf(house, customerId)))

/** The deposit moves along with each renewal. */
const heldAsDeposit = `ref_type = 'kos_deposit' AND ref_id IN (
  WITH RECURSIVE renewed(id) AS (
    SELECT ? UNION SELECT l.id FROM kos_leases l JOIN renewed r ON l.prev_lease_id = r.id)
  SELECT id FROM renewed)`

/** What a page of the app says that is still to be paid. */
export const owed = ({ balanceIdr, pendingLateFeeIdr }: KosInvoiceRow) =>
  balanceIdr + pendingLateFeeIdr

const openBills = ({ app }: House) => listKosInvoices(app.store(), { statuses: ['ISSUED', 'PART'] })

const payment: Operation = {
  name: 'bills paid',
  weight: 80,
  plan(house) {
    const { random, accounts } = house
    const open = openBills(house)
    if (open.length === 0) return undefined
    const first = random.oneOf(open)
    const { customer_id } = first.invoice
    const payer = headOf(house, customer_id)
    const method = random.oneOf(['CASH', 'CASH', 'TRANSFER', 'QRIS', 'SALDO', 'DEPOSIT'])
    // Further bills are paid along only with real money, and they must belong to the same person;
    // credit and deposit pay a single bill.
    const others = isMoney(method)
      ? open.filter(
          ({ invoice }) =>
            invoice !== first.invoice && headOf(house, invoice.customer_id) === payer,
        )
      : []
    const bills = [first, ...others.slice(0, random.below(3))]
    const dueIdr = bills.reduce((sum, row) => sum + owed(row), 0)
    const amountIdr = random.oneOf([
      dueIdr,
      random.from(1, dueIdr),
      dueIdr + random.from(1, 90_000),
      dueIdr + random.from(1, 1_500_000),
    ])
    const fined = bills.filter(lacksOnlyFine)
    const fineIdr = fined.reduce((sum, row) => sum + owed(row), 0)
    // What is left once the bills are paid except those that lack only their fine. With 1,020,000
    // due, 20,000 of it such a fine, a payment of 2,020,000 leaves 1,020,000. If that reaches the
    // least rent, the fine stays open and all 1,020,000 becomes credit; otherwise the fine is paid
    // and 1,000,000 does.
    const besideRentIdr = amountIdr - (dueIdr - fineIdr)
    const isForNext =
      fineIdr > 0 && isMoney(method) && besideRentIdr >= leastRentBesideFines(house, payer)
    const excess = Math.max(0, isForNext ? besideRentIdr : amountIdr - dueIdr)

    const moves: Plan['moves'] = {}
    const ids = bills.map(({ invoice }) => invoice.id)
    add(moves, `credit ${payer}`, isMoney(method) ? excess : -amountIdr)
    if (isMoney(method)) add(moves, `account ${accounts[saleMethod(method)]}`, amountIdr)
    if (method === 'CASH') add(moves, 'drawer', amountIdr)

    // Built once outside `run`, so that `again` repeats the payment under the same idempotency key
    // and not as a new one.
    const request = {
      invoiceIds: ids,
      amountIdr,
      method,
      idempotencyKey: newId(),
    }
    const run: Plan['run'] = (store) => payKosBills(store, request).map(({ number }) => number)
    // The deposit may by now stand on a later lease, so the query follows the renewals forward
    // from this one.
    const heldForLease = heldOf(house, heldAsDeposit, [first.leaseId])
    // Money methods have no entry here, so the lookup gives undefined and the credit test is
    // skipped. For SALDO a credit of 500,000 with 300,000 held leaves 200,000; a deposit is
    // limited by the whole credit as well.
    const spendable = {
      SALDO: freeCreditOf(house, customer_id),
      DEPOSIT: Math.min(heldForLease, creditOf(house, customer_id)),
    }[method]
    // Overpaying from credit is INVALID even when the credit would not suffice: 110,000 on a bill
    // of 100,000 with 50,000 credit never gets to the second test.
    const refused =
      (!isMoney(method) && excess > 0 && 'INVALID') ||
      (spendable !== undefined && spendable < amountIdr && 'INSUFFICIENT_CREDIT') ||
      withoutShift(house)
    return { run, again: run, moves, refused }
  },
}

/** Most tenants have some paid bill on which it can stand. */
const earlyRent: Operation = {
  name: 'rent brought early',
  weight: 20,
  plan(house) {
    const { random, accounts } = house
    const paid = listKosInvoices(house.app.store(), { statuses: ['PAID'] })
    if (paid.length === 0) return undefined
    // The paid bill only tells whose rent it is; the entire amount becomes credit.
    const { invoice } = random.oneOf(paid)
    const method = random.oneOf(['CASH', 'CASH', 'TRANSFER', 'QRIS'])
    const amountIdr = random.from(1, 2_000_000)
    const request = { invoiceIds: [invoice.id], amountIdr, method, idempotencyKey: newId() }
    const run: Plan['run'] = (store) =>
      payKosBills(store, { ...request, isEarly: true }).map(({ number }) => number)
    return {
      run,
      again: run,
      moves: {
        [`credit ${headOf(house, invoice.customer_id)}`]: amountIdr,
        [`account ${accounts[saleMethod(method)]}`]: amountIdr,
        ...(method === 'CASH' && { drawer: amountIdr }),
      },
      refused: withoutShift(house),
    }
  },
}

/**
 * Picks among the newest cash payments by a random offset and finds nothing if there are fewer.
 * Cancellations have negative amounts and are left out.
 */
const lateCash = ({ db, random }: House) =>
  db.selectOne<BillPayment>(
    `SELECT * FROM bill_payments WHERE method = 'CASH' AND amount_idr > 0
     ORDER BY at DESC, id LIMIT 1 OFFSET ?`,
    [random.below(4)],
  )

/** The shift into whose drawer the cash of a payment came. */
const shiftOfCash = ({ db }: House, { sale_id, number }: BillPayment) =>
  db.selectOne<Shift>(
    `SELECT * FROM shifts WHERE id = coalesce((SELECT shift_id FROM sales WHERE id = ?),
       (SELECT shift_id FROM cash_movements WHERE reason = 'Kelebihan bayar ' || ?))`,
    [sale_id, number],
  )

/** What would come back of all that credit has paid for other bills. */
const paidFromCredit = (house: House, customerId: string, besidesId: string) =>
  house.db.selectOne<{ sum: number }>(
    `SELECT coalesce(sum(max(0, s.grand_total - s.refunded_total - (p.alloc_json ->> 'excess'))), 0)
       AS sum
     FROM bill_payments p JOIN sales s ON s.id = p.sale_id
       JOIN customers c ON c.id = s.customer_id
     WHERE p.method = 'SALDO' AND p.amount_idr > 0 AND p.id <> ? AND coalesce(c.merged_into, c.id) = ?
       AND p.id NOT IN (SELECT alloc_json ->> 'voids' FROM bill_payments WHERE amount_idr < 0)`,
    [besidesId, headOf(house, customerId)],
  )!.sum

const cancelledPayment: Operation = {
  name: 'payment of a bill cancelled',
  weight: 30,
  plan(house) {
    const { db, accounts, app, random } = house
    // Most mistakes are noticed soon, while others hand over or count the drawer.
    const paid = random.percent(50) ? lateCash(house) : anyRow<BillPayment>(house, 'bill_payments')
    if (!paid) return undefined
    const { id, method, sale_id, invoice_id, amount_idr } = paid
    const { customer_id } = db.selectOne<Bill>('SELECT * FROM bill_invoices WHERE id = ?', [
      invoice_id,
    ])!
    // A cancellation is a payment row of its own that names the cancelled one under `voids`.
    const isCancelled = db.selectOne(
      "SELECT 1 FROM bill_payments WHERE invoice_id = ? AND alloc_json ->> 'voids' = ?",
      [invoice_id, id],
    )
    const sale = db.selectOne<Row<'sales'>>('SELECT * FROM sales WHERE id = ?', [sale_id])
    // Without a sale nothing is unreturned, and the next line counts the full amount as never
    // sold.
    const unreturned = sale ? sale.grand_total - sale.refunded_total : 0
    const neverSold = amount_idr - (sale?.grand_total ?? 0)
    const excess = JSON.parse(paid.alloc_json!).excess as number

    const moves: Plan['moves'] = {}
    const credit = creditOf(house, customer_id)
    const held = Math.max(0, heldCreditOf(house, customer_id))
    // Later bills that it paid are opened again, and keep what is not needed.
    const back = isMoney(method) ? 0 : unreturned
    // What free credit must cover to undo the excess. For SALDO the returned payment itself helps
    // to cover it.
    const needed = method === 'SALDO' ? excess - back : excess
    const isSpent = freeCreditOf(house, customer_id) < needed
    // Takes back the excess in full, or as much as is free. If a cash payment left 200,000 of
    // excess and the credit is now 150,000 with none held, 150,000 is taken back; the other 50,000
    // must come from reopened bills.
    const takenBack = isSpent ? credit - held + excess - needed : excess
    add(moves, `credit ${headOf(house, customer_id)}`, back - takenBack)
    if (isMoney(method)) {
      // QRIS money goes back by transfer, so the returned part may leave another account than it
      // came into. The part that never was a sale leaves the original account.
      const givenBackBy = method === 'CASH' ? 'CASH' : 'TRANSFER'
      add(moves, `account ${accounts[givenBackBy]}`, -unreturned)
      add(moves, `account ${accounts[saleMethod(method)]}`, -neverSold)
    }
    const cash = method === 'CASH' ? unreturned + neverSold : 0
    const noted = cash > 0 ? shiftOfCash(house, paid) : undefined
    // Also true when no shift is found. An open shift that is not a daily drawer gives the cash
    // out of its own drawer; otherwise the plain `drawer` pot is charged.
    const isCounted = noted?.status !== 'OPEN' || isDailyDrawerRow(noted)
    if (!isCounted) add(moves, `drawer ${noted.id}`, -cash)
    else {
      // What was missing at the count never came in.
      const missing = Math.max(0, -(noted?.cash_diff ?? 0))
      const before = noted ? cancelledAfterCount(db, noted.id) : 0
      // Counts only the part of the shortage not yet used up by earlier cancellations. With 30,000
      // missing, 20,000 cancelled before and 50,000 now, it is 30,000 - 20,000 = 10,000, so the
      // drawer loses 40,000.
      const neverIn = Math.min(missing, before + cash) - Math.min(missing, before)
      add(moves, 'drawer', neverIn - cash)
      // The close of the shift has already taken the shortage out of the cash account, so this
      // part must not leave it twice.
      add(moves, `account ${accounts.CASH}`, neverIn)
    }
    // Cancelling a cancellation, or the same payment twice, is INVALID. So is a spent excess that
    // free credit plus what credit paid on other bills cannot cover. The shift is tested only for
    // cash that does not come out of the drawer it went into.
    return {
      run: (store) => voidBillPayment(store, id, 'Salah catat'),
      moves,
      refused:
        (!app.store().hasPermission('settings.manage') && 'FORBIDDEN') ||
        ((amount_idr < 1 ||
          isCancelled ||
          (isSpent && credit - held + paidFromCredit(house, customer_id, id) < needed)) &&
          'INVALID') ||
        (cash > 0 && isCounted && withoutShift(house)) ||
        undefined,
    }
  },
}

const changedLine: Operation = {
  name: 'discount or extra line',
  weight: 20,
  plan(house) {
    const { random, app } = house
    // A fee may change along with the rest; see below for that.
    const open = openBills(house).filter(
      ({ invoice }) => invoice.late_rule_json === '{"mode":"OFF"}',
    )
    if (open.length === 0) return undefined
    const { invoice } = random.oneOf(open)
    const { subtotal_idr, paid_idr } = invoice
    // Some discounts are drawn from up to twice the subtotal, to reach the INVALID case.
    const amountIdr = random.percent(70)
      ? -random.from(1, random.percent(80) ? subtotal_idr : 2 * subtotal_idr)
      : random.from(1, 200_000)
    const kind = amountIdr < 0 ? 'DISCOUNT' : 'FEE'
    // With a subtotal of 1,000,000, 900,000 paid and a discount of 300,000, the bill shrinks to
    // 700,000 and 200,000 turns into credit. The inner floor keeps the new subtotal from going
    // below 0.
    const overpaid = Math.max(0, paid_idr - Math.max(0, subtotal_idr + amountIdr))
    return {
      run: (store) =>
        addInvoiceLine(store, { invoiceId: invoice.id, kind, amountIdr, label: 'Kipas rusak' }),
      moves: { [`credit ${headOf(house, invoice.customer_id)}`]: overpaid },
      refused:
        (!app.store().hasPermission('services.manage') && 'FORBIDDEN') ||
        (-amountIdr > subtotal_idr && 'INVALID') ||
        undefined,
    }
  },
}

const reducedFee: Operation = {
  name: 'late fee reduced',
  weight: 20,
  plan(house) {
    const { random, app } = house
    const [row] = listKosInvoices(app.store(), {
      ids: [anyRow<Bill>(house, 'bill_invoices')?.id ?? ''],
    })
    if (!row) return undefined
    const { invoice, pendingLateFeeIdr } = row
    const { subtotal_idr, paid_idr } = invoice
    const onBill = invoice.late_fee_idr ?? 0
    const amount = random.from(1, 60_000)
    const fee = onBill + pendingLateFeeIdr
    // A reduction uses up the pending fee first. With 20,000 on the bill, 10,000 pending and
    // 15,000 waived, 15,000 stays on the bill.
    const left = Math.min(onBill, Math.max(0, fee - amount))
    // The subtotal includes the fee on the bill, so that is replaced by what is left of it before
    // comparing with what was paid.
    const overpaid = Math.max(0, paid_idr - Math.max(0, subtotal_idr - onBill + left))
    return {
      run: (store) => waiveLateFee(store, invoice.id, amount, 'Sakit'),
      moves: { [`credit ${headOf(house, invoice.customer_id)}`]: overpaid },
      refused: app.store().hasPermission('settings.manage') ? undefined : 'FORBIDDEN',
    }
  },
}

export const billOperations = [bill, payment, earlyRent, cancelledPayment, changedLine, reducedFee]
