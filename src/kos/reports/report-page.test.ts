/*
 * Follows one house with a deposit through the page, the PDF lines, the workbook and the list of
 * held deposits. The customer's name begins with an equals sign, so the tests can see that it
 * stays plain text in each form. The last test posts credits against a lease and checks which of
 * them count as held.
 */
import { afterEach, expect, test } from 'vitest'
import { setMoment, tenantWithBills } from '../../../test/bills'
import { postCustomerCredit } from '../../backoffice/customers/customer-credit'
import { readXlsxRows } from '../../data_io/xlsx-reader'
import { readZipEntries, zipEntryText } from '../../data_io/zip-reader'
import { nowIso, setAppClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import { insertRow, updateRow } from '../../db/rows'
import type { Delivery } from '../../printing/delivery'
import { addLeaseDeposit } from '../leases/lease-money'
import { kosReport } from './kos-report'
import { reportLines } from './report-page'
import { shiftMonth } from './shift-month'

afterEach(() => setAppClock(undefined))

/**
 * A delivery need not hold a file; the check narrows the type and stops the test when there is
 * none.
 */
const fileOf = (delivery: Delivery) => {
  if (!('file' in delivery)) throw new Error('Nothing to share')
  return delivery.file
}

async function houseWithDeposit() {
  const store = await tenantWithBills()
  const { app, db, leaseId, customerId } = store
  addLeaseDeposit(app.store(), leaseId, 500_000)
  updateRow(db, 'customers', { name: '=SUM(1+1) · Sari' }, 'id = ?', [customerId])
  for (const plate of ['B 1', 'B 2']) {
    insertRow(db, 'kos_lease_vehicles', { ...newRow(), lease_id: leaseId, kind: 'MOTOR', plate })
  }
  return store
}

test('the page turns from month to month and reads like the house speaks', async () => {
  const { core } = await houseWithDeposit()
  // Without a month the page takes the current one, and the clock of this store stands in February
  // 2026.
  expect(core.reports.month()).toMatchObject({
    month: '2026-02',
    tiles: expect.arrayContaining([
      { figure: 'depositsHeld', label: 'Deposit dipegang', amount: 500_000 },
    ]),
  })
  expect([shiftMonth('2026-01', -1), shiftMonth('2025-12', 1)]).toEqual(['2025-12', '2026-01'])
  // Vehicles, unpaid bills and deposits are shown as they stand now, so they appear even in a
  // report of the year before.
  const { tables } = core.reports.month('2025-12')
  expect(tables.at(-1)!.title).toBe('Rekap per jenis sewa 2025')
  const table = (title: string) => tables.find((shown) => shown.title === title)!
  expect(table('Kendaraan terdaftar').rows).toEqual([['Motor', '2']])
  expect(table('Belum bayar')).toMatchObject({
    headings: ['Umur', 'Tagihan', 'Jumlah'],
    rows: expect.arrayContaining([['Lewat 1–30 hari', '1', 'Rp1.000.000']]),
  })
  expect(table('Deposit yang Anda pegang').rows.at(-1)).toEqual(['Total', 'Rp500.000'])
})

test('the PDF holds the same tables', async () => {
  const { app, core } = await houseWithDeposit()
  const lines = reportLines(kosReport(app.store(), '2026-03'))
  expect(lines.slice(0, 3)).toEqual(['Rentang 1 Mar 2026 sampai 31 Mar 2026', '', 'KETERISIAN'])
  expect(lines).toContain('101 · =SUM(1+1) · Sari · Rp500.000')
  // Index 0 is the title itself, so index 1 is the first line below it.
  expect(lines.slice(lines.indexOf('TAMU MENGINAP'))[1]).toBe('Belum ada data.')
  expect(fileOf(core.reports.pdf('2026-03'))).toMatchObject({
    name: 'laporan-kos-2026-03.pdf',
    type: 'application/pdf',
  })
})

test('the workbook holds numbers to count with, and no name becomes a formula', async () => {
  const { core } = await houseWithDeposit()
  const { name, content } = fileOf(core.reports.xlsx('2026-03'))
  expect(name).toBe('laporan-kos-2026-03.xlsx')
  const rows = [...(await readXlsxRows(content))]
  expect(rows[0]!.cells).toEqual(['Laporan kos', '2026-03-01 sampai 2026-03-31'])
  const deposit = rows.find(({ cells }) => cells[1]?.startsWith('=SUM'))!
  // The reader gives every cell as text; numericCells tells that only the amount, at index 2, was
  // stored as a number.
  expect(deposit.cells).toEqual(['101', '=SUM(1+1) · Sari', '500000'])
  expect([...deposit.numericCells]).toEqual([2])
  const sheet = await zipEntryText(readZipEntries(content), 'xl/worksheets/sheet1.xml')
  expect(sheet).not.toContain('<f>')
  // Text for ever: also when somebody edits the cell.
  expect(sheet).toMatch(/<c r="B\d+" s="2" t="inlineStr"><is><t xml:space="preserve">=SUM/)
})

test('deposits are listed by lease, the largest first', async () => {
  const { app, core, leaseId, customerId } = await houseWithDeposit()
  const credit = (refType: string, refId: string, amount: number) =>
    postCustomerCredit(app.store(), {
      customerId,
      amount,
      kind: 'ADJUST',
      note: '',
      at: nowIso(),
      refType,
      refId,
    })
  // Counts together with the deposit of the same lease: 500,000 + 100,000 = 600,000.
  credit('kos_booking', leaseId, 100_000)
  // No lease has this id, so the amount is neither listed nor in the total.
  credit('kos_deposit', 'gone', 900_000)
  expect(core.reports.heldDeposits()).toMatchObject({
    totalText: 'Rp600.000',
    rows: [{ leaseId, title: '101 · =SUM(1+1) · Sari', heldText: 'Rp600.000' }],
  })
  // Taken off wholly as kos_deposit, though 100,000 came in as kos_booking. The lease is summed
  // over both, so it reaches zero and its row goes.
  credit('kos_deposit', leaseId, -600_000)
  expect(core.reports.heldDeposits()).toMatchObject({ totalText: 'Rp0', rows: [] })
  setMoment('2026-03-02T03:00:00Z')
  expect(kosReport(app.store(), '2026-03').figures.depositsHeld).toBe(0)
})
