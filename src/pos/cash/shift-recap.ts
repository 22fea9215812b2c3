/*
 * Builds the recap of a shift as receipt lines for a given paper width and sends them to print or
 * share. The outer function hands over a callback that takes the width, so the database is read
 * when the output asks for its lines. That callback loads the shift, takes the figures from
 * `shiftSummary`, adds the single cash movements and the unverified payments, and lays them out in
 * fixed sections. For the drawer, amounts stored on the shift go before recomputed ones.
 */
import { type ReceiptLine, receiptLine } from '../../printing/receipt-line'
import { centeredLines, separatorLine, twoColumnText, wrapWords } from '../../printing/receipt-text'
import { businessProfile } from '../../store/business-profile'
import type { StoreService } from '../../store/store-service'
import { notFound } from '../../values/app-error'
import { groupDigits } from '../../values/money'
import { printOrShare } from '../printer/print-or-share'
import { receiptDateText } from '../sale-records/receipt-layout'
import { methodLabel } from './method-labels'
import type { CashMovement, Shift } from './open-shifts'
import { type ShiftSummary, shiftSummary } from './shift-summary'

/**
 * The permission is asked before any line is built. An unknown shift id shows up only once `lines`
 * is called, because the not-found error comes from `shiftRecapLines`.
 */
export async function deliverShiftRecap(
  store: StoreService,
  shiftId: string,
  options?: { asText: boolean },
) {
  store.requirePermission('shift.manage')
  const what = 'Rekap shift'
  const lines = (width: number) => shiftRecapLines(store, shiftId, width)
  return printOrShare(store, { what, subject: what, lines }, options)
}

/** What a shift held and what was counted, to sign and to keep. */
export function shiftRecapLines(
  { db }: StoreService,
  shiftId: string,
  width: number,
): ReceiptLine[] {
  // The LEFT JOIN keeps the shift when its user has no row here; the cashier is then printed as
  // "-".
  const shift = db.selectOne<Shift & { user_name: string | null }>(
    'SELECT s.*, u.name AS user_name FROM shifts s LEFT JOIN users u ON u.id = s.user_id WHERE s.id = ?',
    [shiftId],
  )
  if (!shift) throw notFound('Shift')
  const held = shiftSummary(db, shift)
  // The id settles the order of movements with the same time, so a second print lists them alike.
  const movements = db.select<Pick<CashMovement, 'type' | 'amount' | 'reason'>>(
    'SELECT type, amount, reason FROM cash_movements WHERE shift_id = ? ORDER BY at, id',
    [shiftId],
  )
  // The join yields one row per payment, hence the DISTINCT: a sale with two pending payments of
  // 20.000 and 30.000 gives n = 1 and amount = 50.000.
  const unverified = db.selectOne<{ n: number; amount: number }>(
    `SELECT count(DISTINCT p.sale_id) AS n, coalesce(sum(p.amount), 0) AS amount
     FROM sales x JOIN payments p ON p.sale_id = x.id
     WHERE x.shift_id = ? AND x.status = 'COMPLETED' AND p.verification_status = 'PENDING'`,
    [shiftId],
  )

  const pairText = (label: string, value: string, bold = false) =>
    receiptLine(twoColumnText(label, value, width), { bold })
  const pair = (label: string, amount: number, bold = false) =>
    pairText(label, groupDigits(amount), bold)
  // The minus is put before the digits, so it takes the positive sums of the summary; passing a
  // negated amount would print two signs.
  const paidOut = (label: string, amount: number) => pairText(label, `-${groupDigits(amount)}`)
  const heading = (text: string) => receiptLine(text, { bold: true })
  const separator = separatorLine(width)

  // Optional parts are spread as empty arrays, so a heading disappears together with its rows. The
  // payment methods are the exception: their heading stays, with "-" beneath it when nothing was
  // paid.
  return [
    ...centeredLines(businessProfile(db).name, width, true),
    receiptLine('REKAP SHIFT', { align: 'center', bold: true, big: true }),
    separator,
    pairText('No', shift.number),
    pairText('Kasir', shift.user_name ?? '-'),
    pairText('Buka', receiptDateText(db, shift.opened_at)),
    pairText('Tutup', shift.closed_at ? receiptDateText(db, shift.closed_at) : 'masih buka'),
    separator,
    pair('Jumlah transaksi', held.completedCount),
    pair('Total penjualan', held.completedTotal),
    ...(held.completedDiscount > 0 ? [pair('Total diskon', held.completedDiscount)] : []),
    ...(held.completedDue > 0 ? [pair('Belum dibayar', held.completedDue)] : []),
    pair(`Void (${held.voidedCount})`, held.voidedTotal),
    pair(`Refund (${held.refundCount})`, held.refundTotal),
    separator,
    heading('Per metode bayar'),
    ...(held.paymentsByMethod.length === 0 ? [receiptLine('  -')] : []),
    ...held.paymentsByMethod.map(({ method, amount }) => pair(`  ${methodLabel(method)}`, amount)),
    ...(held.refundsByMethod.length > 0 ? [heading('Refund per metode')] : []),
    ...held.refundsByMethod.map(({ method, count, total }) =>
      paidOut(`  ${methodLabel(method)} (${count})`, total),
    ),
    ...(unverified?.n
      ? [heading('Belum terverifikasi'), pair(`  Perlu cek (${unverified.n})`, unverified.amount)]
      : []),
    separator,
    heading('Kas laci'),
    pair('  Modal awal', held.openingCash),
    pair('  Penjualan tunai', held.cashSales),
    ...(held.receivableCash ? [pair('  Pelunasan piutang', held.receivableCash)] : []),
    pair('  Kas masuk', held.cashIn),
    paidOut('  Kas keluar', held.cashOut),
    paidOut('  Refund tunai', held.cashRefunds),
    ...countedLines(shift, held, pair),
    ...(movements.length > 0 ? [separator, heading('Kas masuk/keluar')] : []),
    ...movements.map(({ type, reason, amount }) =>
      pair(`  ${type === 'IN' ? '+' : '-'} ${reason ?? ''}`, amount),
    ),
    ...(shift.note
      ? wrapWords(`Catatan: ${shift.note}`, width).map((line) => receiptLine(line))
      : []),
    receiptLine(''),
    pairText('Kasir', 'Supervisor'),
    receiptLine(''),
    receiptLine(''),
    pairText('(________)', '(________)'),
  ]
}

/** As it was found at the close, whatever other phones sent since. */
function countedLines(
  { expected_cash, counted_cash, cash_diff }: Shift,
  held: ShiftSummary,
  pair: (label: string, amount: number, bold: boolean) => ReceiptLine,
) {
  // An open shift has no stored expectation and falls back to the live balance. A stored 0 is
  // kept, since `??` replaces only null and undefined.
  const expected = expected_cash ?? held.expectedCash
  const lines = [pair('Seharusnya', expected, true)]
  // Null means not counted yet. A count of 0 is a real count and goes on to the difference.
  if (counted_cash === null) return lines
  // Counted less expected: 25.000 against 30.000 gives -5.000 and the label "Selisih (kurang)".
  const diff = cash_diff ?? counted_cash - expected
  const label = diff === 0 ? 'Selisih' : diff < 0 ? 'Selisih (kurang)' : 'Selisih (lebih)'
  return [...lines, pair('Dihitung', counted_cash, true), pair(label, diff, true)]
}
