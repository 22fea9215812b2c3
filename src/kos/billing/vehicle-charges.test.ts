/*
 * Pins down how parking is charged for parts of a month. The first test goes through arrival and
 * departure days with nothing billed yet, the second through what earlier bill lines already
 * cover.
 */
import { expect, test } from 'vitest'
import { type BilledParking, type ParkedVehicle, vehicleCharges } from './vehicle-charges'

/**
 * Two windows that follow on each other without a gap, of 31 and 28 days. The length of the window
 * divides the monthly fee, so one day costs a different amount in each.
 */
const windows = [
  { period: '2025-01', from: '2025-01-15', to: '2025-02-14' },
  { period: '2025-02', from: '2025-02-15', to: '2025-03-14' },
]

const parked = (fromOn: string, toOn: string | null): ParkedVehicle => ({
  leaseId: 'lease',
  plate: 'B 1 X',
  fromOn,
  toOn,
  feeCode: 'parkir',
  feeLabel: 'Parkir motor',
  monthlyIdr: 100_000,
  createdAt: '',
  updatedAt: '',
})

const came = (days: number) => `Parkir motor prorata ${days} hari (B 1 X)`
const left = (days: number) => `Parkir motor berhenti, kembali ${days} hari (B 1 X)`

// Both end days count. From 25 February to 14 March is 18 of 28 days: 100,000 × 18 / 28 = 64,286.
// In the last case, 10 to 14 February is 5 of 31 days, 16,129, and the 22 days after 20 February
// come back as 78,571.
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
  const lines = vehicleCharges(parked(from, to), windows, []).map(({ line }) => line)
  expect(lines.map(({ label, unitPriceIdr }) => [label, unitPriceIdr])).toEqual(charges)
})

test('what a bill has is not charged again, and days paid in advance come back', () => {
  // By default a line that charged the 18 days from 25 February to 14 March; each case overrides
  // only what it is about.
  const billed = (line: Partial<BilledParking>): BilledParking => ({
    leaseId: 'lease',
    kind: 'FEE',
    code: 'FEE:parkir',
    label: came(18),
    from: '2025-03-15',
    detail: { plate: 'B 1 X', on: '2025-02-25', to: '2025-03-14' },
    ...line,
  })
  const labels = (toOn: string | null, ...lines: BilledParking[]) =>
    vehicleCharges(parked('2025-02-25', toOn), windows, lines).map(({ line }) => line.label)
  expect(labels(null, billed({}))).toEqual([])
  // Paid up to 14 March but gone after the 12th, so the 13th and 14th come back.
  expect(labels('2025-03-12', billed({}))).toEqual([left(2)])
  expect(labels(null, billed({ detail: {} }))).toEqual([]) // from before lines had details
  // Without details the date of the line decides: the same label a year later doesn't count as
  // this charge.
  expect(labels(null, billed({ detail: {}, from: '2026-03-15' }))).toEqual([came(18)])
  // A line for another plate doesn't cover this vehicle, even with the same lease, code and day.
  expect(labels(null, billed({ detail: { plate: 'B 2 Y', on: '2025-02-25' } }))).toEqual([came(18)])
})
