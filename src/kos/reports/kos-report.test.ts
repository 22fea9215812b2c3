/*
 * Runs the month report on a test store and compares its figures and tables with amounts worked
 * out by hand. The tests move the app clock or write rows, then read the report through one helper
 * that finds tables by title. The clock stays where a step last put it, so the order of payments,
 * expenses and reports decides the month they fall in. Covered are month borders, voided payments,
 * moving out, refunds, occupied nights and permissions.
 */
import { afterEach, expect, test } from 'vitest'
import { pay, setMoment, tenantWithBills } from '../../../test/bills'
import { addBilledLease } from '../../../test/leases'
import { addRoom, addRoomType } from '../../../test/rooms'
import { addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { recordExpense } from '../../backoffice/accounts/expenses'
import { voidBillPayment } from '../../billing/payments/void-payment'
import { setAppClock } from '../../db/clock'
import { updateRow } from '../../db/rows'
import { addLeaseDeposit } from '../leases/lease-money'
import { validateMoveOutFinish } from '../move-out/finish-move-out'
import { readMoveOutChoices } from '../move-out/move-out-choices'
import { kosReport } from './kos-report'

// The clock is shared by the tests, so it is let go after each one; otherwise the next would start
// at the last moment set here.
afterEach(() => setAppClock(undefined))

/**
 * Takes the tables out of the report so that a test can ask for one by its title. A title that the
 * report lacks gives undefined, which tells a hidden table from an empty one.
 */
const reportOf = ({ app }: TestApp, month: string) => {
  const { tables, ...report } = kosReport(app.store(), month)
  const rowsOf = (title: string) => tables.find((table) => table.title === title)?.rows
  return { ...report, titles: tables.map(({ title }) => title), rowsOf }
}

test('money belongs to the month in which it came, on the clocks of the house', async () => {
  const store = await tenantWithBills({ late: { mode: 'PER_DAY', amount_idr: 5000 } })
  const { app, db, leaseId, bills } = store
  const [january, february, march] = bills as [string, string, string]
  // The payment takes its time from the app clock, so the clock is set first and then stays there
  // for the steps that follow.
  const payAt = (moment: string, invoiceId: string, amountIdr: number) => {
    setMoment(moment)
    return pay(store, { invoiceIds: [invoiceId], amountIdr })[0]!.paymentId
  }
  const spendAt = (moment: string, category: string, amount: number) => {
    setMoment(moment)
    return recordExpense(app.store(), { category, amount }).id
  }
  // The last minute of February, and the first of March.
  payAt('2026-02-28T16:59:00Z', january, 1_000_000)
  // The house is seven hours ahead of UTC, so 17:00Z on 28 February is already midnight of 1 March
  // there.
  payAt('2026-02-28T17:00:00Z', february, 1_000_000)
  // The bill asks 1,000,000, so 250,000 is left over.
  const tooMuch = payAt('2026-03-01T03:00:00Z', march, 1_250_000)
  addLeaseDeposit(app.store(), leaseId, 700_000)
  const cancelled = spendAt('2026-03-20T03:00:00Z', 'Listrik', 1_000)
  updateRow(db, 'expenses', { voided_at: '2026-03-21T03:00:00Z' }, 'id = ?', [cancelled])
  // Neither the voided 1,000 nor these 5,000 with prive set may reach the expenses of March; only
  // the 200,000 from its last second does.
  const forTheOwner = spendAt('2026-03-21T03:00:00Z', 'Pribadi', 5_000)
  updateRow(db, 'expenses', { prive: 1 }, 'id = ?', [forTheOwner])
  spendAt('2026-03-31T16:59:59Z', 'Gas', 200_000)
  spendAt('2026-03-31T17:00:00Z', 'Gas', 44_000)

  const february2026 = reportOf(store, '2026-02')
  expect(february2026).toMatchObject({ from: '2026-02-01', to: '2026-02-28' })
  expect(february2026.figures).toMatchObject({ moneyIn: 1_000_000, expenses: 0 })
  const inMarch = reportOf(store, '2026-03')
  expect(inMarch.figures).toMatchObject({
    moneyIn: 2_250_000,
    expenses: 200_000,
    profit: 2_050_000,
    depositsHeld: 700_000,
    // Of January for 55 days, of February for 25; what was left over paid a part.
    unpaid: 80 * 5000 - 250_000,
  })
  // The credit of 250,000 stands below the total and is not part of it: 2,000,000 of rent and
  // 250,000 of late fees make 2,250,000.
  expect(inMarch.rowsOf('Uang masuk per jenis')).toEqual([
    ['Sewa kamar kos', 2_000_000],
    ['Denda telat', 250_000],
    ['Total', 2_250_000],
    ['Titipan penghuni', 250_000],
  ])
  expect(inMarch.rowsOf('Ditagih dan diterima')).toEqual([
    ['Ditagih (periode di rentang ini)', 1_000_000],
    ['Diterima (bayar tagihan)', 2_500_000],
  ])
  // The 250,000 went to the oldest fee: January keeps 55 × 5,000 − 250,000 = 25,000, and February
  // its full 25 × 5,000 = 125,000.
  expect(inMarch.rowsOf('Belum bayar')).toEqual([
    ['Belum jatuh tempo', 0, 0],
    ['Lewat 1–30 hari', 0, 0],
    ['Lewat 31–60 hari', 1, 125_000],
    ['Lewat > 60 hari', 1, 25_000],
  ])
  expect(inMarch.rowsOf('Pengeluaran')).toEqual([
    ['Gas', 200_000],
    ['Total', 200_000],
  ])
  // Only the 44,000 spent at local midnight of 1 April falls here, and without income the profit
  // goes below zero.
  expect(reportOf(store, '2026-04').figures).toMatchObject({ moneyIn: 0, profit: -44_000 })

  // It never was earned, and the money goes back in April.
  setMoment('2026-04-02T03:00:00Z')
  voidBillPayment(app.store(), tooMuch, 'Salah kamar')
  // The void reaches back into March, which loses the rent of that bill and the late fees:
  // 2,250,000 − 1,250,000 = 1,000,000. The returned money shows in April, as negative rows.
  expect(reportOf(store, '2026-03').figures).toMatchObject({ moneyIn: 1_000_000 })
  const inApril = reportOf(store, '2026-04')
  expect(inApril.rowsOf('Uang masuk per jenis')).toContainEqual(['Titipan penghuni', -250_000])
  expect(inApril.rowsOf('Ditagih dan diterima')).toContainEqual([
    ...['Diterima (bayar tagihan)', -1_500_000],
  ])
  // Row 0 is January and row 12 the sum of the year, so rows 1 and 2 are February and March.
  const year = inApril.rowsOf('Rekap per jenis sewa 2026')!
  expect([year[1], year[2], year[12]]).toEqual([
    ['Feb 2026', 1_000_000, 0],
    ['Mar 2026', 1_000_000, 0],
    ['Setahun', 2_000_000, 0],
  ])
})

test('what a tenant leaves behind is income, and what they still owe is unpaid', async () => {
  const store = await tenantWithBills()
  const { app, core, bills, leaseId } = store
  // Paid before the clock moves to 31 March, so none of this rent is income of March.
  pay(store, { invoiceIds: bills, amountIdr: 3_000_000 })
  addLeaseDeposit(app.store(), leaseId, 300_000)
  setMoment('2026-03-31T03:00:00Z')
  core.leases.giveNotice(leaseId, '2026-03-31')
  const manual = [{ label: 'Pintu rusak', amount: 450_000, reason: 'Ditendang' }]
  core.moveOuts.save(leaseId, { ...readMoveOutChoices({}), manual }, 'CASH')
  expect(reportOf(store, '2026-03').rowsOf('Kontrak akan habis 30 hari')).toEqual([
    ['101', 'Sari Wijaya', '31 Mar 2026'],
  ])
  validateMoveOutFinish(app.store(), leaseId, { refundMethod: 'CASH', roomAfter: 'KOSONG' })
  const { figures, rowsOf } = reportOf(store, '2026-03')
  // The damage of 450,000 is income in full. The deposit covers 300,000 of it, which leaves
  // nothing held and 150,000 unpaid.
  expect(figures).toMatchObject({ moneyIn: 450_000, unpaid: 150_000, depositsHeld: 0 })
  expect(rowsOf('Uang masuk per jenis')![0]).toEqual(['Ganti rugi', 450_000])
  expect(rowsOf('Belum bayar')!.at(-1)).toEqual(['Sisa hitung keluar', '', 150_000])
})

test('part of a line that came back is taken off to the nearest rupiah', async () => {
  const store = await tenantWithBills()
  const { db, bills } = store
  pay(store, { invoiceIds: [bills[0]!] })
  // Half of the line came back, and half of 15,001 is 7,500.5, which is rounded up to 7,501.
  const half = { qty_milli: 2000, refunded_qty_milli: 1000, total: 15_001 }
  // The values are spread in the order of the keys above, so those must keep the order of the
  // columns here.
  db.execute('UPDATE sale_items SET qty_milli = ?, refunded_qty_milli = ?, total = ?', [
    ...Object.values(half),
  ])
  expect(reportOf(store, '2026-02').figures.moneyIn).toBe(7_501)
})

test('rooms are full for the nights in which somebody had them', async () => {
  setMoment('2026-03-15T03:00:00Z')
  const store = await testStore()
  const typeId = addRoomType(store, { name: 'Deluxe', ac: 'AC', bathroom: 'DALAM', window: 'ADA' })
  const room = (code: string, status: string, type_id: string | null = null) =>
    addRoom(store, { code, status, type_id })
  const rent = (unitId: string, start_on: string, end_on: string | null, status = 'AKTIF') =>
    addBilledLease(store, unitId, { start_on, end_on, status })
  const [a10, a2] = [room('A10', 'TERISI', typeId), room('A2', 'AKAN_KOSONG')]
  room('A3', 'KOSONG')
  // NONAKTIF leaves the room out altogether: three rooms remain, with 3 × 31 = 93 possible nights.
  room('Gudang', 'NONAKTIF')
  rent(a10, '2025-12-20', null)
  // Ten nights, and three of the next tenant.
  rent(a2, '2026-02-20', '2026-03-10', 'SELESAI')
  rent(a2, '2026-03-29', null, 'AKAN_KELUAR')
  // A lease with DIPESAN adds no nights; if it did, A2 would be full for all of March.
  rent(a2, '2026-03-01', '2026-03-31', 'DIPESAN')
  const { figures, rowsOf } = reportOf(store, '2026-03')
  expect(figures).toMatchObject({ filled: 2, rooms: 3 })
  // 31 + 13 of 93 nights
  expect(rowsOf('Keterisian')).toEqual([
    ['Kamar terisi sekarang', '2 dari 3'],
    ['Malam terisi di rentang ini', '47%'],
    ['Rata-rata hari kosong per kamar', '16 hari'],
  ])
  // A2 and A3 have no type and share 13 of 62 nights. Natural order puts A2 before A10, so their
  // group comes first.
  expect(rowsOf('Terisi per jenis kamar')).toEqual([
    ['Tanpa jenis', 2, '21%'],
    ['Deluxe', 1, '100%'],
  ])
  // Rooms without a type fall under Tanpa AC but give no row for bathroom or window.
  expect(rowsOf('Terisi per fasilitas')).toEqual([
    ['Tanpa AC', 2, '21%'],
    ['AC', 1, '100%'],
    ['KM dalam', 1, '100%'],
    ['Ada jendela', 1, '100%'],
  ])
  // A second lease over the same days would make 62 nights; the cap at 31 keeps the room at 100%.
  rent(a10, '2026-03-01', null)
  expect(reportOf(store, '2026-03').rowsOf('Terisi per jenis kamar')).toContainEqual([
    ...['Deluxe', 1, '100%'],
  ])
  expect(reportOf(store, '2028-02')).toMatchObject({ to: '2028-02-29' })
})

test('who may not work with bills or deposits reads the report without them', async () => {
  const store = await testStore()
  // Read before another person signs in, as the full list to compare with.
  const { titles } = reportOf(store, '2026-03')
  const role = store.db.selectOne<{ id: string }>(
    "SELECT id FROM roles WHERE system_role = 'CASHIER'",
  )!
  const signInWith = (...permissions: string[]) => {
    updateRow(store.db, 'roles', { permissions_json: JSON.stringify(permissions) }, 'id = ?', [
      role.id,
    ])
    signInAs(store, addStaff(store, 'CASHIER'))
  }
  signInWith('reports.view')
  const report = reportOf(store, '2026-03')
  expect(titles.filter((title) => !report.titles.includes(title))).toEqual([
    ...['Belum bayar', 'Deposit yang Anda pegang'],
  ])
  // The key itself has to be absent, not merely undefined.
  expect(Object.keys(report.figures)).not.toContain('unpaid')
  expect(Object.keys(report.figures)).not.toContain('depositsHeld')
  // These two open bills and deposits, but without reports.view there is no report to put them in.
  signInWith('services.operate', 'services.manage')
  expect(() => reportOf(store, '2026-03')).toThrow('Anda tidak memiliki akses')
})
