/*
 * Feeds bills and their lines through the checks and then through the display status, since the
 * second depends on the result of the first. The table shows which checks fall away once a bill is
 * READY; two smaller tests cover sent bills and the wording of periods.
 */
import { expect, test } from 'vitest'
import type { Row } from '../../db/schema/tables'
import { invoiceChecks, invoiceDisplayStatus, invoicePeriodText } from './invoice-view'

const line = (detail: object, amount_idr = 0) => ({
  kind: 'ELECTRICITY' as 'ELECTRICITY' | 'RENT',
  label: 'Listrik (menunggu angka meteran)',
  amount_idr,
  detail_json: JSON.stringify(detail),
})
const waiting = line({ waiting: true, reason: 'CONFLICT' })
const spike = line({ spikeX10: 25 })
/**
 * One rupiah above a rent of 1,000,000, and equal to the rent of 1,000,001 used below: only a
 * charge strictly above the rent is reported.
 */
const metered = line({ toMilli: 13_400_000 }, 1_000_001)
const rentOf = (amount_idr: number) => ({ ...line({}, amount_idr), kind: 'RENT' as const })
const twoPhones = JSON.stringify(['HP1', '', 'HP2'])

type Status = Row<'bill_invoices'>['status']

// Columns: stored status, lines, devices that edited the bill, status shown, and the texts of the
// checks in the order they are found.
test.each<[Status, ReturnType<typeof line>[], string | null, string, string[]]>([
  ['DRAFT', [], null, 'READY', []],
  [
    'DRAFT',
    [spike],
    twoPhones,
    'CHECK',
    ['Listrik naik 2,5×, cek lagi?', 'Diubah di 2 HP (lihat riwayat)'],
  ],
  ['DRAFT', [line({ spikeX10: 30 })], null, 'CHECK', ['Listrik naik 3×, cek lagi?']],
  [
    'DRAFT',
    [rentOf(1_000_000), metered],
    null,
    'CHECK',
    ['Listrik lebih mahal dari sewa, cek lagi'],
  ],
  ['DRAFT', [rentOf(1_000_001), metered], null, 'READY', []],
  // Several months were paid at once: there is nothing to compare with.
  ['DRAFT', [metered], null, 'READY', []],
  ['READY', [rentOf(1_000_000), metered], null, 'READY', []],
  // Somebody has looked at it: only a missing reading holds it up.
  ['READY', [spike], twoPhones, 'READY', []],
  ['READY', [waiting], null, 'CHECK', ['Listrik (menunggu angka meteran)']],
  ['WAITING_METER', [waiting], null, 'WAITING', ['Listrik (menunggu angka meteran)']],
])('a bill that is %s with %j reads %s', (status, lines, edited_devices_json, shown, texts) => {
  const checks = invoiceChecks({ status, edited_devices_json }, lines)
  expect(checks.map(({ text }) => text)).toEqual(texts)
  expect(invoiceDisplayStatus({ status, sent_at: null }, checks)).toBe(shown)
})

// The sent time matters for ISSUED alone; a partly paid bill reads PART whether it was sent or
// not.
test('an issued bill shows whether it was sent', () => {
  const shown = (status: Status, sent_at: string | null) =>
    invoiceDisplayStatus({ status, sent_at }, [])
  expect([
    shown('ISSUED', null),
    shown('ISSUED', '2026-01-01'),
    shown('PART', '2026-01-01'),
  ]).toEqual(['ISSUED', 'SENT', 'PART'])
})

// The year is written once and belongs to the last day, so a period from December 2024 to January
// 2025 shows only 2025.
test.each([
  ['2025-03-01', '2025-03-31', '1 sampai 31 Mar 2025'],
  ['2025-03-15', '2025-04-14', '15 Mar sampai 14 Apr 2025'],
  ['2024-12-15', '2025-01-14', '15 Des sampai 14 Jan 2025'],
])('%s to %s reads "%s"', (period_from, period_to, text) =>
  expect(invoicePeriodText({ period_from, period_to })).toBe(text),
)
