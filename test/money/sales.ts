/*
 * Plans sales with random lines and payments, both good ones and ones that must be refused. The
 * lines come with the total they should reach, the payments are cut from that total, and the moves
 * follow from the payments. Both kinds pass through one helper, which adds the key, the check for
 * a drawer and the transaction.
 */
import { newId } from '../../src/db/ids'
import { autoCashOn, kosEnsureCashShift } from '../../src/pos/cash/kos-cash'
import type { SalePaymentInput } from '../../src/pos/checkout/payment-split'
import { type SaleRequest, saleFromLines } from '../../src/pos/checkout/sale-from-lines'
import type { SaleLineInput } from '../../src/pos/prices/priced-cart'
import { creditOf, headOf } from './credit'
import {
  anyCustomerId,
  type House,
  type Operation,
  openShiftIdOf,
  type Plan,
  personOf,
  ROUNDING_UNIT,
} from './house'
import { add } from './recount'

/** The refusal that comes before any other while a person has no drawer for cash. */
export const withoutShift = (house: House, code = 'SHIFT_REQUIRED') =>
  autoCashOn(house.db) || openShiftIdOf(house, personOf(house)) ? undefined : code

const roundHalfUp = (value: number) => Math.floor(value + 0.5)

/** Agreed prices for rent and the like, and services as they are listed. */
function someLines({ random, rentId, services }: House) {
  const lines: SaleLineInput[] = []
  let [fixed, listed] = [0, 0]
  for (let index = random.from(1, 3); index > 0; index--) {
    const qtyMilli = random.oneOf([1000, 1000, 3000, random.from(1, 5000)])
    if (random.percent(30)) {
      const { id: variantId, price } = random.oneOf(services)
      lines.push({ key: `${index}`, variantId, qtyMilli })
      // Quantities are in thousandths: 1,500 at a price of 15,000 makes 22,500.
      listed += roundHalfUp((price * qtyMilli) / 1000)
    } else {
      const unitPriceOverride = random.oneOf([1_250_300, 35_000, random.from(0, 2_000_000)])
      lines.push({ key: `${index}`, variantId: rentId, qtyMilli, unitPriceOverride })
      fixed += roundHalfUp((unitPriceOverride * qtyMilli) / 1000)
    }
  }
  // Only the listed part is rounded to the unit, once over its sum; agreed prices stay exact.
  return { lines, total: fixed + ROUNDING_UNIT * roundHalfUp(listed / ROUNDING_UNIT) }
}

const methods = ['CASH', 'CASH', 'TRANSFER', 'QRIS_STATIC', 'CARD', 'EWALLET', 'GIFT_CARD']

function somePayments({ random }: House, amount: number, credit: number): SalePaymentInput[] {
  const payments: SalePaymentInput[] = []
  let rest = amount
  if (credit > 0 && random.percent(50)) {
    // Never more than the credit or the rest. The + 1 keeps the range from being empty when the
    // rest is 0.
    payments.push({
      method: 'STORE_CREDIT',
      amount: Math.min(credit, random.from(1, rest + 1), rest),
    })
    rest -= payments[0]!.amount
  }
  while (rest > 0) {
    // Each part is at least 1, so the loop ends with the parts adding up to the amount. The same
    // method may come up more than once.
    const part = random.percent(60) ? rest : random.from(1, rest)
    payments.push({ method: random.oneOf(methods), amount: part })
    rest -= part
  }
  return payments
}

function salePlan(
  house: House,
  request: Omit<SaleRequest, 'idempotencyKey' | 'note'>,
  outcome: Pick<Plan, 'moves' | 'refused'>,
): Plan {
  // The key is made once for the plan, so a repeat sends the very same request.
  const full = { ...request, idempotencyKey: newId(), note: null }
  const again: Plan['again'] = (store) => saleFromLines(store, full).saleId
  return {
    ...outcome,
    refused: withoutShift(house) ?? outcome.refused,
    // As whoever takes money does it.
    run: (store) =>
      store.db.transaction(() => {
        // Only the first run opens a drawer where one is needed; the repeat just sends the sale.
        kosEnsureCashShift(store)
        return again(store)
      }),
    again,
  }
}

const sale: Operation = {
  name: 'sale',
  weight: 120,
  plan(house) {
    const { random } = house
    const { lines, total } = someLines(house)
    const customerId = random.percent(60) ? anyCustomerId(house) : null
    const allowPartial = customerId !== null && random.percent(40)
    // A partial sale may be paid with nothing at all, and the rest becomes debt.
    const paid = allowPartial ? random.oneOf([0, random.from(0, total)]) : total
    const payments = somePayments(house, paid, customerId ? creditOf(house, customerId) : 0)

    // The moves are summed before cash is raised below, because that changes the same payment
    // object that goes into the request.
    const moves: Plan['moves'] = {}
    add(moves, 'debt', total - paid)
    for (const { method, amount } of payments) {
      const account = house.accounts[method]
      if (account) add(moves, `account ${account}`, amount)
      if (method === 'CASH') add(moves, 'drawer', amount)
      if (method === 'STORE_CREDIT') add(moves, `credit ${headOf(house, customerId!)}`, -amount)
    }
    // Extra cash is added only to a sale paid in full; in a partial one it would pay off debt
    // instead of coming back as change.
    const cash = payments.findLast(({ method }) => method === 'CASH')
    // The change goes back at once, so it moves nothing.
    if (cash && paid === total && random.percent(40)) cash.amount += random.from(1, 100_000)
    return salePlan(house, { customerId, lines, payments, allowPartial }, { moves })
  },
}

const refusedSale: Operation = {
  name: 'sale that is not paid as it should be',
  plan(house) {
    const { random } = house
    const { lines, total } = someLines(house)
    const customerId = anyCustomerId(house)
    const [refused, request] = random.oneOf<
      [string, Omit<SaleRequest, 'idempotencyKey' | 'note' | 'lines'>]
    >([
      ['INVALID', { customerId, payments: [{ method: 'TRANSFER', amount: total + 1 }] }],
      ['PAYMENT_INSUFFICIENT', { customerId, payments: [{ method: 'CASH', amount: total - 1 }] }],
      ['INVALID', { customerId: null, payments: [], allowPartial: true }],
      [
        'INSUFFICIENT_CREDIT',
        {
          customerId,
          payments: [{ method: 'STORE_CREDIT', amount: creditOf(house, customerId) + 1 }],
        },
      ],
    ])
    // Where the credit would pay for more than the sale, that is what is wrong with it.
    const isTooMuch = refused === 'INSUFFICIENT_CREDIT' && request.payments[0]!.amount > total
    // A total of 0 could not be underpaid: one less would be a negative payment.
    if (total === 0) return undefined
    // With a credit of 60,000 and a total of 50,000 the payment of 60,001 is 'INVALID'; with a
    // credit of 20,000 the 20,001 is 'INSUFFICIENT_CREDIT'.
    return salePlan(house, { lines, ...request }, { refused: isTooMuch ? 'INVALID' : refused })
  },
}

export const saleOperations = [sale, refusedSale]
