/*
 * Builds days of sales, shifts, returns and orders in a test store and checks the figures of
 * dailySummary, salesSummary and itemSales, partly as the finished report text. The helper at
 * moves the phone's clock before the actions, since it decides the day on which they count. Where
 * the helpers don't make a case, such as tax or gift cards, rows are altered by SQL before the
 * figures are read.
 */
import { beforeEach, expect, test } from 'vitest'
import { addRow, addTables } from '../../../test/other-editions'
import { sell } from '../../../test/sales'
import { addLocation, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { newId, newRow } from '../../db/ids'
import { insertRow } from '../../db/rows'
import { closeShift, openShift } from '../../pos/cash/shifts'
import { unreturnedLines } from '../../pos/returns/refund-plan'
import { recordExpense } from '../accounts/expenses'
import { createCustomer } from '../customers/customers'
import { dailyReportText } from './daily-report-text'
import { dailySummary } from './daily-summary'
import { itemSales } from './item-sales'
import { dayPeriod } from './report-scope'
import { salesSummary } from './sales-summary'

let shop: TestApp & { ownerId: string }

beforeEach(async () => {
  shop = await testStore()
})

/** On the clocks of the phone. */
const at = (time: string) => setAppClock(() => new Date(`2026-03-${time}`))

/**
 * Reads as whoever is signed in at that moment, so signInAs changes what it returns.
 */
const summaryOf = (day: string) => dailySummary(shop.app.store(), `2026-03-${day}`)
const reportOf = (day: string) => dailyReportText(summaryOf(day), 'Kos Melati').message

const giveBack = (saleId: string, lines = 1) =>
  shop.core.returns.refund({
    saleId,
    lines: unreturnedLines(shop.db, saleId, { restock: false }).slice(0, lines),
    method: 'CASH',
    reason: 'Salah catat',
    idempotencyKey: newId(),
  })

test('a night shift, debts, returns and cancelled sales each stand on their own day', async () => {
  const store = shop.app.store()
  const customerId = createCustomer(store, { name: 'Rina', phone: null })
  at('08T20:00')
  const shift = openShift(store, 50_000)
  // 150,000 is handed over for 100,000; the report must count the 100,000 that stays, not the
  // change.
  const { saleId } = sell(shop, {
    prices: [60_000, 40_000],
    payments: [{ method: 'CASH', amount: 150_000 }],
  })
  const payments = [{ method: 'TRANSFER' as const, amount: 50_000 }]
  // 50,000 of 80,000 is paid, which leaves the debt of 30,000. The transfer also shows up as still
  // to be checked.
  sell(shop, { customerId, prices: [80_000], payments, allowPartial: true })
  // The expense is paid from the drawer, so the report shows it twice: as cash out and as an
  // expense.
  recordExpense(store, { amount: 10_000, category: 'Gas' })
  expect(reportOf('08')).toBe(`Laporan harian Kos Melati
Minggu, 8 Maret 2026

Omzet (penjualan neto): Rp180.000
Jumlah transaksi: 2
Belum dibayar (piutang): Rp30.000

Pembayaran
- Tunai: Rp100.000 (1×)
- Transfer: Rp50.000 (1×)
Perlu dicek (transfer/QRIS belum diverifikasi): Rp50.000

Kas & pengeluaran
- Penjualan tunai: Rp100.000
- Kas keluar: Rp10.000
- Pengeluaran: Rp10.000 (1 catatan)
- Selisih kas saat tutup shift: tidak ada
PERHATIAN: 1 shift belum ditutup.

Terlaris
- Layanan 1: 2
- Layanan 2: 1

Rincian lengkap: aplikasi Dravio → Kas.
E-mail ini dikirim otomatis. Ubah atau matikan di Pengaturan → Laporan Harian.`)

  at('09T00:30')
  // Expected are 50,000 + 100,000 - 10,000 = 140,000, so a count of 135,000 is 5,000 short.
  closeShift(store, { shiftId: shift.id, countedCash: 135_000, note: '' })
  expect(reportOf('09')).toContain('Selisih kas saat tutup shift: kurang Rp5.000')
  // Open shifts are those still open now, so closing this one also clears the warning from the
  // report of the 8th, while the difference stays with the 9th.
  expect(summaryOf('08')).toMatchObject({ cashDiff: 0, openShifts: 0 })

  at('10T09:00')
  // Only the first line, 60,000, comes back. The refund counts on the 10th although the sale was
  // on the 8th.
  await giveBack(saleId)
  const cancelled = sell(shop, { prices: [25_000] }).saleId
  await shop.core.voids.cancelSale({ saleId: cancelled, reason: 'Salah input' })
  expect(reportOf('10')).toContain(`Jumlah transaksi: 0
Refund: 1× · Rp60.000
Dibatalkan (void): 1× · Rp25.000

Pembayaran
- belum ada
`)
  // Returned goods leave the ranking of the day they were sold on: Layanan 1 falls from 2 to 1.
  expect(summaryOf('08').topSellers).toEqual([
    ['Layanan 1', '1'],
    ['Layanan 2', '1'],
  ])
  expect(reportOf('11')).toContain(
    '\n\nTidak ada transaksi, order, atau pengeluaran pada hari ini.',
  )
})

test('gift cards are no sales until something is bought with them', async () => {
  at('08T10:00')
  const { saleId } = sell(shop, { prices: [50_000, 100_000] })
  const onlyCard = sell(shop, { prices: [50_000] }).saleId
  // The price of 50,000 picks out the card lines in both sales.
  shop.db.execute("UPDATE sale_items SET sku = 'SYS-GIFTCARD', cost_snapshot = 0 WHERE net = 50000")
  shop.db.execute('UPDATE sale_items SET cost_snapshot = 70000 WHERE net = 100000')
  // Returning a card is no refund of sales, hence the refundCount of 0 below.
  await giveBack(onlyCard)
  const summary = () => salesSummary(shop.app.store(), dayPeriod('2026-03-08'))
  const sold = { transactions: 1, netSales: 100_000, totalBilled: 100_000, averageBasket: 100_000 }
  expect(summary()).toMatchObject({ ...sold, grossProfit: 30_000, refundCount: 0, refunds: 0 })
  // Card and goods go back for 150,000, but only the 100,000 for the goods counts as a refund.
  // byMethod still holds the 200,000 taken in for both sales, cards included.
  await giveBack(saleId, 2)
  expect(summary()).toMatchObject({
    ...sold,
    cogs: 0,
    grossProfit: 0,
    refundCount: 1,
    refunds: 100_000,
    netAfterRefunds: 0,
    byMethod: [{ method: 'CASH', amount: 200_000, transactions: 2 }],
  })
})

test('tax in the price is no income, and only what was kept is', async () => {
  at('08T10:00')
  const { saleId } = sell(shop, { prices: [111_000] })
  shop.db.execute('UPDATE sales SET tax_total = 11000, tax_inclusive = 1')
  // Makes the line three pieces at 37,000, each with a cost of 10,000.
  shop.db.execute('UPDATE sale_items SET tax = 11000, qty_milli = 3000, cost_snapshot = 10000')
  const [line] = unreturnedLines(shop.db, saleId, { restock: false })
  await shop.core.returns.refund({
    saleId,
    lines: [{ ...line!, qtyMilli: 1000 }],
    method: 'CASH',
    reason: 'Kurang',
    idempotencyKey: newId(),
  })
  const [store, day] = [shop.app.store(), dayPeriod('2026-03-08')]
  // Two pieces are kept: 74,000 less two thirds of the tax, 7,333, gives 66,667.
  expect(itemSales(store, day)).toMatchObject([{ qtyMilli: 2000, revenue: 66_667, cost: 20_000 }])
  // netSales keeps the full 111,000, with the refund of 37,000 beside it. Gross profit counts only
  // what was kept: 66,667 - 20,000.
  expect(salesSummary(store, day)).toMatchObject({
    netSales: 111_000,
    tax: 11_000,
    netSalesExTax: 100_000,
    refunds: 37_000,
    cogs: 20_000,
    grossProfit: 46_667,
  })
})

test('who works at one location sees its sales, and who may see no reports nothing', () => {
  at('08T10:00')
  sell(shop, { prices: [10_000] })
  const there = addLocation(shop)
  const { saleId } = sell(shop, { prices: [70_000] })
  // Moves the second sale to the new location; the 80,000 below is both locations together.
  shop.db.execute('UPDATE sales SET location_id = ? WHERE id = ?', [there, saleId])
  expect(summaryOf('08').netSales).toBe(80_000)
  signInAs(shop, addStaff(shop, 'MANAGER', { location_ids_json: JSON.stringify([there]) }))
  // cashSales shows that payments are limited to the location as well.
  expect(summaryOf('08')).toMatchObject({ netSales: 70_000, cashSales: 70_000 })
  signInAs(shop, addStaff(shop, 'PETUGAS'))
  expect(() => summaryOf('08')).toThrow('Anda tidak memiliki akses')
})

test('orders count where a business takes them, private withdrawals nowhere', async () => {
  const row = { ...newRow(), at: '2026-03-08T03:00:00.000Z', category: 'Pribadi', amount: 5000 }
  // prive = 1 keeps the expense out of the figures, so the day counts as empty.
  insertRow(shop.db, 'expenses', { ...row, number: 'EXP-1', prive: 1 })
  expect(reportOf('08')).toContain('Tidak ada transaksi')
  // Until this table exists, the order counts are 0 rather than an error.
  await addTables(shop.db, 'service_orders')
  // Both moments are midnight on a clock seven hours ahead of UTC: the first opens the 8th, the
  // second the 9th. A day includes its start and excludes its end, so the pickup counts on the 9th
  // alone.
  const [received_at, picked_up_at] = ['2026-03-07T17:00:00.000Z', '2026-03-08T17:00:00.000Z']
  addRow(shop.db, 'service_orders', { id: 'order', received_at, picked_up_at })
  expect(reportOf('08')).toContain('Order masuk: 1 · order diambil: 0')
  expect(reportOf('09')).toContain('Order masuk: 0 · order diambil: 1')
})
