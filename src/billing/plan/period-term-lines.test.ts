/*
 * Checks which lines the fees, add-ons and reliefs of a terms document bring to the bill of one
 * month. The cases go through `readTerms` first, so its defaults, such as the code as label where
 * none is given, take part in the results of `periodTermLines`. Something that isn't charged is
 * expected to have no line, not a line with an amount of zero.
 */
import { expect, test } from 'vitest'
import { monthlyTerms } from '../../../test/billing'
import { readTerms } from '../terms/read-terms'
import type { TermsDocument } from '../terms/terms'
import { periodTermLines } from './period-term-lines'

/**
 * Cycles without a `from` count from January 2025, whichever month is asked for.
 */
const linesOf = (terms: TermsDocument, period = '2025-01', occupants = 1) =>
  periodTermLines(readTerms(monthlyTerms(terms)), { period, firstPeriod: '2025-01', occupants })

const parking = { code: 'parkir', label: 'Parkir motor', amount_idr: 100_000 }

test('fees count by room, person or piece', () => {
  const fees = [parking, { ...parking, per: 'ITEM', qty: 2 }, { ...parking, per: 'PERSON' }]
  const amounts = (occupants: number) =>
    linesOf({ fees }, '2025-01', occupants).map(({ qtyMilli, amountIdr }) => [qtyMilli, amountIdr])
  expect(amounts(3)).toEqual([
    [1000, 100_000],
    [2000, 200_000],
    [3000, 300_000],
  ])
  // With nobody living there the fee per person has quantity 0 and its line drops out; the other
  // two don't depend on the occupants.
  expect(amounts(0)).toEqual([
    [1000, 100_000],
    [2000, 200_000],
  ])
})

// Listed months win over the interval, and an empty list falls back to it. `from` cuts off what is
// earlier: with 2025-03, January 2025 is out and January 2026 is in.
test.each([
  [{ every_months: 3 }, ['2025-01', '2025-04', '2025-07', '2025-10', '2026-01']],
  [{ every_months: 3, from: '2025-02' }, ['2025-02', '2025-05', '2025-08', '2025-11']],
  [{ months: [6, 12] }, ['2025-06', '2025-12']],
  [{ months: [1, 6], from: '2025-03' }, ['2025-06', '2026-01']],
  [{ every_months: 12, months: [] }, ['2025-01', '2026-01']],
])('a fee of the cycle %j is charged in %j', (cycle, charged) => {
  const year = Array.from(
    { length: 12 },
    (_, month) => `2025-${String(month + 1).padStart(2, '0')}`,
  )
  const fees = [{ ...parking, cycle }]
  expect([...year, '2026-01'].filter((period) => linesOf({ fees }, period).length > 0)).toEqual(
    charged,
  )
})

// `undefined` means that no relief line comes. The fee is the ceiling: 12,000 bps count as 10,000,
// while 3,333 bps of 100,000 are 33,330.
test.each<[object[], number | undefined]>([
  [[{ mode: 'FREE' }], -100_000],
  [[{ mode: 'AMOUNT', amount_idr: 150_000 }], -100_000],
  [[{ mode: 'AMOUNT', amount_idr: 30_000 }], -30_000],
  [[{ mode: 'AMOUNT' }], undefined],
  [[{ mode: 'PERCENT', bps: 12_000 }], -100_000],
  [[{ mode: 'PERCENT', bps: 3333 }], -33_330],
  [[{ mode: 'FREE', from: '2025-01', until: '2025-01' }], -100_000],
  // Only the first of two reliefs counts, also where it doesn't hold.
  [[{ mode: 'FREE', from: '2025-02' }, { mode: 'FREE' }], undefined],
  [[{ mode: 'FREE', until: '2024-12' }], undefined],
  [[{ mode: 'GIFT' }], undefined],
])('the relief %j lightens a fee of 100.000 by %s', (reliefs, amount) => {
  const relief = reliefs.map((entry) => ({ code: 'parkir', ...entry }))
  expect(linesOf({ fees: [parking], relief })[1]?.amountIdr).toBe(amount)
})

test('lines stand in order and say what they are', () => {
  const lines = linesOf({
    fees: [parking],
    addons: [{ code: 'tv', amount_idr: 25_000 }],
    relief: [{ code: 'parkir', mode: 'FREE', reason_id: 'r1' }],
  })
  expect(lines).toMatchObject([
    { kind: 'FEE', code: 'FEE:parkir', label: 'Parkir motor' },
    { kind: 'ADDON', code: 'ADDON:tv', label: 'tv', amountIdr: 25_000 },
    {
      kind: 'DISCOUNT',
      code: 'RELIEF:parkir',
      label: 'Keringanan parkir motor',
      detail: { relief: 'FREE', reasonId: 'r1' },
    },
  ])
})
