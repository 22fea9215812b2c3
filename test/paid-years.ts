import { freeCustomerCredit, postCustomerCredit } from '../src/backoffice/customers/customer-credit'
import type { BillPayment } from '../src/billing/invoices/invoice-rows'
import { voidBillPayment } from '../src/billing/payments/void-payment'
import { newId } from '../src/db/ids'
import type { Row } from '../src/db/schema/tables'
import { type KosInvoiceRow, listKosInvoices } from '../src/kos/billing/kos-invoices'
import { payForm } from '../src/kos/billing/pay-form'
import { followCreditEverywhere } from '../src/kos/billing/payments/credit-rule'
import { type BillsPayment, payKosBills } from '../src/kos/billing/payments/pay-kos-bills'
import { listUnissuedKosInvoices } from '../src/kos/billing/ready-bills'
import { businessToday } from '../src/store/business-zone'
import { addDays } from '../src/values/days'
import { groupBy } from '../src/values/group-by'
import { isCancelledOn } from './bills'
import type { HouseYears } from './house-years'
import { lacksOnlyFine, leastRentBesideFines, withRentOfTomorrow } from './next-rent'

type Bill = Row<'bill_invoices'>

export const FINE_A_DAY = 10_000

/** How the tenants of a house pay from day to day, and what is noted wrongly and put right. */
export class PaidYears {
  readonly done: Record<string, number> = {}
  readonly #house: HouseYears
  /** On how many days after its days of grace each bill was open. */
  readonly #lateDays = new Map<string, number>()
  /** Whose payment was cancelled and not yet noted anew. */
  readonly #cancelled = new Map<string, BillPayment>()

  constructor(house: HouseYears) {
    this.#house = house
    house.quietMonths = ['02', '06', '07']
    house.late = { mode: 'PER_DAY', amount_idr: FINE_A_DAY }
    house.onMorning = () => this.#beginDay()
    house.onMoveIn = (customerId) => {
      if (house.below(3) === 0) this.#bringBookingMoney(customerId)
    }
  }

  liveOneDay() {
    const { below } = this.#house
    this.#house.liveOneDay()
    for (const customerId of this.#tenants()) {
      const event = below(60)
      if (this.#cancelled.has(customerId)) {
        if (event < 20) this.#noteAnew(customerId)
      } else if (event === 0) this.#cancelLast(customerId)
      else if (event < 12) this.#pay(customerId)
    }
  }

  /** As the app does on a new day, before anybody pays: who pays today was late today. */
  #beginDay() {
    const { today, store } = this.#house
    followCreditEverywhere(store.app)
    for (const { id, due_on, grace_days } of this.#openBills()) {
      const isLate = addDays(due_on, grace_days ?? 0) < today
      if (isLate && !this.#isCovered(id)) this.#lateDays.set(id, this.lateDaysOf(id) + 1)
    }
  }

  lateDaysOf = (billId: string) => this.#lateDays.get(billId) ?? 0

  /**
   * Tenants whose money lies beside what they owe, though it wasn't today that a payment was cancelled and
   * it isn't the next rent beside a fine.
   */
  withIdleCredit() {
    const { store } = this.#house
    const today = businessToday(store.db)
    const payerOf = ({ invoice }: KosInvoiceRow) => invoice.customer_id
    const unpaid = listKosInvoices(store.app.store(), { statuses: ['ISSUED', 'PART'] })
    const open = unpaid.filter(({ invoice }) => !isCancelledOn(store, invoice.id, today))
    const rentOfTomorrow = withRentOfTomorrow(unpaid, open, payerOf)
    return [...groupBy(open, payerOf)]
      .filter(([id, bills]) => {
        const creditIdr = freeCustomerCredit(store.db, id, [])
        const isForNext = () => {
          const leastIdr = leastRentBesideFines(store, id)
          // Whoever left today has not been settled with: it waits for that.
          return (
            creditIdr >= leastIdr || leastIdr === Number.POSITIVE_INFINITY || rentOfTomorrow.has(id)
          )
        }
        return creditIdr > 0 && !(bills.every(lacksOnlyFine) && isForNext())
      })
      .map(([id]) => id)
  }

  /** What late bills lack that are not out, whatever holds them up, beyond the credit of their tenants. */
  lateUnissued() {
    const { store } = this.#house
    const today = businessToday(store.db)
    const late = listUnissuedKosInvoices(store.app.store()).filter(
      ({ invoice }) => invoice.due_on < today,
    )
    const owed = groupBy(late, ({ invoice }) => invoice.customer_id)
    const lacking = [...owed].map(([id, bills]) => {
      const sum = bills.reduce((total, { balanceIdr }) => total + Math.max(0, balanceIdr), 0)
      return Math.max(0, sum - freeCustomerCredit(store.db, id, []))
    })
    return lacking.reduce((total, idr) => total + idr, 0)
  }

