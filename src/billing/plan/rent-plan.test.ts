/*
 * Checks the whole path from stored terms to planned bills: where periods begin and end, what rent
 * each one costs, which terms and occupants count, and what stops the plan. Most cases are tables
 * run through `plan`, which builds a lease and a history with one version of the terms. The
 * results are read from `windows` where the days matter and from `periods` where the lines matter,
 * because a period without lines or with an issued bill appears only in the former.
 */
import { expect, test } from 'vitest'
import { charge, monthlyTerms } from '../../../test/billing'
import { readTerms } from '../terms/read-terms'
import type { TermsDocument } from '../terms/terms'
import { hasPeriodIn, invoiceNumberFor, planRentPeriods, type RentPlanInput } from './rent-plan'
import type { ChargeLineDraft, LeaseBillingRef } from './rent-plan-types'

/**
 * One lease and the day up to which it is planned. `end` and `moveOut` may both be absent, and
 * then only `until` stops the walk.
 */
interface Case {
  start: string
  until: string
  end?: string
  moveOut?: string
  terms?: TermsDocument
  /**
   * Spread last in `plan`, so it can replace the history, the occupants or any other input built
   * there.
   */
  input?: Partial<RentPlanInput>
  charges?: ChargeLineDraft[]
}

const refOf = ({ start, end, moveOut }: Case): LeaseBillingRef => ({
  scheduleId: 's1',
  numberBase: 'A-01',
  leaseNumber: 'KS0001',
  startOn: start,
  endOn: end ?? null,
  moveOutOn: moveOut ?? null,
  needsLeaseNumber: false,
})

/**
 * The single version of the terms takes effect on the start day, because `termsOn` throws for a
 * billed day on which no terms hold. With `occupants` null, the number in the terms counts.
 */
function plan(schedule: Case) {
  const { start, until, terms, input, charges } = schedule
  const document = monthlyTerms(terms)
  const ref = refOf(schedule)
  const history = [{ effectiveOn: start, document, terms: readTerms(document), at: '' }]
  return planRentPeriods({ ref, terms: history, occupants: null, until, ...input }, charges)
}

const fixedDay = (day: number) => ({ rule: 'FIXED_DAY', day })
const rent = (changes: object = {}) => ({ monthly_idr: 1_500_000, ...changes })

// A start on the 31st gives February 28 and then March 31 again: each boundary is worked out from
// the original day, not from the one before. With fixed day 10 and a start on January 5, the first
// period runs through February 9, as it takes in the days before the fixed day. `until` decides
// only whether a period begins, so it doesn't shorten the last one, while an end or a move-out
// does.
test.each<[Case, string[]]>([
  [
    { start: '2025-01-31', until: '2025-04-30' },
    [
      '2025-01-31..2025-02-27',
      '2025-02-28..2025-03-30',
      '2025-03-31..2025-04-29',
      '2025-04-30..2025-05-30',
    ],
  ],
  [
    { start: '2024-12-15', until: '2025-01-15' },
    ['2024-12-15..2025-01-14', '2025-01-15..2025-02-14'],
  ],
  [
    { start: '2025-01-15', until: '2025-02-28', terms: { due: fixedDay(1) } },
    ['2025-01-15..2025-01-31', '2025-02-01..2025-02-28'],
  ],
  [
    { start: '2025-01-05', until: '2025-02-28', terms: { due: fixedDay(10) } },
    ['2025-01-05..2025-02-09', '2025-02-10..2025-03-09'],
  ],
  [
    { start: '2025-01-31', until: '2025-04-30', terms: { due: fixedDay(31) } },
    [
      '2025-01-31..2025-02-27',
      '2025-02-28..2025-03-30',
      '2025-03-31..2025-04-29',
      '2025-04-30..2025-05-30',
    ],
  ],
  // The last day of a stay still begins a period; the earlier of the two ends counts.
  [
    { start: '2025-01-15', until: '2025-12-31', end: '2025-02-15' },
    ['2025-01-15..2025-02-14', '2025-02-15..2025-02-15'],
  ],
  [
    { start: '2025-01-15', until: '2025-12-31', end: '2025-06-14', moveOut: '2025-02-03' },
    ['2025-01-15..2025-02-03'],
  ],
  [{ start: '2025-01-15', until: '2025-01-14' }, []],
  [
    { start: '2025-01-05', until: '2025-01-08', terms: { due: fixedDay(10) } },
    ['2025-01-05..2025-02-09'],
  ],
])('the periods of %j', (schedule, periods) => {
  const { windows } = plan(schedule)
  expect(windows.map(({ from, to }) => `${from}..${to}`)).toEqual(periods)
  // `hasPeriodIn` works out a month without walking there, so it has to agree with the walk. The
  // list also holds months before the start and after the end, where it must say no.
  const terms = readTerms(monthlyTerms(schedule.terms))
  const months = ['2024-11', '2024-12', '2025-01', '2025-02', '2025-03', '2025-04', '2025-05']
  expect(
    months.filter((month) => hasPeriodIn(month, refOf(schedule), terms, schedule.until)),
  ).toEqual(windows.map(({ period }) => period))
})

