/*
 * Finds payments whose excess became credit without a booking in the accounts, and lets the owner
 * settle each one once. listOldOverpayments decides what is open: the summary adds up its rows,
 * the owner's page shows them, and resolveOldOverpayment looks there again before it changes
 * anything. A settled payment drops out because the choice is kept in its alloc_json as excessFix.
 */
import type { BillPayment } from '../../../billing/invoices/invoice-rows'
import {
  creditedExcess,
  isCancelled,
  parseAllocJson,
} from '../../../billing/invoices/payment-record'
import { postKosPaymentExcess } from '../../../billing/payments/payment-excess'
import { withIdsLike } from '../../../db/ids'
import type { LocalDb } from '../../../db/local-db'
import { changeRowInPlace, findRow } from '../../../db/rows'
import { writeAudit } from '../../../store/audit'
import type { StoreService } from '../../../store/store-service'
import { AppError } from '../../../values/app-error'
import { rupiahText } from '../../../values/money'

/** What a tenant paid too much and has as credit, though no account ever got the money. */
export interface OldOverpayment {
  paymentId: string
  number: string
  tenantName: string
  at: string
  method: string
  /**
   * Above 0 for each entry of the list, which drops the rest after reading the credited part from
   * alloc_json.
   */
  excessIdr: number
}

/** KAS: the money goes into the accounts now. SETOR: it was counted when cash was handed over. */
export type OverpaymentChoice = 'KAS' | 'SETOR'

/** Few of all payments have an excess: an index knows them. */
export const listOldOverpayments = (db: LocalDb): OldOverpayment[] =>
  db
    .select<BillPayment & { tenant: string | null }>(
      `SELECT p.*, c.name AS tenant FROM bill_payments p
       JOIN bill_invoices i ON i.id = p.invoice_id LEFT JOIN customers c ON c.id = i.customer_id
       WHERE iif(json_valid(p.alloc_json), p.alloc_json ->> 'excess', 0) > 0
         AND i.app = 'KOS' AND p.deleted_at IS NULL AND p.amount_idr > 0
         AND p.method NOT IN ('SALDO', 'DEPOSIT')
         AND NOT EXISTS (SELECT 1 FROM account_transactions
           WHERE ref_type = 'kos_titipan' AND ref_id = p.id)
         AND NOT ${isCancelled('p')}
       ORDER BY p.at, p.id`,
    )
    .filter((payment) => parseAllocJson(payment).excessFix === undefined)
    .map((payment) => ({
      paymentId: payment.id,
      number: payment.number,
      tenantName: payment.tenant || '-',
      at: payment.at,
      method: payment.method,
      excessIdr: creditedExcess(parseAllocJson(payment)),
    }))
    .filter(({ excessIdr }) => excessIdr > 0)

/** For the card that leads to them; null: nothing to decide, or not for this person. */
export function oldOverpaymentSummary({ db, session }: StoreService): string | null {
  // Anyone but the owner gets an empty list without a query, and so null instead of the error that
  // requireOwner would throw.
  const open = session.systemRole === 'OWNER' ? listOldOverpayments(db) : []
  if (open.length === 0) return null
  const total = open.reduce((sum, { excessIdr }) => sum + excessIdr, 0)
  return `${open.length} kelebihan bayar lama belum masuk kas (total ${rupiahText(total)})`
}

/**
 * The check, the booking, the mark and the audit entry share one transaction, so a failure in one
 * of them leaves the payment open to be decided again.
 */
export function resolveOldOverpayment(
  store: StoreService,
  paymentId: string,
  choice: OverpaymentChoice,
) {
  const { db } = store
  requireOwner(store)
  db.transaction(() => {
    // Looked up inside the transaction and not taken from the caller: a payment that was settled
    // or cancelled since the page was drawn is no longer found and ends in the error below.
    const open = listOldOverpayments(db).find((overpayment) => overpayment.paymentId === paymentId)
    // The entry of the list lacks sale_id and alloc_json, which are needed further down, so the
    // whole row is read too.
    const payment = findRow(db, 'bill_payments', paymentId)
    if (!open || !payment) {
      throw new AppError('INVALID', 'Kelebihan bayar ini sudah diputuskan')
    }
    const { number, excessIdr: excess } = open
    // SETOR books nothing. The mark and the audit entry are all it leaves.
    if (choice === 'KAS') {
      withIdsLike(payment.sale_id, `excess-fix|${paymentId}`, () =>
        postKosPaymentExcess(store, payment, excess, { isOld: true }),
      )
    }
    // The spread keeps what alloc_json held before, such as the excess of 200,000, and adds the
    // choice. Without excessFix a payment settled with SETOR would be listed again, as it has no
    // booking to exclude it.
    const alloc = { ...parseAllocJson(payment), excessFix: choice }
    changeRowInPlace(db, 'bill_payments', payment, { alloc_json: JSON.stringify(alloc) })
    writeAudit(store, 'KOS_TITIPAN_FIX', 'bill_payments', paymentId, { number, excess, choice })
  })
}

function requireOwner({ session }: StoreService) {
  if (session.systemRole !== 'OWNER') {
    throw new AppError('FORBIDDEN', 'Hanya Pemilik yang bisa memutuskan kelebihan bayar lama')
  }
}

/** For the page on which the owner decides. */
export function oldOverpayments(store: StoreService): OldOverpayment[] {
  requireOwner(store)
  return listOldOverpayments(store.db)
}
