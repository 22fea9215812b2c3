import { listBillPayments } from '../../billing/invoices/invoice-rows'
import { voidedPaymentIds } from '../../billing/invoices/payment-record'
import type { LocalDb } from '../../db/local-db'
import { AppError } from '../../values/app-error'

export interface BillOfSale {
  id: string
  number: string
}

/** The bill that the sale pays, until its payment is cancelled there. */
export function billPaidBySale(db: LocalDb, saleId: string): BillOfSale | undefined {
  const payments = db.select<{ id: string; invoice_id: string; number: string }>(
    `SELECT p.id, p.invoice_id, i.number FROM bill_payments p
     JOIN bill_invoices i ON i.id = p.invoice_id
     WHERE p.sale_id = ? AND p.amount_idr > 0 AND p.deleted_at IS NULL ORDER BY p.at, p.id`,
    [saleId],
  )
  const live = payments.find(
    ({ id, invoice_id }) => !voidedPaymentIds(listBillPayments(db, invoice_id)).has(id),
  )
  return live && { id: live.invoice_id, number: live.number }
}

export const billPaidText = ({ number }: BillOfSale) =>
  `Transaksi ini membayar tagihan ${number}. Batalkan pembayarannya di tagihan itu.`

/** For those who can't. */
export const whoCancelsPayments =
  'Pembayaran yang salah catat hanya bisa dibatalkan Pemilik atau Admin.'

/** Otherwise the money would go back while the bill still counts as paid, or a second time. */
export function requireNoBillPaid(db: LocalDb, saleId: string) {
  const bill = billPaidBySale(db, saleId)
  if (bill) throw new AppError('BILL_PAID', billPaidText(bill))
  if (isCreditedToHost(db, saleId)) throw new AppError('INVALID', creditedToHostText)
  if (paysForParcel(db, saleId)) throw new AppError('INVALID', parcelPaidText)
}

export const creditedToHostText = 'Tamunya dibatalkan dan uangnya sudah jadi saldo penghuni'

/** Whether the sale paid for an overnight guest who was cancelled since. */
export const isCreditedToHost = (db: LocalDb, saleId: string) =>
  db.selectOne(
    `SELECT 1 FROM sales s JOIN customer_credits c ON c.ref_type = 'kos_guest_stay'
       AND s.idempotency_key LIKE 'kos-guest|' || c.ref_id || '|%'
     WHERE s.id = ? AND s.idempotency_key LIKE 'kos-guest|%'`,
    [saleId],
  ) !== undefined

export const parcelPaidText =
  'Transaksi ini membayar COD paket yang sudah diambil. Kalau paketnya salah orang atau hilang, catat dulu di paket itu'

/** Whether the sale gave the house back what it had paid to a courier, and the parcel is still with the payer. */
export function paysForParcel(db: LocalDb, saleId: string) {
  const key = db.selectOne<{ key: string | null }>(
    'SELECT idempotency_key AS key FROM sales WHERE id = ?',
    [saleId],
  )?.key
  const [kind, packageId = ''] = key?.split('|') ?? []
  return (
    kind === 'kos-cod' &&
    db.selectOne(
      `SELECT 1 FROM sales s JOIN kos_packages p ON p.id = ? WHERE s.id = ? AND NOT ${paidForNothing}`,
      [packageId, saleId],
    ) !== undefined
  )
}

/** Of a sale `s`: its parcel `p` went to somebody else since, or got lost. */
export const paidForNothing = `(p.status = 'HILANG' OR s.at <= coalesce((SELECT max(at)
  FROM kos_package_logs WHERE package_id = p.id AND event = 'UBAH_PENERIMA' AND deleted_at IS NULL), ''))`
