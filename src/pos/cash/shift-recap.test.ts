/*
 * Checks the shift recap against a real test store, from opening the shift to the printed text.
 * The first test fills a shift with sales, a refund and a cash movement, closes it short and
 * compares the recap line by line. The second makes the recap fail after the close and then
 * succeed. Sales are inserted straight into the tables, which also lets one arrive after its shift
 * was closed.
 */
import { expect, test } from 'vitest'
import { type TestApp, testStore } from '../../../test/store'
import { newRow } from '../../db/ids'
import { insertRow } from '../../db/rows'

interface TestSale {
  grand_total: number
  change_amount?: number
  due_amount?: number
  status?: string
}

function addSale({ db }: TestApp, shift_id: string, method: string, sale: TestSale) {
  const { id, ...stamps } = newRow()
  // What the customer handed over, before change: 1.250.300 with 49.700 change makes 1.300.000. A
  // debt lowers it: 900.000 with 100.000 still due makes 800.000.
  const amount = sale.grand_total + (sale.change_amount ?? 0) - (sale.due_amount ?? 0)
  insertRow(db, 'sales', {
    ...stamps,
    id,
    shift_id,
    number: id,
    idempotency_key: id,
    at: stamps.created_at,
    ...sale,
  })
  insertRow(db, 'payments', {
    id: newRow().id,
    sale_id: id,
    at: stamps.created_at,
    created_at: stamps.created_at,
    method,
    amount,
    verification_status: method === 'CASH' ? null : 'PENDING',
  })
  return id
}

async function recapText({ core }: TestApp, shiftId: string) {
  const recap = await core.cash.deliverShiftRecap(shiftId)
  return 'text' in recap ? recap.text : ''
}

test('the recap tells what the shift took, held and lacked', async () => {
  const store = await testStore()
  const { cash } = store.core
  const { id } = cash.openShift(100_000)
  const rent = addSale(store, id, 'CASH', { grand_total: 1_250_300, change_amount: 49_700 })
  addSale(store, id, 'TRANSFER', { grand_total: 900_000, due_amount: 100_000 })
  // A voided sale has its own line in the recap and must be missing from the count, the totals and
  // the expected cash.
  addSale(store, id, 'CASH', { grand_total: 5000, status: 'VOIDED' })
  cash.recordShiftCash({ type: 'OUT', amount: 45_000, reason: 'beli lampu' })
  const { created_at } = newRow()
  insertRow(store.db, 'refunds', {
    id: newRow().id,
    sale_id: rent,
    shift_id: id,
    number: 'RFD-1',
    idempotency_key: 'refund-1',
    at: created_at,
    created_at,
    method: 'CASH',
    total: 50_000,
  })
  // 100.000 opening + 1.250.300 cash sale - 45.000 taken out - 50.000 refunded = 1.255.300. The
  // change is not in the drawer, and the transfer never was.
  expect(cash.shift().shift).toMatchObject({
    expectedCash: 1_255_300,
    drawer: expect.arrayContaining([{ label: 'Kas keluar', amount: '-Rp45.000' }]),
  })
  cash.closeShift({ shiftId: id, countedCash: 1_250_000, note: 'uang kecil kurang' })
  // Sent by another phone after the close.
  addSale(store, id, 'CASH', { grand_total: 10_000 })

  const lines = (await recapText(store, id)).split('\n')
  // The recap is laid out for 32 characters a line; a longer label or amount would show up here.
  expect(lines.every((line) => line.length <= 32)).toBe(true)
  expect(lines.slice(0, 2).map((line) => line.trim())).toEqual(['Kos Melati', 'REKAP SHIFT'])
  // Skips the heading and turns the padding before the last word of a line into " | ", so the
  // expected lines don't depend on column widths. The late sale raises the cash sales to
  // 1.260.300, but "Seharusnya" stays at the 1.255.300 of the close, and so does the difference of
  // -5.300.
  expect(lines.slice(8).map((line) => line.replace(/ {2,}(?=\S+$)/, ' | '))).toEqual([
    'Jumlah transaksi | 3',
    'Total penjualan | 2.160.300',
    'Belum dibayar | 100.000',
    'Void (1) | 5.000',
    'Refund (1) | 50.000',
    '-'.repeat(32),
    'Per metode bayar',
    '  Tunai | 1.260.300',
    '  Transfer | 800.000',
    'Refund per metode',
    '  Tunai (1) | -50.000',
    'Belum terverifikasi',
    '  Perlu cek (1) | 800.000',
    '-'.repeat(32),
    'Kas laci',
    '  Modal awal | 100.000',
    '  Penjualan tunai | 1.260.300',
    '  Kas masuk | 0',
    '  Kas keluar | -45.000',
    '  Refund tunai | -50.000',
    'Seharusnya | 1.255.300',
    'Dihitung | 1.250.000',
    'Selisih (kurang) | -5.300',
    '-'.repeat(32),
    'Kas masuk/keluar',
    '  - beli lampu | 45.000',
    'Catatan: uang kecil kurang',
    '',
    'Kasir | Supervisor',
    '',
    '',
    '(________) | (________)',
  ])
})

test('a recap that failed leaves the shift closed and can be made again', async () => {
  const store = await testStore()
  const { cash } = store.core
  const { id } = cash.openShift(0)
  // The recap needs the business profile, so taking it away makes the recap fail without touching
  // the shift. The temporary table keeps the row for putting it back.
  store.db.execute('CREATE TEMP TABLE kept AS SELECT * FROM business_profile')
  store.db.execute('DELETE FROM business_profile')
  cash.closeShift({ shiftId: id, countedCash: 0, note: '' })
  await expect(recapText(store, id)).rejects.toThrow('Profil usaha belum diatur')
  store.db.execute('INSERT INTO business_profile SELECT * FROM kept')
  // No shift is open any more, although the first recap failed.
  expect(cash.shift().shift).toBeUndefined()
  // A shift without payments shows a dash under the payment methods.
  expect(await recapText(store, id)).toContain('Per metode bayar\n  -\n')
})
