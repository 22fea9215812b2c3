/*
 * Moves a customer's money between held deposit credit and free credit, each time by two postings
 * of opposite sign, so that the two add up to zero. The deposit's half carries its ref type and
 * ref id, the free half neither. Spending checks the balances and throws before it posts anything.
 */
import {
  customerCreditByRefTypes,
  postCustomerCredit,
} from '../../backoffice/customers/customer-credit'
import type { LocalDb } from '../../db/local-db'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import type { BillingApp } from '../billing-apps'
import type { BillInvoice, BillPayment } from '../invoices/invoice-rows'
import { loadBillSchedule } from '../terms/schedules'

/**
 * The order of heldCreditRefs matters: its last entry is the type under which deposits are both
 * spent and returned.
 */
const depositType = ({ heldCreditRefs }: BillingApp) => heldCreditRefs.at(-1) ?? ''

/**
 * Amounts are signed, so what was spent earlier is already off: 500 held and -200 spent leave 300.
 */
const heldFor = (db: LocalDb, refType: string, refId: string) =>
  db.selectOne<{ sum: number }>(
    `SELECT coalesce(sum(amount), 0) AS sum FROM customer_credits
     WHERE ref_type = ? AND ref_id = ?`,
    [refType, refId],
  )?.sum ?? 0

/** Makes deposit money free credit, out of the first of the deposits that holds enough. */
export function spendDeposit(
  store: StoreService,
  use: {
    app: BillingApp
    invoice: BillInvoice
    refIds: readonly string[]
    amountIdr: number
    at: string
  },
) {
  const { app, invoice, refIds, amountIdr, at } = use
  const { db } = store
  const { customer_id: customerId, number } = invoice
  const refType = depositType(app)
  const refuse = (message: string) => new AppError('INSUFFICIENT_CREDIT', message)
  if (customerCreditByRefTypes(db, customerId, [refType]) < amountIdr) {
    throw refuse('Uang jaminan penghuni tidak cukup')
  }
  // One deposit must cover the whole amount: of 300 and 400, the second pays 350, but 500 is
  // refused.
  const refId = refIds.find((id) => heldFor(db, refType, id) >= amountIdr)
  if (!refId) throw refuse('Uang jaminan kontrak ini tidak cukup')
  const move = { customerId, kind: 'ADJUST', at } as const
  postCustomerCredit(store, {
    ...move,
    amount: -amountIdr,
    note: `Deposit dipakai untuk ${number}`,
    refType,
    refId,
  })
  postCustomerCredit(store, { ...move, amount: amountIdr, note: `Dari deposit untuk ${number}` })
}

/**
 * Puts free credit back into the deposit that a cancelled payment was taken from: it may have moved on
 * with a renewal since.
 */
export function returnToDeposit(
  store: StoreService,
  back: {
    app: BillingApp
    invoice: BillInvoice
    payment: BillPayment
    amountIdr: number
    at: string
  },
) {
  const { app, invoice, payment, amountIdr, at } = back
  const schedule = loadBillSchedule(store.db, invoice.schedule_id)
  const refId = app.depositRefIds(store.db, schedule).at(-1)
  // With no deposit to go back to, the money stays free credit.
  if (!refId || amountIdr < 1) return
  const move = { customerId: invoice.customer_id, kind: 'ADJUST', at } as const
  const { number } = payment
  const note = `Kembali ke deposit (batal ${number})`
  // No balance is checked here, unlike in spendDeposit: the caller passes what is free credit by
  // now.
  postCustomerCredit(store, { ...move, amount: -amountIdr, note })
  postCustomerCredit(store, {
    ...move,
    amount: amountIdr,
    note: `Deposit kembali (batal ${number})`,
    refType: depositType(app),
    refId,
  })
}