// Shares go by the length of the month in which the days begin, both ends counted. January 15 to
// 31 is 17 days: 1,500,000 × 17 / 31 gives 822,581. June 15 to 20 is 6 days of 30, so 300,000.
// Without proration the same days cost a whole month, which is why a start before the fixed day
// can put two full rents on one bill. A price for three months stands on the first and the fourth
// bill, while the fee comes monthly.
test.each<[string, Case, Record<string, [string, number][]>]>([
  [
    'a short first period, by its days',
    {
      start: '2025-01-15',
      until: '2025-02-01',
      terms: { due: fixedDay(1), rent: rent({ prorate_in: true }) },
    },
    { '2025-01': [['Sewa kamar (17 hari)', 822_581]], '2025-02': [['Sewa kamar', 1_500_000]] },
  ],
  [
    'a short first period as a whole month',
    { start: '2025-01-15', until: '2025-01-31', terms: { due: fixedDay(1), rent: rent() } },
    { '2025-01': [['Sewa kamar', 1_500_000]] },
  ],
  [
    'days before the fixed day beside the whole period',
    {
      start: '2025-01-05',
      until: '2025-01-31',
      terms: { due: fixedDay(10), rent: rent({ prorate_in: true }) },
    },
    {
      '2025-01': [
        ['Sewa kamar (5 hari)', 241_935],
        ['Sewa kamar', 1_500_000],
      ],
    },
  ],
  [
    'the same days as a whole month',
    { start: '2025-01-05', until: '2025-01-31', terms: { due: fixedDay(10), rent: rent() } },
    {
      '2025-01': [
        ['Sewa kamar', 1_500_000],
        ['Sewa kamar', 1_500_000],
      ],
    },
  ],
  [
    'somebody who leaves before the first fixed day',
    {
      start: '2025-01-05',
      until: '2025-01-31',
      end: '2025-01-08',
      terms: { due: fixedDay(10), rent: rent({ prorate_in: true, prorate_out: true }) },
    },
    { '2025-01': [['Sewa kamar (4 hari)', 193_548]] },
  ],
  [
    'a short last period, by its days',
    {
      start: '2025-05-15',
      until: '2025-12-31',
      end: '2025-06-20',
      terms: { rent: rent({ prorate_out: true }) },
    },
    { '2025-05': [['Sewa kamar', 1_500_000]], '2025-06': [['Sewa kamar (6 hari)', 300_000]] },
  ],
  [
    'a short last period as a whole month',
    { start: '2025-06-15', until: '2025-12-31', end: '2025-06-20', terms: { rent: rent() } },
    { '2025-06': [['Sewa kamar', 1_500_000]] },
  ],
  [
    'three months at once, with a fee in each',
    {
      start: '2025-01-15',
      until: '2025-04-15',
      terms: {
        rent: rent({ period_months: 3, period_price_idr: 4_200_000 }),
        fees: [{ code: 'sampah', amount_idr: 20_000 }],
      },
    },
    {
      '2025-01': [
        ['Sewa 3 bulan', 4_200_000],
        ['sampah', 20_000],
      ],
      '2025-02': [['sampah', 20_000]],
      '2025-03': [['sampah', 20_000]],
      '2025-04': [
        ['Sewa 3 bulan', 4_200_000],
        ['sampah', 20_000],
      ],
    },
  ],
  [
    'a room without rent, only where something else is charged',
    {
      start: '2025-01-01',
      until: '2025-03-01',
      terms: { rent: { monthly_idr: 0 } },
      charges: [charge('2025-02', { qtyMilli: 65_500, unitPriceIdr: 1_333, fixedIdr: 10_000 })],
    },
    { '2025-02': [['Perbaikan: kunci', 97_312]] },
  ],
])('rent of %s', (_, schedule, bills) => {
  // Months without a line are missing from `periods`, so the expected object also tells which
  // bills must not exist.
  const planned = plan(schedule).periods.map(({ period, lines }) => [
    period,
    lines.map(({ label, amountIdr }) => [label, amountIdr]),
  ])
  expect(Object.fromEntries(planned)).toEqual(bills)
})

