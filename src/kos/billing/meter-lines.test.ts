/*
 * Checks which electricity and water lines a stay gets from its readings, and when a month's use
 * counts as a spike. The helpers build periods, readings and a default stay; each test overrides
 * what it is about and compares the lines as short texts. Readings are passed in the order in
 * which they were taken, because an opening value is looked for among those that stand before the
 * closing one in the array.
 */
import { expect, test } from 'vitest'
import type { PeriodWindow } from '../../billing/plan/rent-plan-types'
import { readTerms } from '../../billing/terms/read-terms'
import type { TermsDocument } from '../../billing/terms/terms'
import { type Day, dayBefore, monthDate } from '../../values/days'
import { type BillableReading, type MeteredStay, meterLines, spikeX10 } from './meter-lines'

/** Periods from the 15th of each month of 2025. */
const months = (from: number, to: number): PeriodWindow[] =>
  Array.from({ length: to - from + 1 }, (_, index) => {
    const start = monthDate(2025, from + index, 15)
    const next = monthDate(2025, from + index + 1, 15)
    // A period is named after the month it starts in: 2025-01 runs from 15 January to 14 February.
    return { period: start.slice(0, 7), from: start, to: dayBefore(next) }
  })

/**
 * Counts up across the whole file, so that no two readings share the same `at`.
 */
let taken = 0
/**
 * A period makes it a monthly reading, otherwise it is one from moving in. Whatever else is given
 * is spread last and wins, which is how a test sets GANTI_CARA or isBilled.
 */
const reading = (
  takenOn: Day,
  kwh: number,
  { period = null, ...more }: Partial<BillableReading> = {},
): BillableReading => ({
  id: `${takenOn} ${kwh}`,
  unitId: 'A1',
  meter: 'LISTRIK',
  context: period ? 'BULANAN' : 'MASUK',
  period,
  takenOn,
  at: String(++taken),
  deviceCode: '',
  valueMilli: kwh * 1000,
  rollover: false,
  isBilled: false,
  isDeleted: false,
  ...more,
})

const metered = { electricity: { mode: 'SUBMETER', price_per_kwh_idr: 1500, fixed_idr: 10_000 } }

interface Given extends Partial<MeteredStay> {
  terms?: TermsDocument
  /** The periods before this one have issued bills. */
  issuedBefore?: string
}

function linesOf({ terms = metered, issuedBefore = '', ...stay }: Given) {
  // Comparing as text is enough, since YYYY-MM sorts in time order.
  const isIssued = (period: string) => period < issuedBefore
  // The stay is spread last, so a test can replace any default, such as isFixed apart from
  // isIssued.
  const lines = meterLines({
    windows: months(1, 3),
    isIssued,
    isFixed: isIssued,
    previous: [],
    firstPeriod: '2025-01',
    renewedOn: undefined,
    termsOn: () => readTerms(terms),
    occupantsOn: () => 1,
    readings: [],
    ...stay,
  })
  // Only period and label are compared; quantities and prices are not checked through this helper.
  return lines.map(({ period, label }) => `${period} ${label}`)
}

const movedIn = reading('2025-01-15', 100)
/**
 * Read on the last day of the January period, it closes the February bill: 150 - 100 = 50 kWh for
 * the time before that bill.
 */
const february = reading('2025-02-14', 150, { period: '2025-02' })
const march = reading('2025-03-14', 210, { period: '2025-03' })

// Nothing is issued in these cases, so every period from February on can show a line. January has
// none, being the tenant's first month. A doubt carries over: March opens with February's reading,
// so a conflict or a fallen value there holds up March too.
test.each<[string, BillableReading[], string[]]>([
  [
    'each bill takes the use before it, from the second on',
    [movedIn, february, march],
    ['2025-02 Listrik 100 → 150, 50 kWh', '2025-03 Listrik 150 → 210, 60 kWh'],
  ],
  [
    'a bill waits for its reading, and the next one takes the use of both',
    [movedIn, march],
    ['2025-02 Listrik (menunggu angka meteran)', '2025-03 Listrik 100 → 210, 110 kWh'],
  ],
  [
    'two phones that read different values hold up all that counts from them',
    [movedIn, february, reading('2025-02-15', 151, { period: '2025-02' }), march],
    ['2025-02 Listrik (2 angka meteran berbeda)', '2025-03 Listrik (2 angka meteran berbeda)'],
  ],
  [
    'the same value twice is one',
    [movedIn, february, reading('2025-02-15', 150, { period: '2025-02' }), march],
    ['2025-02 Listrik 100 → 150, 50 kWh', '2025-03 Listrik 150 → 210, 60 kWh'],
  ],
  [
    'a value that fell waits for somebody to look',
    [movedIn, reading('2025-02-14', 90, { period: '2025-02' }), march],
    [
      '2025-02 Listrik (angka lebih kecil, cek lagi)',
      '2025-03 Listrik (angka lebih kecil, cek lagi)',
    ],
  ],
  [
    'without a first value the second monthly one is the first that counts',
    [february, march],
    ['2025-03 Listrik 150 → 210, 60 kWh'],
  ],
])('%s', (_, readings, lines) => expect(linesOf({ readings })).toEqual(lines))

// February can't change any more, so the late 170 opens nothing. March counts from the billed 150
// and gets 60 kWh; from 170 it would get 40, and 20 kWh would be on no bill.
test('a value that another phone read after the bill was issued makes no use free', () => {
  const billed = { ...february, isBilled: true }
  const late = reading('2025-02-20', 170, { period: '2025-02' })
  const use = ['2025-03 Listrik 150 → 210, 60 kWh']
  const issuedBefore = '2025-03'
  expect(linesOf({ issuedBefore, readings: [movedIn, billed, late, march] })).toEqual(use)
  // Somebody chose the later one since; the bill still ended with the first.
  const replaced = { ...billed, isDeleted: true }
  expect(linesOf({ issuedBefore, readings: [movedIn, replaced, late, march] })).toEqual(use)
})

