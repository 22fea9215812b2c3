/*
 * Keeps a sale's receivable and the sale's own payment fields in step after a change of the debt.
 * reduceReceivableForRefund writes only the receivable and its note, so refreshSaleDue has to come
 * after it to copy the new state to the sale.
 */
import { laterThan, nowIso } from '../../db/clock'
import { newId, withIdsOfPart } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow, updateRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'

/** Takes what was returned off what is still owed for it, and says why. */
export function reduceReceivableForRefund(
  db: LocalDb,
  receivable: Row<'receivables'>,
  { amount, at, note, userId }: { amount: number; at: string; note: string; userId: string },
) {
  // Of 100000 with 30000 returned, 70000 stays owed: 50000 paid leaves it OPEN, 70000 paid makes
  // it PAID.
  const owed = receivable.amount - amount
  const changes = {
    amount: owed,
    status: receivable.paid_amount < owed ? 'OPEN' : 'PAID',
    updated_at: laterThan(receivable.updated_at, at),
  }
  updateRow(db, 'receivables', changes, 'id = ?', [receivable.id])
  insertRow(db, 'receivable_notes', {
    id: withIdsOfPart('note', newId),
    receivable_id: receivable.id,
    at,
    user_id: userId,
    note,
  })
}

/** Brings what the sale says of its debt in line with the debt itself. */
export function refreshSaleDue(db: LocalDb, saleId: string) {
  const sale = db.selectOne<Row<'sales'>>('SELECT * FROM sales WHERE id = ?', [saleId])
  const receivable = receivableOf(db, saleId)
  if (!sale || !receivable) return
  const due = Math.max(0, receivable.amount - receivable.paid_amount)
  // For a grand total of 100000, a due of 0 gives PAID, 100000 gives UNPAID and 40000 gives
  // PARTIAL.
  const changes = {
    due_amount: due,
    payment_status: due === 0 ? 'PAID' : sale.grand_total - due < 1 ? 'UNPAID' : 'PARTIAL',
    updated_at: laterThan(sale.updated_at, nowIso()),
  }
  updateRow(db, 'sales', changes, 'id = ?', [saleId])
}

/**
 * The earliest one counts if there are several, and the id settles equal times.
 */
export const receivableOf = (db: LocalDb, saleId: string) =>
  db.selectOne<Row<'receivables'>>(
    'SELECT * FROM receivables WHERE sale_id = ? ORDER BY at, id LIMIT 1',
    [saleId],
  )