// The January period takes the first terms: 5 days back from January 20 is January 15. The
// February one begins after the change, so 10 days back from February 20 is February 10, with 7
// days of grace. Its first day stays the 20th because `walkPeriods` gets only the terms of the
// start day.
test('a bill is due on its first day, and is drafted and dated by the terms of that day', () => {
  const document = monthlyTerms({
    grace_days: 7,
    due: { rule: 'FIXED_DAY', draft_days_before: 10 },
  })
  const later = { effectiveOn: '2025-02-01', document, terms: readTerms(document), at: '' }
  const first = monthlyTerms()
  const terms = [
    { effectiveOn: '2025-01-20', document: first, terms: readTerms(first), at: '' },
    later,
  ]
  const { periods } = plan({ start: '2025-01-20', until: '2025-02-20', input: { terms } })
  // A new due rule never moves periods that were agreed.
  expect(periods).toMatchObject([
    { dueOn: '2025-01-20', draftOn: '2025-01-15', graceDays: 3, number: 'A01-2501' },
    { dueOn: '2025-02-20', draftOn: '2025-02-10', graceDays: 7, number: 'A01-2502' },
  ])
  // Everything but plain letters and digits falls out of the base, here the space, the slash and
  // the accented letter.
  expect(
    invoiceNumberFor(
      { numberBase: 'b 2/é', leaseNumber: 'KS7', needsLeaseNumber: true },
      '2025-12',
    ),
  ).toBe('B2-2512-KS7')
})

// On February 1 both count, as the last day of a stay is included; on March 1 one is left. January
// is issued, so it keeps its window but gets no bill.
test('only people living there on the first day count, and issued periods only keep their window', () => {
  const occupants = [
    { fromOn: '2025-01-01', toOn: null },
    { fromOn: '2025-01-02', toOn: '2025-02-01' },
  ]
  const terms = { fees: [{ code: 'air', amount_idr: 10_000, per: 'PERSON' }] }
  const input = { occupants, isIssued: (period: string) => period === '2025-01' }
  const { periods, windows } = plan({ start: '2025-01-01', until: '2025-03-01', terms, input })
  expect(windows).toHaveLength(3)
  // The rent line comes first, so index 1 is the fee per person.
  expect(periods.map(({ period, lines }) => [period, lines[1]?.qtyMilli])).toEqual([
    ['2025-02', 2000],
    ['2025-03', 1000],
  ])
})

test('what no bill can be planned from stops the plan', () => {
  // Returns a function, because `toThrow` has to make the call itself to catch the error.
  const failing = (terms: TermsDocument) => () =>
    plan({ start: '2025-01-01', until: '2025-01-31', terms })
  expect(failing({ rent: {} })).toThrow('rent.monthly_idr')
  expect(failing({ due: {} })).toThrow('due.rule')
  expect(failing({ fees: [{ code: 'parkir' }] })).toThrow('fees.amount_idr')
  // Reading accepts these terms, since the monthly price is there; the error comes only when
  // `rentLines` needs the price of the three months.
  expect(failing({ rent: { monthly_idr: 1, period_months: 3 } })).toThrow('several months')
  const months = { monthly_idr: 1, period_months: 3, period_price_idr: 3 }
  // Here the price is complete, but `walkPeriods` refuses a fixed day with several months before
  // any line is made.
  expect(failing({ rent: months, due: fixedDay(1) })).toThrow(
    'Kontrak lebih dari 1 bulan selalu jatuh tempo ikut tanggal masuk',
  )
})