test('the first bill of a renewed lease counts on from what the old one billed', () => {
  const renewed = { windows: months(4, 5), previous: months(1, 3), renewedOn: '2025-04-15' }
  const april = reading('2025-04-15', 270, { period: '2025-04' })
  const may = reading('2025-05-14', 300, { period: '2025-05' })
  // Set apart from isIssued, since the months of the old lease are fixed while both windows of the
  // new one are still open.
  const isFixed = (period: string) => period < '2025-04'
  const billed = { ...february, isBilled: true }
  const lines = (readings: BillableReading[]) => linesOf({ ...renewed, isFixed, readings })
  expect(lines([movedIn, billed, { ...march, isBilled: true }, april, may])).toEqual([
    '2025-04 Listrik 210 → 270, 60 kWh',
    '2025-05 Listrik 270 → 300, 30 kWh',
  ])
  // Nobody read the meter for the last bill of the old lease; the value at the renewal opens nothing.
  const atRenewal = reading('2025-04-15', 268)
  // A move-in value taken on or after the renewal day doesn't open once there is an earlier
  // opening, so April counts from 150, not 268: 270 - 150 = 120 kWh.
  expect(lines([movedIn, billed, atRenewal, april])[0]).toBe('2025-04 Listrik 150 → 270, 120 kWh')
  // The old lease had a bill in the same month: its reading is not this lease's.
  const shared = { ...renewed, previous: months(1, 4) }
  // With April among the old lease's periods, this lease is metered from May on. The April reading
  // still opens May, as the old lease's bill takes the use up to it.
  expect(linesOf({ ...shared, isFixed, readings: [movedIn, billed, april, may] })).toEqual([
    '2025-05 Listrik 270 → 300, 30 kWh',
  ])
})

test('what was used before a room left the meter is billed once, on the next bill that can change', () => {
  const switched = reading('2025-02-20', 160, { context: 'GANTI_CARA' })
  // Metered up to 19 February, by token from the 20th: the change falls inside the February
  // period, which began with the meter.
  const termsOn = (day: Day) =>
    readTerms(day < '2025-02-20' ? metered : { electricity: { mode: 'TOKEN' } })
  const readings = [movedIn, { ...february, isBilled: true }, switched]
  const closing = 'Listrik 150 → 160, 10 kWh, sampai 20 Feb (ganti cara)'
  const lines = (issuedBefore: string, all = readings) =>
    linesOf({ windows: months(1, 4), termsOn, issuedBefore, readings: all })
  // The first period to start on or after 20 February is March. Once March is issued too, the same
  // 10 kWh move on to April.
  expect(lines('2025-03')).toEqual([`2025-03 ${closing}`])
  expect(lines('2025-04')).toEqual([`2025-04 ${closing}`])
  const billed = [...readings.slice(0, 2), { ...switched, isBilled: true }]
  // Once a bill has charged the use up to the switch, no later one takes it again.
  expect(lines('2025-04', billed)).toEqual([])
})

test('a value read for a month that began without the meter takes no use away from the next bill', () => {
  const termsOn = (day: Day) =>
    readTerms(day < '2025-02-20' ? { electricity: { mode: 'TOKEN' } } : metered)
  const switched = reading('2025-02-20', 160, { context: 'GANTI_CARA' })
  // The February period began on the 15th, still without the meter, so no bill takes the use up to
  // this value. Were it to open March, the 10 kWh from 160 to 170 would be lost.
  const early = reading('2025-02-25', 170, { period: '2025-02' })
  const lines = linesOf({ termsOn, readings: [movedIn, switched, early, march] })
  expect(lines).toEqual(['2025-03 Listrik 160 → 210, 50 kWh'])
})

test.each([
  [{ mode: 'TETAP', amount_idr: 20_000 }, 3, 'Air (biaya tetap)', 1000],
  [{ mode: 'TETAP', amount_idr: 20_000, per: 'PERSON' }, 3, 'Air (biaya tetap) × 3 orang', 3000],
  [{ mode: 'TETAP', amount_idr: 20_000, per: 'PERSON' }, 0, undefined, undefined],
  [{}, 3, undefined, undefined], // without a mode it is part of the rent
])('water %j for %i people', (water, people, label, qtyMilli) => {
  // January is the tenant's first month, for which meters give no line, yet the fixed water charge
  // is due from the start. Three people make a quantity of 3 × 1000; with nobody there, there is
  // no line at all.
  const [line] = meterLines({
    windows: months(1, 1),
    isIssued: () => false,
    isFixed: () => false,
    previous: [],
    firstPeriod: '2025-01',
    renewedOn: undefined,
    termsOn: () => readTerms({ water }),
    occupantsOn: () => people,
    readings: [],
  })
  expect([line?.label, line?.qtyMilli]).toEqual([label, qtyMilli])
})

// The usual use is the average of three months, here 100. For 250 the result is (300 + 60 × 250) /
// 600 = 25.5, rounded down to 25. Exactly twice the usual is no spike yet, and two months are too
// few to judge by.
test.each([
  [250, [100, 100, 100], 25],
  [201, [100, 100, 100], 20],
  [200, [100, 100, 100], undefined],
  [900, [100, 100], undefined],
])('%i kWh after %j is %s tenths of the usual', (usage, before, times) => {
  expect(spikeX10(usage, before)).toBe(times)
})
