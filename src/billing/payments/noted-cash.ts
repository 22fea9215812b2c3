import type { LocalDb } from '../../db/local-db'
import { openShifts } from '../../pos/cash/open-shifts'

/** Cash that was noted for a bill and cancelled since. */
export interface CancelledCash {
  paymentId: string
  number: string
  /** Who cancelled it. */
  userId: string | null
  amountIdr: number
  /** The shift into whose drawer it was noted, and the one whose drawer it left. */
  notedIn: string | null
  leftFrom: string | null
}

/** What a bill didn't need has no sale: its movement was written at one moment with its posting. */
const shiftOfExcess = (refType: 'kos_titipan' | 'kos_titipan_void') =>
  `(SELECT m.shift_id FROM account_transactions t JOIN cash_movements m ON m.at = t.at AND m.reason = t.note
    WHERE t.ref_type = '${refType}' AND t.ref_id = p.id LIMIT 1)`

const notedIn = `coalesce((SELECT shift_id FROM sales WHERE id = p.sale_id), ${shiftOfExcess('kos_titipan')})`

/** The open shift into whose drawer the cash of a payment was noted; undefined: it was counted since. */
export function openDrawerOf(db: LocalDb, paymentId: string) {
  const noted = db.selectOne<{ shiftId: string | null }>(
    `SELECT ${notedIn} AS shiftId FROM bill_payments p WHERE id = ? AND method = 'CASH'`,
    [paymentId],
  )
  return noted?.shiftId ? openShifts(db).find(({ id }) => id === noted.shiftId) : undefined
}

/** The last one comes last. Hardly any payment is ever cancelled. */
export const cashCancelledSince = (db: LocalDb, at: string) =>
  db.select<CancelledCash>(
    `SELECT p.id AS paymentId, p.number, coalesce(r.user_id, x.user_id) AS userId,
       coalesce(r.total - r.receivable_credit, 0) + coalesce(x.amount, 0) AS amountIdr,
       ${notedIn} AS notedIn, coalesce(r.shift_id, ${shiftOfExcess('kos_titipan_void')}) AS leftFrom
     FROM (SELECT DISTINCT iif(json_valid(alloc_json), alloc_json ->> 'voids', '') AS id
         FROM bill_payments WHERE at >= ? AND amount_idr < 0 AND method = 'CASH') v
       JOIN bill_payments p ON p.id = v.id
       LEFT JOIN refunds r ON r.idempotency_key = 'bill-void|' || p.id AND r.method = 'CASH'
       LEFT JOIN account_transactions x ON x.ref_type = 'kos_titipan_void' AND x.ref_id = p.id
     ORDER BY coalesce(r.at, x.at), p.id`,
    [at],
  )
