/*
 * Turns the figures of a DailySummary into the subject and plain text of the report mail. The
 * message is a list of lines joined at the end; each block returns its own lines, and those after
 * the sales begin with an empty line that sets them apart. A day without activity gets one
 * sentence instead of the blocks.
 */
import { longDayText } from '../../values/days'
import { rupiahText } from '../../values/money'
import type { DailySummary } from './daily-summary'

/** A day's figures as an e-mail to the owner. */
export const dailyReportText = (day: DailySummary, storeName: string) => ({
  subject: `Laporan ${longDayText(day.day)} — ${storeName}`,
  message: [
    `Laporan harian ${storeName}`,
    longDayText(day.day),
    '',
    ...(hasActivity(day)
      ? [...salesLines(day), ...paymentLines(day), ...cashLines(day), ...topSellerLines(day)]
      : ['Tidak ada transaksi, order, atau pengeluaran pada hari ini.']),
    '',
    'Rincian lengkap: aplikasi Dravio → Kas.',
    'E-mail ini dikirim otomatis. Ubah atau matikan di Pengaturan → Laporan Harian.',
  ].join('\n'),
})

/** Also a day on which sales were only cancelled or returned, or a shift from before was closed. */
const hasActivity = (day: DailySummary) =>
  [
    day.transactions,
    day.refundCount,
    day.voidCount,
    day.methodLines.length,
    day.ordersIn,
    day.ordersPickedUp,
    day.expenseCount,
    day.cashDiff,
  ].some((count) => count !== 0)

/**
 * Returns a list so that callers can spread it: a hidden line vanishes instead of leaving a blank
 * one. A figure of 0 hides its line.
 */
const lineIf = (isShown: unknown, line: string) => (isShown ? [line] : [])

/**
 * Net sales and the number of transactions are shown even at 0. If either order count isn't 0,
 * both are shown.
 */
const salesLines = (day: DailySummary) => [
  `Omzet (penjualan neto): ${rupiahText(day.netSales)}`,
  `Jumlah transaksi: ${day.transactions}`,
  ...lineIf(day.unpaid, `Belum dibayar (piutang): ${rupiahText(day.unpaid)}`),
  ...lineIf(day.refundCount, `Refund: ${day.refundCount}× · ${rupiahText(day.refunds)}`),
  ...lineIf(day.voidCount, `Dibatalkan (void): ${day.voidCount}× · ${rupiahText(day.voidTotal)}`),
  ...lineIf(
    day.ordersIn || day.ordersPickedUp,
    `Order masuk: ${day.ordersIn} · order diambil: ${day.ordersPickedUp}`,
  ),
]

/**
 * The heading stays even without payments, followed by "- belum ada".
 */
const paymentLines = ({ methodLines, needsCheck }: DailySummary) => [
  '',
  'Pembayaran',
  ...lineIf(methodLines.length === 0, '- belum ada'),
  ...methodLines.map(({ label, amount, count }) => `- ${label}: ${rupiahText(amount)} (${count}×)`),
  ...lineIf(
    needsCheck,
    `Perlu dicek (transfer/QRIS belum diverifikasi): ${rupiahText(needsCheck)}`,
  ),
]

/**
 * Cash sales, expenses and the difference are shown even at 0; cash movements and open shifts
 * appear only when there are some.
 */
const cashLines = (day: DailySummary) => [
  '',
  'Kas & pengeluaran',
  `- Penjualan tunai: ${rupiahText(day.cashSales)}`,
  ...lineIf(day.cashIn, `- Kas masuk: ${rupiahText(day.cashIn)}`),
  ...lineIf(day.cashOut, `- Kas keluar: ${rupiahText(day.cashOut)}`),
  `- Pengeluaran: ${rupiahText(day.expenseTotal)} (${day.expenseCount} catatan)`,
  `- Selisih kas saat tutup shift: ${differenceText(day.cashDiff)}`,
  ...lineIf(day.openShifts, `PERHATIAN: ${day.openShifts} shift belum ditutup.`),
]

/**
 * The word carries the sign, so the amount is printed without it: -5000 becomes "kurang Rp5.000".
 */
function differenceText(difference: number) {
  if (difference === 0) return 'tidak ada'
  return `${difference < 0 ? 'kurang' : 'lebih'} ${rupiahText(Math.abs(difference))}`
}

/**
 * Without sellers the heading and its empty line go too.
 */
const topSellerLines = ({ topSellers }: DailySummary) =>
  topSellers.length > 0
    ? ['', 'Terlaris', ...topSellers.map(([name, quantity]) => `- ${name}: ${quantity}`)]
    : []
