/*
 * Stores a question to the owner to cancel a sale, and tells whether one is still waiting. The
 * sale itself is not changed. Checks, row and audit entry share one transaction, so a failure on
 * the way leaves no question without its entry.
 */
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { AppError, notFound } from '../../values/app-error'
import { groupDigits } from '../../values/money'
import { requireNoBillPaid } from '../sale-records/bill-of-sale'
import { findSale } from '../sale-records/known-sale'
import type { VoidRequest } from './void-sale'

const LONGEST_REASON = 300
const LONGEST_SUMMARY = 500

/** Asks the owner, who decides elsewhere, to cancel a sale. Gives the id of the question. */
export function requestVoid(store: StoreService, { saleId, reason: typed }: VoidRequest): string {
  store.requirePermission('sales.checkout')
  const reason = typed.trim()
  // Counted after trimming: " ab " has 2 letters and is refused, 300 are accepted and 301 are not.
  if (reason.length < 3 || reason.length > LONGEST_REASON) {
    throw new AppError('INVALID', 'Alasan wajib diisi')
  }
  const { db, session } = store
  return db.transaction(() => {
    const sale = findSale(db, saleId)
    if (!sale) throw notFound('Transaksi')
    // Comes before the look for a waiting question, so a sale cancelled in the meantime is
    // reported as cancelled even if its question is still open.
    if (sale.status !== 'COMPLETED') {
      throw new AppError('INVALID', 'Transaksi ini sudah dibatalkan')
    }
    // A sale that paid a bill is undone on the bill, so the owner isn't asked about it either.
    requireNoBillPaid(db, saleId)
    if (hasPendingVoidRequest(db, saleId)) {
      throw new AppError(
        'REQUEST_PENDING',
        'Permintaan pembatalan untuk dokumen ini masih menunggu persetujuan',
      )
    }
    const row = newRow()
    const { number, grand_total: amount } = sale
    // For reading only: it is cut at 500 characters, while payload_json keeps the whole reason and
    // the id.
    const summary = `Void ${number} Rp ${groupDigits(amount)}: ${reason}`
    // No status is named here. The row counts as PENDING once stored, which is what the next
    // question about this sale runs into.
    insertRow(db, 'approval_requests', {
      ...row,
      kind: 'VOID',
      ref_type: 'sale',
      ref_id: saleId,
      amount,
      summary: summary.slice(0, LONGEST_SUMMARY),
      requested_by: session.userId,
      payload_json: JSON.stringify({ id: saleId, reason }),
      note: JSON.stringify({ requestNote: null, decisions: [] }),
    })
    writeAudit(store, 'CREATE', 'approval_requests', row.id, { kind: 'VOID', refId: saleId })
    return row.id
  })
}

/**
 * Looks at the sale and the status but not at the kind, so any waiting request about the sale
 * counts.
 */
export const hasPendingVoidRequest = (db: LocalDb, saleId: string) =>
  db.selectOne(
    `SELECT id FROM approval_requests
     WHERE status = 'PENDING' AND ref_type = 'sale' AND ref_id = ? LIMIT 1`,
    [saleId],
  ) !== undefined
