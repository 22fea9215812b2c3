/*
 * Prepares transfer proofs for the screens, as a list and as a single page. Both first require
 * somebody who may check proofs, then read the same inbox of waiting ones, so a decided proof
 * leaves the list and its page together. The page adds what the decision needs: the sum due, the
 * point from which money counts as next rent, the files, and any problem that keeps the bill from
 * being paid.
 */
import { nextRentFrom } from '../../billing/payments/next-rent'
import type { LocalDb } from '../../db/local-db'
import { findRow } from '../../db/rows'
import type { StoreService } from '../../store/store-service'
import { dateTimeShortText } from '../../values/days'
import { isText } from '../../values/json'
import { rupiahText } from '../../values/money'
import { listKosInvoices } from '../billing/kos-invoices'
import { linkRequestFileIds } from '../link-requests/link-requests'
import { type LinkRequestRow, listLinkInbox } from './link-inbox'
import { requireProofChecker, sentOn, unpayableText } from './transfer-proofs'

/** Those that wait, the oldest first. */
export function transferProofList(store: StoreService) {
  requireProofChecker(store)
  return listLinkInbox(store.db, true).map((proof) => {
    const { request, unitCode, tenantName, invoiceNumber } = proof
    const bill = `tagihan ${invoiceNumber ?? '-'}`
    return {
      id: request.id,
      title: titleOf(unitCode, request.typed_name || tenantName),
      details: [rupiahText(writtenAmount(proof)), bill, dateTimeShortText(request.at)].join(' · '),
    }
  })
}

export type TransferProof = NonNullable<ReturnType<typeof transferProofPage>>

/** null: somebody has decided about it. */
export function transferProofPage(store: StoreService, requestId: string) {
  requireProofChecker(store)
  const { db } = store
  const proof = listLinkInbox(db, true).find(({ request }) => request.id === requestId)
  if (!proof) return null
  const { request, details, unitCode, tenantName, invoiceNumber } = proof
  // The details come from the request's payload, so their types are checked before use. Anything
  // but text becomes an empty id.
  const invoiceId = isText(details.invoiceId) ? details.invoiceId : ''
  const problem = unpayableText(db, invoiceId)
  // The bill is worked out as of the day on which the proof was sent, so days of waiting for a
  // check add no fine. With a problem there is no bill, and the sum due below is 0.
  const [bill] = problem ? [] : listKosInvoices(store, { ids: [invoiceId] }, sentOn(db, requestId))
  const amountIdr = writtenAmount(proof)
  // Includes the fine that isn't on the bill yet: a balance of 1,000,000 with 50,000 pending makes
  // 1,050,000.
  const dueIdr = bill ? bill.balanceIdr + bill.pendingLateFeeIdr : 0
  return {
    id: requestId,
    title: titleOf(unitCode, tenantName),
    sent: ['Dikirim', request.typed_name, '·', dateTimeShortText(request.at)]
      .filter(Boolean)
      .join(' '),
    bill: `Tagihan ${invoiceNumber ?? '-'} · ditulis ${rupiahText(amountIdr)}`,
    note: isText(details.note) ? details.note : null,
    amountIdr,
    problem: problem && adviceOn(db, invoiceId, problem),
    dueIdr,
    /** From this sum on it is rent for the next bill, and leaves the old fine open. */
    nextRentFromIdr: bill ? nextRentFrom(db, bill.invoice) : Number.POSITIVE_INFINITY,
    open: bill && `Sisa tagihan ${rupiahText(dueIdr)}`,
    fileIds: [...new Set(linkRequestFileIds(db, requestId))],
  }
}

/** A bill that is still on its way here can be paid once it has come. */
const adviceOn = (db: LocalDb, invoiceId: string, problem: string) =>
  findRow(db, 'bill_invoices', invoiceId)
    ? `${problem}. Bila uangnya memang masuk, catat di tagihan lain penghuni ini, lalu tolak bukti ini dengan alasannya.`
    : `${problem}.`

/**
 * A missing unit shows as a dash, while a missing name is dropped together with its dot.
 */
const titleOf = (unitCode: string | null, name: string | null) =>
  [unitCode ?? '-', name].filter(Boolean).join(' · ')

/** What the tenant says was sent, in whole rupiah. */
function writtenAmount({ details: { amount } }: LinkRequestRow) {
  // Fractions are cut off, not rounded: 1050000.7 gives 1050000. Text that is no number, a
  // negative sum or one beyond the safe integers gives 0.
  const written = Math.trunc(Number(amount))
  return Number.isSafeInteger(written) && written > 0 ? written : 0
}
