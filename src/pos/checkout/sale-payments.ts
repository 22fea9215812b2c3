/*
 * Checks the payments offered for a sale, then writes them and books their money. checkedPayments
 * only reads and throws, so it can run before anything is written. takePayments expects the list
 * it returns, together with the posted sale and the split that holds the change. Each payment
 * becomes a row, what the store keeps of it goes to an account if its method has one, and store
 * credit is taken from the customer in one sum.
 */
import { insertAccountTransaction } from '../../backoffice/accounts/account-transactions'
import {
  customerCreditBalance,
  insufficientCredit,
  postCustomerCredit,
} from '../../backoffice/customers/customer-credit'
import { newId, withIdsOfPart } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow } from '../../db/rows'
import { readSettingObject } from '../../store/settings'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { paymentAccountIdForMethod } from '../cash/payment-accounts'
import type { PostedSale } from '../effects/sale-effects'
import { amountOf, type PaymentSplit, type SalePaymentInput } from './payment-split'

const isCredit = ({ method }: SalePaymentInput) => method === 'STORE_CREDIT'

/** The payments of a sale, without empty ones; refuses what could not be taken. */
export function checkedPayments(
  db: LocalDb,
  customerId: string | null,
  offered: readonly SalePaymentInput[],
  total: number,
) {
  // One fraction, NaN or number too large to add exactly refuses the whole list.
  if (!offered.every(({ amount }) => Number.isSafeInteger(amount))) {
    throw new AppError('INVALID', 'Nominal pembayaran tidak valid')
  }
  const payments = offered.filter(({ amount }) => amount > 0)
  // Change comes off cash alone, so the other methods together may reach the total but not pass
  // it.
  if (amountOf(payments.filter(({ method }) => method !== 'CASH')) > total) {
    throw new AppError('INVALID', 'Pembayaran non-tunai tidak boleh melebihi total belanja')
  }
  // Summed first: two credit payments of 30,000 need a balance of 60,000 and can't each pass
  // alone.
  const credit = amountOf(payments.filter(isCredit))
  if (credit > 0) {
    if (!customerId) {
      throw new AppError('INVALID', 'Pilih pelanggan untuk membayar dengan saldo pelanggan')
    }
    const balance = customerCreditBalance(db, customerId)
    if (balance < credit) throw insufficientCredit(balance)
  }
  return payments
}

/** These move no money of the store's accounts. */
const methodsWithoutAccount = ['STORE_CREDIT', 'GIFT_CARD']

/** Writes the payments and books them; the change comes off the cash in their order. */
export function takePayments(
  store: StoreService,
  sale: PostedSale,
  shiftId: string | null,
  payments: readonly SalePaymentInput[],
  split: PaymentSplit,
) {
  const { db, session } = store
  const { id: saleId, number, at } = sale
  // Only an explicit false confirms payments at once; a missing setting leaves them PENDING.
  const isSeen = readSettingObject(db, 'payments').requireVerification === false
  // Runs down as cash absorbs it. With a change of 30,000 and cash payments of 20,000 and 50,000,
  // the first books nothing and the second books 40,000, while both rows keep the full amount.
  let change = split.change
  const ids = withIdsOfPart('payments', () => payments.map(newId))
  for (const [index, { method, amount }] of payments.entries()) {
    const hasAccount = !methodsWithoutAccount.includes(method)
    insertRow(db, 'payments', {
      id: ids[index]!,
      sale_id: saleId,
      shift_id: shiftId,
      at,
      method,
      amount,
      created_at: at,
      ...(hasAccount && method !== 'CASH' && verification(isSeen, session.userId, at)),
    })
    const givenBack = method === 'CASH' ? Math.min(change, amount) : 0
    change -= givenBack
    if (!hasAccount || amount === givenBack) continue
    insertAccountTransaction(db, {
      accountId: paymentAccountIdForMethod(db, method),
      amount: amount - givenBack,
      at,
      direction: 'IN',
      category: 'SALE',
      note: `${number} (${method})`,
      refType: 'sale',
      refId: saleId,
      userId: session.userId,
    })
  }
  const credit = amountOf(payments.filter(isCredit))
  if (credit > 0 && sale.customerId) {
    postCustomerCredit(store, {
      customerId: sale.customerId,
      amount: -credit,
      kind: 'PAYMENT',
      note: `Pembayaran ${number}`,
      refType: 'sale',
      refId: saleId,
      at,
    })
  }
}

const verification = (isSeen: boolean, userId: string, at: string) =>
  isSeen
    ? {
        verification_status: 'VERIFIED',
        verified_by: userId,
        verified_at: at,
        verify_note: 'Dikonfirmasi kasir saat transaksi',
      }
    : { verification_status: 'PENDING' }
