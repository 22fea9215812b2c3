import { type BillPayment, listBillPayments } from '../../billing/invoices/invoice-rows'
import { voidedPaymentIds } from '../../billing/invoices/payment-record'
import { type BillPaymentResult, payInvoice } from '../../billing/payments/pay-invoice'
import { withIdsOnce } from '../../db/deeds'
import { withIdsFrom } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { sharedIds } from '../../db/shared-ids'
import { kosEnsureCashShift } from '../../pos/cash/kos-cash'
import { writeAudit } from '../../store/audit'
import { businessToday, businessZone, localDateInZone } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { AppError, notFound } from '../../values/app-error'
import type { Day } from '../../values/days'
import { isText, type JsonObject } from '../../values/json'
import { cleanPublicText } from '../../values/texts'
import '../billing/kos-billing-app'
import { decideLinkRequest, isDecided, jsonMapOrEmpty } from '../link-requests/link-requests'

/** Who looks at the bank account. */
export function requireProofChecker(store: StoreService) {
  store.requirePermission('sales.checkout')
  if (store.hasPermission('services.manage') || store.hasPermission('settings.manage')) return
  throw new AppError('FORBIDDEN', 'Hanya Pemilik atau Pengelola yang mengecek bukti transfer')
}

const paymentOf = (db: LocalDb, requestId: string) =>
  findRow(db, 'bill_payments', sharedIds.linkProof(requestId))

function openProof(db: LocalDb, requestId: string): JsonObject {
  const request = findRow(db, 'kos_link_requests', requestId)
  if (request?.kind !== 'BUKTI') throw notFound('Bukti transfer')
  const proof = jsonMapOrEmpty(request.payload_json)
  if (isDecided(proof)) throw new AppError('ALREADY_DECIDED', 'Bukti ini sudah diputuskan')
  return proof
}

/** From this day on the money counts, at the latest from today. */
export function sentOn(db: LocalDb, requestId: string): Day {
  const today = businessToday(db)
  const at = findRow(db, 'kos_link_requests', requestId)?.at
  const day = at ? localDateInZone(new Date(at), businessZone(db)) : today
  return [day, today].sort()[0]!
}

/** The money has arrived: `amountIdr` of it, whatever the tenant wrote. */
export function acceptTransferProof(
  store: StoreService,
  requestId: string,
  amountIdr: number,
): BillPaymentResult {
  const { db } = store
  requireProofChecker(store)
  return db.transaction(() => {
    const { invoiceId } = openProof(db, requestId)
    const invoice = isText(invoiceId) ? invoiceId : ''
    const isPaid = paymentOf(db, requestId) !== undefined
    const problem = isPaid ? null : unpayableText(db, invoice)
    if (problem) throw new AppError('INVALID', problem)
    kosEnsureCashShift(store)
    // The ids of the payment follow from it, whichever phones accept the proof.
    const idempotencyKey = `kos-proof|${requestId}`
    const pay = () =>
      payInvoice(store, {
        invoiceId: invoice,
        amountIdr,
        method: 'TRANSFER',
        idempotencyKey,
        day: businessToday(db),
        sentOn: sentOn(db, requestId),
        proofId: requestId,
        reason: 'Bukti transfer dari tautan penghuni',
      })
    const paid = isPaid ? withIdsFrom(idempotencyKey, pay) : withIdsOnce(db, idempotencyKey, pay)
    // Another phone may have booked it already, with what its owner saw.
    const amount = paid.appliedIdr + paid.excessIdr
    decideLinkRequest(store, requestId, { decision: 'ACCEPTED', amount })
    writeAudit(store, 'KOS_PROOF_ACCEPT', 'kos_link_requests', requestId, { amount, invoice })
    return paid
  })
}

/** Why no money can be booked for the bill of a proof; null: it can. */
export function unpayableText(db: LocalDb, invoiceId: string): string | null {
  const invoice = findRow(db, 'bill_invoices', invoiceId)
  if (!invoice) return 'Tagihan ini belum ada di HP ini. Sinkronkan dulu'
  if (invoice.status === 'VOID' || invoice.deleted_at) return 'Tagihan ini sudah dibatalkan'
  return invoice.status === 'PAID' ? 'Tagihan ini sudah lunas' : null
}

/** The tenant reads the reason on the web page of the lease. */
export function rejectTransferProof(store: StoreService, requestId: string, typed: string) {
  const { db } = store
  requireProofChecker(store)
  const reason = cleanPublicText(typed, typed.length) ?? ''
  if (reason.length < 3) {
    const message = 'Tulis alasan singkat, contoh: belum masuk di mutasi'
    throw new AppError('INVALID', message).at('reason')
  }
  db.transaction(() => {
    openProof(db, requestId)
    decideLinkRequest(store, requestId, { decision: 'REJECTED', reason: reason.slice(0, 120) })
    writeAudit(store, 'KOS_PROOF_REJECT', 'kos_link_requests', requestId, null, { note: reason })
  })
}

/**
 * One phone booked a proof that another one refused. The money stays, and the tenant is told so: each
 * phone writes what follows from the payment alone, and all of them write the same.
 */
export function followAcceptedProofs(db: LocalDb) {
  db.transaction(() => {
    const refused = db.select<Row<'kos_link_requests'>>(
      `SELECT * FROM kos_link_requests WHERE kind = 'BUKTI'
         AND iif(json_valid(payload_json), payload_json ->> 'decision', '') = 'REJECTED'`,
    )
    for (const request of refused) {
      const payment = paymentOf(db, request.id)
      if (!payment || isCancelled(db, payment)) continue
      const { reason: _reason, ...sent } = jsonMapOrEmpty(request.payload_json)
      const { amount_idr: amount, at: decided_at, confirmed_by: decided_by } = payment
      const told = { ...sent, decision: 'ACCEPTED', amount, decided_at, decided_by }
      changeRow(db, 'kos_link_requests', request, { payload_json: JSON.stringify(told) })
    }
  })
}

const isCancelled = (db: LocalDb, { id, invoice_id }: BillPayment) =>
  voidedPaymentIds(listBillPayments(db, invoice_id)).has(id)
