import { customerCreditBalance } from '../src/backoffice/customers/customer-credit'
import type { TermsDocument } from '../src/billing/terms/terms'
import { nowIso, setAppClock } from '../src/db/clock'
import { newId } from '../src/db/ids'
import type { Row } from '../src/db/schema/tables'
import { dueNow, listKosInvoices } from '../src/kos/billing/kos-invoices'
import type { BillsPayment } from '../src/kos/billing/payments/pay-kos-bills'
import { refreshAllKosInvoices } from '../src/kos/billing/refresh-invoices'
import { tenantCredit } from '../src/kos/tenancies/held-money'
import type { Phone } from '../src/platform/phone'
import { openShifts } from '../src/pos/cash/open-shifts'
import { shiftSummary } from '../src/pos/cash/shift-summary'
import { startOfDayInZone } from '../src/store/business-zone'
import type { Day } from '../src/values/days'
import { addBilledLease } from './leases'
import { addRoom } from './rooms'
import { type TestApp, testStore } from './store'

/** The moment of a test; stays until it is set again. */
export const setMoment = (moment: string) => setAppClock(() => new Date(moment))

/** A tenant since January whose rent of 1,000,000 is billed up to March, on 27 February. */
export async function tenantWithBills(terms: TermsDocument = {}, phone?: Partial<Phone>) {
  setMoment('2026-02-27T03:00:00Z')
  const test = await testStore(phone)
  const lease = addBilledLease(test, addRoom(test), { start_on: '2026-01-01' }, terms)
  return { ...test, ...lease, bills: issueBills(test, lease.scheduleId) }
}

/** Issues what is planned, each bill by its due day, and returns the ids, the oldest first. */
export function issueBills({ app, core, db }: TestApp, scheduleId: string) {
  refreshAllKosInvoices(app.store(), (error) => {
    throw error
  })
  const bills = db.select<{ id: string; due_on: string }>(
    'SELECT id, due_on FROM bill_invoices WHERE schedule_id = ? ORDER BY period',
    [scheduleId],
  )
  const now = nowIso()
  for (const { id, due_on } of bills) {
    if (due_on < now.slice(0, 10)) setMoment(`${due_on}T03:00:00Z`)
    core.payments.issueInvoices([id])
    setMoment(now)
  }
  const ids = bills.map(({ id }) => id)
  return ids
}

export const pay = ({ core }: TestApp, payment: Partial<BillsPayment>) =>
  core.payments.payKosBills({
    invoiceIds: [],
    amountIdr: 1_000_000,
    method: 'CASH',
    idempotencyKey: newId(),
    ...payment,
  })

/** With today's late fees, and nothing more. */
export const payInFull = (test: TestApp, invoiceIds: string[]) => {
  const due = listKosInvoices(test.app.store(), { ids: invoiceIds }).map(dueNow)
  return pay(test, { invoiceIds, amountIdr: due.reduce((sum, idr) => sum + idr, 0) })
}

export const billOf = ({ db }: TestApp, id: string) => {
  const bill = db.selectOne<Row<'bill_invoices'>>('SELECT * FROM bill_invoices WHERE id = ?', [id])!
  return { status: bill.status, total: bill.subtotal_idr, paid: bill.paid_idr }
}

/** Whether the last that happened on a bill is that somebody took a payment back on that day. */
export const isCancelledOn = ({ db }: Pick<TestApp, 'db'>, billId: string, day: Day) =>
  db.selectOne<{ isToday: number }>(
    `SELECT amount_idr < 0 AND at >= ? AS isToday FROM bill_payments
     WHERE invoice_id = ? ORDER BY at DESC, id DESC`,
    [startOfDayInZone(day, 'WIB').toISOString(), billId],
  )?.isToday === 1

/** Where the house's and the tenant's money lies. */
export function moneyOf({ app, db }: TestApp, customerId: string) {
  const accounts = db.select<{ type: string; sum: number }>(
    `SELECT a.type, sum(iif(t.direction = 'IN', t.amount, -t.amount)) AS sum
     FROM account_transactions t JOIN cash_accounts a ON a.id = t.account_id GROUP BY a.type`,
  )
  const [shift] = openShifts(db, app.store().session.userId)
  const { heldIdr, freeIdr } = tenantCredit(db, customerId)
  return {
    cash: accounts.find(({ type }) => type === 'CASH_DRAWER')?.sum ?? 0,
    bank: accounts.find(({ type }) => type === 'BANK')?.sum ?? 0,
    drawer: shift ? shiftSummary(db, shift).expectedCash : 0,
    free: freeIdr,
    held: heldIdr,
    credit: customerCreditBalance(db, customerId),
  }
}
