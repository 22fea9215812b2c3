/*
 * Describes two random operations on what a customer owes or has to their credit: paying off debt,
 * and handing credit back. Each plan picks a fitting customer, predicts in `moves` how the pots
 * change, and names in `refused` the error to expect from the call in `run`. When nobody fits, a
 * plan returns undefined.
 */
import { paymentMethodByCode } from '../../src/billing/payments/payment-methods'
import { payBackBalance, takeDebt } from '../../src/kos/tenants/tenant-balance'
import { creditOf, headOf } from './credit'
import { anyCustomerId, type House, type Operation, type Plan } from './house'
import { forbidden, leasesOf, noDrawer } from './leases'
import { add } from './recount'

/**
 * Looks up the head once and compares heads, so records merged into one customer count as the same
 * person; a row without customer never matches.
 */
const isPerson = (house: House, customerId: string) => {
  const head = headOf(house, customerId)
  return (row: { customer_id: string | null }) =>
    row.customer_id !== null && headOf(house, row.customer_id) === head
}

const owedFor = (house: House, customerId: string) =>
  house.db
    .select<{ customer_id: string | null; left: number }>(
      "SELECT customer_id, amount - paid_amount AS left FROM receivables WHERE status = 'OPEN'",
    )
    .filter(isPerson(house, customerId))
    .reduce((sum, { left }) => sum + left, 0)

const hasLease = (house: House, customerId: string) =>
  leasesOf(house, ['DIPESAN', 'AKTIF', 'AKAN_KELUAR']).some(isPerson(house, customerId))

/** Most people are asked for once they have left. */
function somebody(house: House, isWanted: (customerId: string) => boolean) {
  // Ten draws, possibly with repeats; if none is wanted the plan gives up, even though a fitting
  // customer may exist.
  const ids = Array.from({ length: 10 }, () => anyCustomerId(house))
  return ids.find(isWanted)
}

const debtTaken: Operation = {
  name: 'debt taken',
  weight: 25,
  hasOwnMoment: true,
  plan(house) {
    const { random, accounts, app } = house
    const customerId = somebody(house, (id) => owedFor(house, id) > 0)
    if (!customerId) return undefined
    const owed = owedFor(house, customerId)
    const mayChoose = app.store().hasPermission('services.manage')
    const method = random.oneOf(
      mayChoose ? ['CASH', 'CASH', 'TRANSFER', 'QRIS', 'SALDO'] : ['CASH'],
    )
    const isCredit = method === 'SALDO'
    // While a lease runs its deposit is not spent here.
    if (isCredit && hasLease(house, customerId)) return undefined
    // The whole debt, a part of it, or one too much: with 50,000 owed, 50,001 must be refused as
    // INVALID.
    const amountIdr = random.oneOf([owed, random.from(1, owed), owed + 1])
    const request = { amountIdr, method, shownIdr: owed }

    // The debt falls by the same amount that credit loses or an account gains. Cash moves the
    // drawer as well as its account.
    const moves: Plan['moves'] = { debt: -amountIdr }
    if (isCredit) add(moves, `credit ${headOf(house, customerId)}`, -amountIdr)
    else add(moves, `account ${accounts[paymentMethodByCode(method)]}`, amountIdr)
    if (method === 'CASH') add(moves, 'drawer', amountIdr)
    // The order of the tests decides which error is expected. Paying 50,001 of 50,000 from a
    // credit of 20,000 gives INVALID, because the amount is checked before the credit; paying
    // 50,000 gives INSUFFICIENT_CREDIT.
    return {
      run: (store) => takeDebt(store, customerId, request),
      moves,
      refused:
        forbidden(house, 'services.operate', 'sales.checkout') ??
        (amountIdr > owed
          ? 'INVALID'
          : isCredit && creditOf(house, customerId) < amountIdr
            ? 'INSUFFICIENT_CREDIT'
            : noDrawer(house, amountIdr, method)),
    }
  },
}

const balanceReturned: Operation = {
  name: 'balance returned',
  weight: 25,
  plan(house) {
    const { random, accounts, db } = house
    // Customers with a lease are passed over here, while those with open debts or bills are let
    // through to provoke INVALID.
    const customerId = somebody(house, (id) => creditOf(house, id) > 0 && !hasLease(house, id))
    if (!customerId) return undefined
    const amount = creditOf(house, customerId)
    const hasBill = db
      .select<{ customer_id: string }>(
        "SELECT customer_id FROM bill_invoices WHERE status IN ('ISSUED', 'PART')",
      )
      .some(isPerson(house, customerId))
    const isOwed = hasBill || owedFor(house, customerId) > 0
    const method = random.oneOf(['CASH', 'CASH', 'TRANSFER', 'QRIS'])

    const moves: Plan['moves'] = {}
    // The whole credit leaves at once, from the method's account and, for cash, from the drawer.
    add(moves, `credit ${headOf(house, customerId)}`, -amount)
    add(moves, `account ${accounts[paymentMethodByCode(method)]}`, -amount)
    if (method === 'CASH') add(moves, 'drawer', -amount)
    return {
      run: (store) => payBackBalance(store, customerId, { method, shownIdr: amount }),
      moves,
      refused:
        forbidden(house, 'services.manage', 'sales.checkout') ??
        (isOwed ? 'INVALID' : noDrawer(house, amount, method)),
    }
  },
}

export const balanceOperations = [debtTaken, balanceReturned]
