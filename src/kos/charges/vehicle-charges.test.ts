/*
 * Checks which days of parking are charged later or given back, over two periods of 31 and 28
 * days. Helpers build the rows of a vehicle, the terms and the bills; the tests compare label and
 * amount of the resulting lines. Without a bill, the terms on the first day of a period decide
 * what it asks for.
 */
import { expect, test } from 'vitest'
import { readTerms } from '../../billing/terms/read-terms'
import type { Day } from '../../values/days'
import type { MadeUpDays, MonthlyBill } from './monthly-days'
import { type ParkedVehicle, vehicleCharges } from './vehicle-charges'

const windows = [
  { period: '2025-01', from: '2025-01-15', to: '2025-02-14' },
  { period: '2025-02', from: '2025-02-15', to: '2025-03-14' },
]

/**
 * Coming is noted on the first day and leaving on the last, so a test sets by these dates alone
 * whether a bill went out before or after the news.
 */
const parked = (fromOn: string, toOn: string | null): ParkedVehicle => ({
  leaseId: 'lease',
  plate: 'B 1 X',
  fromOn,
  toOn,
  feeCode: 'parkir',
  feeLabel: 'Parkir motor',
  monthlyIdr: 100_000,
  createdAt: `${fromOn}T03:00:00.000Z`,
  updatedAt: `${toOn ?? fromOn}T03:00:00.000Z`,
  hasChanged: true,
})

const fee = { code: 'parkir', label: 'Parkir motor (B 1 X)', amount_idr: 100_000, per: 'ITEM' }

/** With the terms as the lease page writes them: they ask for what is there when a period begins. */
const chargesOf = (
  rows: ParkedVehicle[],
  { bills = [], madeUp = [] }: { bills?: MonthlyBill[]; madeUp?: MadeUpDays[] } = {},
) =>
  vehicleCharges('lease', rows, windows, {
    bills,
    madeUp,
    // The last day still counts as parked, so a vehicle that leaves on the first day of a period
    // has the fee for that period.
    termsOn: (day: Day) =>
      readTerms({
        fees: rows.some(({ fromOn, toOn }) => fromOn <= day && (!toOn || toOn >= day)) ? [fee] : [],
      }),
  }).map(({ line }) => [line.label, line.unitPriceIdr])

const came = (days: number) => `Parkir motor prorata ${days} hari (B 1 X)`
const left = (days: number) => `Parkir motor berhenti, kembali ${days} hari (B 1 X)`

// A share is days over the length of the period: 25 Feb to 14 Mar is 18 of 28 days, 64_286 of
// 100_000. From 10 to 20 Feb touches both periods: 5 of 31 days are charged, then 22 of the 28
// that the terms asked for come back.
test.each<[string, string | null, [string, number][]]>([
  ['2025-02-25', null, [[came(18), 64_286]]],
  ['2025-02-15', null, []], // the terms have the whole month
  ['2025-01-15', '2025-03-10', [[left(4), -14_286]]],
  ['2025-01-15', '2025-03-14', []],
  ['2025-02-25', '2025-02-25', [[came(1), 3571]]],
  ['2025-02-25', '2025-03-01', [[came(5), 17_857]]],
  [
    '2025-02-10',
    '2025-02-20',
    [
      [came(5), 16_129],
      [left(22), -78_571],
    ],
  ],
])('parked from %s to %s', (from, to, charges) => {
  expect(chargesOf([parked(from, to)])).toEqual(charges)
})

const sent = (from: Day, issuedAt: Day, hasFee: boolean): MonthlyBill => ({
  scheduleId: 's',
  from,
  issuedAt,
  isCancelled: false,
  lines: hasFee
    ? [{ code: 'FEE:parkir', label: 'Parkir motor × 2 (B 1 X, B 2)', count: 2, monthlyIdr: 80_000 }]
    : [],
})

// The bill covers only the second period; the first follows the terms at 100_000. So 2 of 31 days
// come back at that price, but all 28 days at the 80_000 that was billed. In the last case the
// vehicle was away from 21 to 28 February, 8 of 28 days.
test.each<[string, ParkedVehicle[], MonthlyBill, [string, number][]]>([
  [
    'went out before the vehicle came',
    [parked('2025-02-14', null)],
    sent('2025-02-15', '2025-02-10', false),
    [
      [came(1), 3226],
      [came(28), 100_000],
    ],
  ],
  [
    'went out before it had left, at an older price',
    [parked('2025-01-15', '2025-02-12')],
    sent('2025-02-15', '2025-02-10', true),
    [
      [left(2), -6452],
      [left(28), -80_000],
    ],
  ],
  [
    'left out a fee that is newer',
    [parked('2025-01-15', null)],
    sent('2025-02-15', '2025-02-10', false),
    [],
  ],
  [
    'has it once, and it was away in between',
    [parked('2025-01-15', '2025-02-20'), parked('2025-03-01', null)],
    sent('2025-02-15', '2025-02-10', true),
    [[left(8), -22_857]],
  ],
])('a bill that %s', (_, rows, bill, charges) => {
  expect(chargesOf(rows, { bills: [bill] })).toEqual(charges)
})

test('two plates in one field are one vehicle', () => {
  // The plate field equals the whole list in the label of the bill, whose count is 2; still only
  // one 80_000 comes back.
  const both = { ...parked('2025-01-15', '2025-02-12'), plate: 'B 1 X, B 2' }
  const bills = [sent('2025-02-15', '2025-02-10', true)]
  expect(chargesOf([both], { bills }).at(-1)).toEqual([
    'Parkir motor berhenti, kembali 28 hari (B 1 X, B 2)',
    -80_000,
  ])
})

test('one that stayed to the last day of the tenant is charged, although its month never began', () => {
  // The terms have no fee on any day of this period, so the price has to come from the row. 25
  // February to 2 March are 6 days.
  const lastPeriod = [{ period: '2025-02', from: '2025-02-15', to: '2025-03-02' }]
  // The page of the lease adds it from the next period on.
  const termsOn = (day: Day) => readTerms({ fees: day >= '2025-03-15' ? [fee] : [] })
  const none = { bills: [], madeUp: [] }
  const charges = vehicleCharges('lease', [parked('2025-02-25', null)], lastPeriod, {
    ...none,
    termsOn,
  })
  expect(charges.map(({ line }) => line.label)).toEqual([came(6)])
})

test('what a bill has is not charged again, and days paid in advance come back', () => {
  const billed = (line: Partial<MadeUpDays>): MadeUpDays => ({
    leaseId: 'lease',
    code: 'FEE:parkir',
    label: came(18),
    on: '2025-02-25',
    days: 18,
    amountIdr: 64_286,
    plate: 'B 1 X',
    isCancelled: false,
    ...line,
  })
  const labels = (toOn: string | null, line: Partial<MadeUpDays>) =>
    chargesOf([parked('2025-02-25', toOn)], { madeUp: [billed(line)] }).map(([label]) => label)
  expect(labels(null, {})).toEqual([])
  // 16 days were used and 18 charged, so 2 come back.
  expect(labels('2025-03-12', {})).toEqual([left(2)])
  // From before lines had details.
  expect(labels(null, { plate: undefined, on: '2025-03-14' })).toEqual([])
  // The plate is now read from the end of the label. 14 March 2025 is the last day of the period
  // and still counts; a year later lies outside, so all 18 days are charged again.
  expect(labels(null, { plate: undefined, on: '2026-03-14' })).toEqual([came(18)])
  expect(labels(null, { plate: 'B 2 Y' })).toEqual([came(18)])
})