  #count = (what: string) => {
    this.done[what] = (this.done[what] ?? 0) + 1
  }

  #tenants = () =>
    this.#house.store.db
      .select<{ id: string }>(
        `SELECT DISTINCT customer_id AS id FROM kos_leases WHERE status IN ('AKTIF', 'AKAN_KELUAR')
         ORDER BY customer_id`,
      )
      .map(({ id }) => id)

  #openBills = () =>
    this.#house.store.db.select<Bill>(
      "SELECT * FROM bill_invoices WHERE status IN ('ISSUED', 'PART') AND deleted_at IS NULL",
    )

  /** Without its fine. */
  #isCovered = (billId: string) =>
    this.#house.store.db.selectOne<{ isCovered: number }>(
      `SELECT (SELECT coalesce(sum(amount_idr - (alloc_json ->> 'excess')), 0) FROM bill_payments
           WHERE invoice_id = ?1)
         >= (SELECT sum(amount_idr) FROM bill_invoice_lines
           WHERE invoice_id = ?1 AND deleted_at IS NULL AND kind <> 'LATE_FEE') AS isCovered`,
      [billId],
    )!.isCovered === 1

  #bringBookingMoney(customerId: string) {
    const credit = { customerId, amount: 300_000, kind: 'ADJUST', note: 'Tanda jadi' } as const
    postCustomerCredit(this.#house.store.app.store(), credit)
    this.#count('booking money')
  }

  /**
   * All that is due, a part of it, two months at once, or the rent of a bill that is not there yet. Some
   * never bring more than their rent, whatever they are fined.
   */
  #pay(customerId: string) {
    const { below, store } = this.#house
    const { bills, early } = payForm(store.app.store(), { customerId })
    const dueIdr = bills.reduce((sum, bill) => sum + bill.dueIdr, 0)
    if (early && below(6) === 0) {
      this.#take({ invoiceIds: [early.billId], amountIdr: 900_000, isEarly: true })
      this.#count('early rent')
    } else if (dueIdr > 0 && this.#tenants().indexOf(customerId) % 3 === 0) {
      const rents = listKosInvoices(store.app.store(), { ids: bills.map(({ id }) => id) })
      const rentIdr = rents.reduce(
        (sum, { invoice, balanceIdr }) =>
          sum + Math.max(0, balanceIdr - (invoice.late_fee_idr ?? 0)),
        0,
      )
      // They don't bring the next rent twice.
      if (rentIdr === 0 && freeCustomerCredit(store.db, customerId, []) > 0) return
      this.#take({ invoiceIds: bills.map(({ id }) => id), amountIdr: rentIdr || 900_000 })
      this.#count(rentIdr > 0 ? 'rent without fines' : 'rent beside fines')
    } else if (dueIdr > 0) {
      const amountIdr = [dueIdr, dueIdr, dueIdr + 1_000_000, Math.ceil(dueIdr / 2)][below(4)]!
      this.#take({ invoiceIds: bills.map(({ id }) => id), amountIdr })
      this.#count(amountIdr > dueIdr ? 'two months' : 'bills')
    }
  }

  #take = (payment: Omit<BillsPayment, 'method' | 'idempotencyKey'>) =>
    payKosBills(this.#house.store.app.store(), {
      ...payment,
      method: 'TRANSFER',
      idempotencyKey: newId(),
    })

  #cancelLast(customerId: string) {
    const { db, app } = this.#house.store
    const last = db.selectOne<BillPayment>(
      `SELECT p.* FROM bill_payments p JOIN bill_invoices i ON i.id = p.invoice_id
       WHERE i.customer_id = ? AND p.amount_idr > 0 AND p.method = 'TRANSFER' AND i.status <> 'VOID'
         AND p.id NOT IN (SELECT alloc_json ->> 'voids' FROM bill_payments WHERE amount_idr < 0)
       ORDER BY p.at DESC, p.id DESC`,
      [customerId],
    )
    if (!last) return
    voidBillPayment(app.store(), last.id, 'Salah catat')
    this.#cancelled.set(customerId, last)
    this.#count('cancelled')
  }

  #noteAnew(customerId: string) {
    const { amount_idr: amountIdr } = this.#cancelled.get(customerId)!
    const { bills, early } = payForm(this.#house.store.app.store(), { customerId })
    const ids = bills.map(({ id }) => id)
    // Nothing asks for it any more where the bill itself was cancelled as well.
    if (ids.length > 0) this.#take({ invoiceIds: ids, amountIdr })
    else if (early) this.#take({ invoiceIds: [early.billId], amountIdr, isEarly: true })
    else return
    this.#cancelled.delete(customerId)
    this.#count('noted anew')
  }
}
