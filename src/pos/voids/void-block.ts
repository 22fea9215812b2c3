import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import { AppError } from '../../values/app-error'
import { receivableOf } from '../returns/refund-plan'
import {
  type BillOfSale,
  billPaidBySale,
  billPaidText,
  creditedToHostText,
  isCreditedToHost,
  parcelPaidText,
  paysForParcel,
} from '../sales/bill-of-sale'

/** Why a sale can't be cancelled as a whole. */
type VoidBlock = 'VOIDED' | 'BILL' | 'CREDITED' | 'PARCEL' | 'RETURNED' | 'SHIFT' | 'DEBT'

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
}

const isShiftOpen = (db: LocalDb, { shift_id }: Row<'sales'>) =>
  db.selectOne<{ status: string }>('SELECT status FROM shifts WHERE id = ?', [shift_id])?.status ===
  'OPEN'

/** For the page of a sale, which offers what can be done instead. */
export const voidBlockTexts: Record<Exclude<VoidBlock, 'BILL'>, string> = {
  VOIDED: 'Transaksi sudah dibatalkan',
  CREDITED: creditedToHostText,
  PARCEL: parcelPaidText,
  RETURNED: 'Sudah ada retur — gunakan retur untuk sisa barang',
  SHIFT: 'Shift transaksi sudah ditutup — gunakan retur',
  DEBT: 'Piutang transaksi ini sudah ada pembayaran',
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
}

export function requireVoidable(db: LocalDb, sale: Row<'sales'>) {
  const bill = billPaidBySale(db, sale.id)
  const block = voidBlock(db, sale, bill)
  if (bill && block === 'BILL') throw new AppError('BILL_PAID', billPaidText(bill))
  if (block && block !== 'BILL') throw new AppError(...refusals[block])
}
