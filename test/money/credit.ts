/*
 * Plans postings to a customer's credit and finds credit that lies unused. Customers can be
 * merged, so balances and moves go by the record that `headOf` gives, and `creditOf` adds up the
 * rows of all records behind it. `idleCredit` is a check by itself: it sets the free credit of
 * each payer against their open bills.
 */
import { postCustomerCredit } from '../../src/backoffice/customers/customer-credit'
import { type KosInvoiceRow, listKosInvoices } from '../../src/kos/billing/kos-invoices'
import { freeKosCredit } from '../../src/kos/billing/payments/pay-methods'
import { businessToday } from '../../src/store/business-zone'
import { groupBy } from '../../src/values/group-by'
import { isCancelledOn } from '../bills'
import { lacksOnlyFine, leastRentBesideFines, withRentOfTomorrow } from '../next-rent'
import { anyCustomerId, type House, type Operation } from './house'

/** The record that stands for a customer since they were merged. */
export const headOf = ({ db }: House, customerId: string) =>
  db.selectOne<{ head: string }>(
    'SELECT coalesce(merged_into, id) AS head FROM customers WHERE id = ?',
    [customerId],
  )!.head

/**
 * Any record of a merged customer gives the same sum, as the head is looked up first. Only one
 * step of `merged_into` is followed, so each record has to point straight at its head. No rows
 * give 0; an unknown customer throws in `headOf`.
 */
export const creditOf = (house: House, customerId: string) =>
  house.db.selectOne<{ sum: number }>(
    `SELECT coalesce(sum(amount), 0) AS sum FROM customer_credits
     WHERE customer_id IN (SELECT id FROM customers WHERE coalesce(merged_into, id) = ?)`,
    [headOf(house, customerId)],
  )!.sum

/**
 * Tenants whose money lies beside what they owe, though it wasn't today that a payment was cancelled and it
 * isn't the rent of tomorrow or of the next bill beside a fine.
 */
export function idleCredit(house: House) {
  const { app, db } = house
  const today = businessToday(db)
  const payerOf = ({ invoice }: KosInvoiceRow) => headOf(house, invoice.customer_id)
  const unpaid = listKosInvoices(app.store(), { statuses: ['ISSUED', 'PART'] })
  const open = unpaid.filter(({ invoice }) => !isCancelledOn({ db }, invoice.id, today))
  const rentOfTomorrow = withRentOfTomorrow(unpaid, open, payerOf)
  return [...groupBy(open, payerOf)]
    .filter(([id, bills]) => {
      const creditIdr = freeKosCredit(db, id)
      // Asked only when there is credit at all. A single bill that lacks more than its fine is
      // enough to make the credit idle.
      const isForNext = () =>
        bills.every(lacksOnlyFine) &&
        (rentOfTomorrow.has(id) || creditIdr >= leastRentBesideFines(house, id))
      return creditIdr > 0 && !isForNext()
    })
    .map(([id]) => id)
}

const credit: Operation = {
  name: 'credit in or out',
  weight: 30,
  plan(house) {
    const { random } = house
    const customerId = anyCustomerId(house)
    const balance = creditOf(house, customerId)
    // With a balance of 70,000 the choices include -70,000, which empties it, -70,001, which is
    // refused, and 0.5, which isn't a whole amount.
    const amount = random.oneOf([random.from(1, 3_000_000), -balance, -balance - 1, 0.5])
    // An empty balance can turn up as an amount of zero, and then there is nothing to post.
    if (amount === 0) return undefined
    return {
      run: (store) => postCustomerCredit(store, { customerId, amount, kind: 'ADJUST', note: null }),
      moves: { [`credit ${headOf(house, customerId)}`]: amount },
      refused:
        (amount % 1 !== 0 && 'INVALID') ||
        (balance + amount < 0 && 'INSUFFICIENT_CREDIT') ||
        undefined,
    }
  },
}

export const creditOperations = [credit]
