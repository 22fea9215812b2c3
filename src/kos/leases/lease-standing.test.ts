/*
 * Runs leaseStanding over a table of cases, each with the expected tone, the expected texts, the
 * lease fields that matter and, where needed, bills or a renewal. The day is fixed at 5 March
 * 2026, so that the counted days stay the same.
 */
import { expect, test } from 'vitest'
import type { KosInvoiceRow } from '../billing/kos-invoices'
import type { KosLease } from '../tenancies/lease-records'
import { leaseStanding } from './lease-standing'

const today = '2026-03-05'
const bill = (daysLate: number, pendingLateFeeIdr = 0) =>
  ({ daysLate, balanceIdr: 500_000, pendingLateFeeIdr }) as KosInvoiceRow
const ending = { status: 'AKTIF', end_on: '2026-03-06' } as const

// In the late case two bills count: 500.000 + 500.000 + 20.000 pending fee = Rp1.020.000. The days
// come from the latest one, 40, and the bill that is 0 days late stays out.
test.each<[string, string[], Partial<KosLease>, { bills?: KosInvoiceRow[]; isRenewed?: boolean }]>([
  ['TERISI', [], { status: 'AKTIF', end_on: null }, { bills: [bill(0)] }],
  ['TERISI', [], { status: 'AKTIF', end_on: '2026-04-05' }, {}],
  ['AKAN_KOSONG', ['Kontrak habis besok'], ending, {}],
  ['TERISI', [], ending, { isRenewed: true }],
  [
    'TELAT',
    ['Telat 40 hari, belum dibayar Rp1.020.000', 'Kontrak habis besok'],
    ending,
    { bills: [bill(9), bill(40, 20_000), bill(0)] },
  ],
  [
    'AKAN_KOSONG',
    ['Keluar 2 hari lalu, belum dihitung'],
    { status: 'AKAN_KELUAR', move_out_on: '2026-03-03' },
    {},
  ],
  ['DIPESAN', ['Rencana masuk hari ini'], { status: 'DIPESAN', start_on: today }, {}],
  ['SELESAI', [], { ...ending, status: 'SELESAI' }, {}],
])('%s %j', (tone, now, lease, { bills = [], isRenewed = false }) => {
  const known = { invoices: bills, isRenewed, today }
  expect(leaseStanding(lease as KosLease, known)).toEqual({ tone, now })
})
