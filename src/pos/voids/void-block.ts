import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import { AppError } from '../../values/app-error'
import {
  type BillOfSale,
  billPaidBySale,
  billPaidText,
  creditedToHostText,
  isCreditedToHost,
  parcelPaidText,
  paysForParcel,
} from '../sale-records/bill-of-sale'
import { receivableOf } from '../sale-records/sale-debt'

/** Why a sale can't be cancelled as a whole. */
type VoidBlock =
  'VOIDED' | 'BILL' | 'CREDITED' | 'PARCEL' | 'RETURNED' | 'SHIFT' | 'DEBT' | 'INCOMPLETE'

export function voidBlock(
  db: LocalDb,
  sale: Row<'sales'>,
  bill: BillOfSale | undefined,
): VoidBlock | undefined {
  if (sale.status !== 'COMPLETED') return 'VOIDED'
  if (bill) return 'BILL'
  if (isCreditedToHost(db, sale.id)) return 'CREDITED'
  if (paysForParcel(db, sale.id)) return 'PARCEL'
  if (sale.refunded_total > 0) return 'RETURNED'
  if (!isShiftOpen(db, sale)) return 'SHIFT'
  if ((receivableOf(db, sale.id)?.paid_amount ?? 0) > 0) return 'DEBT'
  if (!hasComeWhole(db, sale)) return 'INCOMPLETE'
}

/**
 * Another phone sends a sale row by row, and the line may break in between: what has not come yet can't
 * be taken back, and a bill would stay paid by money that was given back. Lines of a bill name its app,
 * kind and text in their code.
 */
function hasComeWhole(db: LocalDb, { id, paid_total, due_amount }: Row<'sales'>) {
  const { booked, isBillMissing } = db.selectOne<{ booked: number; isBillMissing: number }>(
    `SELECT (SELECT coalesce(sum(amount), 0) FROM account_transactions
         WHERE ref_type = 'sale' AND ref_id = ?1)
       - (SELECT coalesce(sum(amount), 0) FROM customer_credits
         WHERE ref_type = 'sale' AND ref_id = ?1)
       + (SELECT coalesce(sum(amount), 0) FROM payments
         WHERE sale_id = ?1 AND method = 'GIFT_CARD') AS booked,
       EXISTS (SELECT 1 FROM sale_items WHERE sale_id = ?1 AND sku LIKE 'BILL-%-%-%')
       AND NOT EXISTS (SELECT 1 FROM bill_payments WHERE sale_id = ?1) AS isBillMissing`,
    [id],
  )!
  const isDebtMissing = due_amount > 0 && !receivableOf(db, id)
  return booked >= paid_total && !isBillMissing && !isDebtMissing
}

const isShiftOpen = (db: LocalDb, { shift_id }: Row<'sales'>) =>
  db.selectOne<{ status: string }>('SELECT status FROM shifts WHERE id = ?', [shift_id])?.status ===
  'OPEN'

const incompleteText =
  'Sebagian datanya belum sampai di HP ini — tunggu sinkronisasi dari HP yang mencatatnya'

/** For the page of a sale, which offers what can be done instead. */
export const voidBlockTexts: Record<Exclude<VoidBlock, 'BILL'>, string> = {
  VOIDED: 'Transaksi sudah dibatalkan',
  CREDITED: creditedToHostText,
  PARCEL: parcelPaidText,
  RETURNED: 'Sudah ada retur — gunakan retur untuk sisa barang',
  SHIFT: 'Shift transaksi sudah ditutup — gunakan retur',
  DEBT: 'Piutang transaksi ini sudah ada pembayaran',
  INCOMPLETE: incompleteText,
}

const refusals: Record<Exclude<VoidBlock, 'BILL'>, [code: string, message: string]> = {
  VOIDED: ['INVALID', 'Transaksi sudah di-void'],
  CREDITED: ['INVALID', creditedToHostText],
  PARCEL: ['INVALID', parcelPaidText],
  RETURNED: [
    'INVALID',
    'Transaksi yang sudah diretur tidak bisa di-void; gunakan retur untuk sisa barang',
  ],
  SHIFT: [
    'VOID_WINDOW_CLOSED',
    'Void hanya bisa selama shift transaksi masih terbuka. Gunakan retur/refund.',
  ],
  DEBT: ['INVALID', 'Piutang transaksi ini sudah ada pembayaran; void tidak diizinkan'],
  INCOMPLETE: ['INVALID', `${incompleteText}, lalu coba lagi`],
}

export function requireVoidable(db: LocalDb, sale: Row<'sales'>) {
  const bill = billPaidBySale(db, sale.id)
  const block = voidBlock(db, sale, bill)
  if (bill && block === 'BILL') throw new AppError('BILL_PAID', billPaidText(bill))
  if (block && block !== 'BILL') throw new AppError(...refusals[block])
}
