/*
 * Runs lateFeeQuote over a table of bills without a database. Each case names only what differs;
 * quote fills in the rest, builds the invoice and payment rows with their JSON columns and asks
 * for the fee. Due day and grace days are the same throughout, so one expected startsOn holds for
 * the whole table.
 */
import { expect, test } from 'vitest'
import type { BillInvoice, BillPayment } from './invoice-rows'
import { lateFeeQuote } from './late-fee'

interface Case {
  /**
   * Left out, late_rule_json is null and the fee has to come out as 0.
   */
  rule?: object
  asOf: string
  base?: number
  /**
   * Amount, instant in UTC and alloc_json; a negative amount with voids cancels an earlier entry.
   */
  paid?: [number, string, object?][]
  waived?: object[]
}

/**
 * The cap is reached after ten days: 22 days would cost 220,000 and are cut to 100,000.
 */
const perDay = { mode: 'PER_DAY', amount_idr: 10_000, cap_idr: 100_000 }

/**
 * Due on 5 March with 3 days of grace, the last day without a fee is 8 March, so 10 March is 2
 * days late.
 */
function quote({ rule, asOf, base = 1_000_000, paid = [], waived }: Case) {
  const invoice = {
    due_on: '2025-03-05',
    grace_days: 3,
    late_rule_json: rule ? JSON.stringify(rule) : null,
    late_fee_waived_json: waived ? JSON.stringify(waived) : null,
  }
  // Ids follow the position in the list, which is how a later entry can cancel the first one as
  // p0.
  const payments = paid.map(([amount_idr, at, alloc], index) => ({
    id: `p${index}`,
    amount_idr,
    at,
    alloc_json: JSON.stringify(alloc ?? {}),
  }))
  // The zone decides the day of a payment: 18:00 UTC on 11 March is already 12 March in WIB, which
  // makes 4 late days and not 3.
  return lateFeeQuote(invoice as BillInvoice, {
    baseIdr: base,
    payments: payments as BillPayment[],
    asOf,
    zone: 'WIB',
  })
}

// Waivers come off after the cap: 5 days make 50,000, less 30,001 leaves 19,999. 250 bps of
// 1,234,567 are 30,864.175, expected as 30,864.
test.each<[Case, number, number]>([
  [{ rule: perDay, asOf: '2025-03-08' }, 0, 0],
  [{ rule: perDay, asOf: '2025-03-10' }, 2, 20_000],
  [{ rule: perDay, asOf: '2025-03-30' }, 22, 100_000],
  [{ rule: { ...perDay, cap_idr: 0 }, asOf: '2025-03-30' }, 22, 220_000],
  [{ rule: { mode: 'ONCE', amount_idr: 50_000 }, asOf: '2025-03-08' }, 0, 0],
  [{ rule: { mode: 'ONCE', amount_idr: 50_000 }, asOf: '2025-05-08' }, 61, 50_000],
  [{ rule: { mode: 'PERCENT', bps: 250 }, base: 1_234_567, asOf: '2025-03-09' }, 1, 30_864],
  [{ rule: { mode: 'OFF', amount_idr: 50_000 }, asOf: '2025-03-09' }, 1, 0],
  [{ asOf: '2025-03-09' }, 1, 0],
  [{ rule: perDay, asOf: '2025-03-10', waived: [{ amount: 30_000 }] }, 2, 0],
  [{ rule: perDay, asOf: '2025-03-13', waived: [{ amount: 30_000 }, { amount: 1 }] }, 5, 19_999],
  // What covers the bill stops the clock, in the business's own day.
  [
    {
      rule: perDay,
      asOf: '2025-03-30',
      paid: [
        [400_000, '2025-03-09T05:00:00Z'],
        [600_000, '2025-03-11T18:00:00Z'],
      ],
    },
    4,
    40_000,
  ],
  [{ rule: perDay, asOf: '2025-03-12', paid: [[999_999, '2025-03-01T05:00:00Z']] }, 4, 40_000],
  // A payment covers the bill until it is cancelled.
  ...(
    [
      ['2025-03-11', [], 0],
      ['2025-03-12', [], 1],
      ['2025-03-20', [[1_000_000, '2025-03-11T09:00:00Z']], 0],
      ['2025-03-20', [[1_000_000, '2025-03-14T05:00:00Z']], 3],
      // Another phone did so later.
      ['2025-03-12', [[-1_000_000, '2025-03-12T05:00:00Z', { voids: 'p0' }]], 1],
    ] as [string, NonNullable<Case['paid']>, number][]
  ).map(([asOf, more, days]): [Case, number, number] => [
    {
      rule: perDay,
      asOf,
      paid: [
        [1_000_000, '2025-03-01T05:00:00Z'],
        [-1_000_000, '2025-03-11T05:00:00Z', { voids: 'p0' }],
        ...more,
      ],
    },
    days,
    days * 10_000,
  ]),
  // What became the tenant's credit never does.
  [
    {
      rule: perDay,
      asOf: '2025-03-12',
      paid: [[1_000_000, '2025-03-01T05:00:00Z', { excess: 200_000 }]],
    },
    4,
    40_000,
  ],
])('%j: %i days late, %i rupiah', (late, days, amountIdr) =>
  expect(quote(late)).toMatchObject({ days, amountIdr, startsOn: '2025-03-09' }),
)
