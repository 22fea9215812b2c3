/*
 * Checks the bills of one lease from the stored row to the texts that people read: the order and
 * number of cards, the open balance, the lateness, the time of sending and the values for the
 * message template. Each test starts with a new store holding one lease and its bill schedule, and
 * addBill hangs invoices on that schedule. The labels for the length of a lease are tested at the
 * end and need none of this data.
 */
import { beforeEach, expect, test } from 'vitest'
import { addLease, addRoom } from '../../../test/rooms'
import { type TestApp, testStore } from '../../../test/store'
import { newRow } from '../../db/ids'
import { insertRow } from '../../db/rows'
import type { NewRow } from '../../db/schema/tables'
import { monthDate } from '../../values/days'
import { invoiceReviewItemOf } from '../billing/invoice-review-item'
import { invoiceTemplateValues } from '../billing/invoice-texts'
import { loadKosLease } from '../tenancies/lease-records'
import { leaseBillCards, listLeaseInvoices } from './lease-bills'
import { leasePeriodLabel } from './lease-period-text'

let app: TestApp
let leaseId: string
let scheduleId: string

beforeEach(async () => {
  app = await testStore()
  leaseId = addLease(app, addRoom(app, { code: 'A1' }))
  const schedule = newRow()
  scheduleId = schedule.id
  insertRow(app.db, 'bill_schedules', {
    ...schedule,
    app: 'KOS',
    ref_type: 'kos_lease',
    ref_id: leaseId,
    customer_id: loadKosLease(app.db, leaseId).customer_id,
    start_on: '2024-01-01',
  })
})

/**
 * Adds an issued bill of Rp1.000.000 for a month counted from January 2024. The count may pass 12:
 * month 30 is June 2026, with number A1-2606. Fields in the second argument win over these
 * defaults, as they are spread last.
 */
function addBill(month: number, bill: Partial<NewRow<'bill_invoices'>> = {}) {
  const row = newRow()
  const from = monthDate(2024, month, 1)
  insertRow(app.db, 'bill_invoices', {
    ...row,
    schedule_id: scheduleId,
    customer_id: loadKosLease(app.db, leaseId).customer_id,
    app: 'KOS',
    number: `A1-${from.slice(2, 4)}${from.slice(5, 7)}`,
    period: from.slice(0, 7),
    period_from: from,
    period_to: monthDate(2024, month, 31),
    due_on: from,
    status: 'ISSUED',
    subtotal_idr: 1_000_000,
    ...bill,
  })
  return row.id
}

test('a lease shows its newest bills', () => {
  // Months 1 to 30, put in out of order, so that the order of insertion can't pass for the sorting
  // by period.
  for (const month of [3, 1, 2, ...Array.from({ length: 27 }, (_, i) => i + 4)]) addBill(month)
  const store = app.app.store()
  expect(listLeaseInvoices(store, leaseId)).toHaveLength(30)
  // The last four signs of a testId are the year and month of the bill, so "2606" is June 2026.
  const periods = (max?: number) =>
    leaseBillCards(store, leaseId, max).map(({ testId }) => testId.slice(-4))
  expect(periods()).toEqual(['2606', '2605', '2604', '2603', '2602', '2601'])
  // The 24 newest of 30 bills are months 7 to 30, so the last card is July 2024.
  expect(periods(24).at(-1)).toBe('2407')
})

test('a bill tells what is still to pay, how late it is and when it was sent', () => {
  const invoice_id = addBill(3, {
    paid_idr: 400_000,
    status: 'PART',
    late_rule_json: JSON.stringify({ mode: 'ONCE', amount_idr: 10_000 }),
    sent_at: '2024-03-01T23:30:00.000Z',
    sent_by_device: 'B2',
  })
  const line = { invoice_id, kind: 'RENT', source: 'AUTO' }
  insertRow(app.db, 'bill_invoice_lines', {
    ...newRow(),
    ...line,
    label: 'Sewa',
    amount_idr: 1_000_000,
  })
  // A line of zero rupiah: the "rincian" below lists the rent and leaves this one out.
  insertRow(app.db, 'bill_invoice_lines', { ...newRow(), ...line, label: 'Air', amount_idr: 0 })
  const store = app.app.store()
  const [row] = listLeaseInvoices(store, leaseId)
  // Of Rp1.000.000, Rp400.000 is paid, which leaves Rp600.000. The days late are matched by a
  // pattern because they grow with the real date.
  expect(leaseBillCards(store, leaseId)).toMatchObject([
    {
      title: 'A1 · Sari Wijaya',
      subtitle: 'A1-2403 · Maret 2024 · jatuh tempo 1 Mar 2024',
      statusLabel: 'Sebagian',
      amountText: 'Rp1.000.000',
      secondAmountText: 'Sisa Rp600.000',
      lateText: expect.stringMatching(/^Telat \d+ hari$/),
    },
  ])
  // Half past eleven in the evening in Greenwich is the next morning in Jakarta.
  expect(invoiceReviewItemOf(app.db, row!).sentText).toBe(
    'Sudah dikirim dari HP B2 2 Mar 2024 06.30',
  )
  expect(invoiceTemplateValues(app.app.store(), row!)).toMatchObject({
    periode: '1 sampai 31 Mar 2024',
    rincian: 'Sewa: Rp1.000.000',
    sisa: 'Rp610.000', // with the late fee that no bill has yet
    tautan: null,
  })
})

test('leases run for months, a year or on and on', () => {
  // Twelve months is the one length told in years; 24 stays "24 bulan".
  expect([0, 1, 3, 12, 24].map(leasePeriodLabel)).toEqual([
    'Bulanan terus',
    '1 bulan',
    '3 bulan',
    '1 tahun',
    '24 bulan',
  ])
})
