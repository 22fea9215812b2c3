import {
  customerCreditByRefTypes,
  postCustomerCredit,
} from '../../backoffice/customers/customer-credit'
import { mergedCustomerIds } from '../../backoffice/customers/merged-customers'
import type { LocalDb } from '../../db/local-db'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import type { BillingApp } from '../billing-apps'
import type { BillInvoice, BillPayment } from '../invoices/invoice-rows'

const depositType = ({ heldCreditRefs }: BillingApp) => heldCreditRefs.at(-1) ?? ''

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

/** Whose deposit a payment came from: the movement was written in the same moment. */
function depositThatPaid(
  db: LocalDb,
  refType: string,
  { customer_id }: BillInvoice,
  { at, amount_idr }: BillPayment,
) {
  return db.selectOne<{ ref_id: string }>(
    `SELECT ref_id FROM customer_credits
     WHERE customer_id IN (SELECT value FROM json_each(?)) AND at = ? AND ref_type = ? AND amount = ?
     ORDER BY id LIMIT 1`,
    [JSON.stringify(mergedCustomerIds(db, customer_id)), at, refType, -amount_idr],
  )?.ref_id
}

/** Puts free credit back into the deposit that a cancelled payment was taken from. */
export function returnToDeposit(
  store: StoreService,
  back: {
    app: BillingApp
    invoice: BillInvoice
    payment: BillPayment
    amountIdr: number
    /** Where the payment left no trace of its deposit. */
    otherwise: string | undefined
    at: string
  },
) {
  const { app, invoice, payment, amountIdr, otherwise, at } = back
  const refType = depositType(app)
  const refId = depositThatPaid(store.db, refType, invoice, payment) ?? otherwise
  if (!refId || amountIdr < 1) return
  const move = { customerId: invoice.customer_id, kind: 'ADJUST', at } as const
  const { number } = payment
  const note = `Kembali ke deposit (batal ${number})`
  postCustomerCredit(store, { ...move, amount: -amountIdr, note })
  postCustomerCredit(store, {
    ...move,
    amount: amountIdr,
    note: `Deposit kembali (batal ${number})`,
    refType,
    refId,
  })
}
