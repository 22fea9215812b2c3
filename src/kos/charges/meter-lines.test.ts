/*
 * Checks which use each bill of a lease charges and how its label tells it, and from when on a
 * jump in use counts as unusual. Plain readings go through withNewMeters into a stay built by
 * stayOf; meterLines turns that into lines, which linesOf shortens to a period and a label to
 * compare. Months before issuedBefore have no bill in the stay, so a test that sets it mostly
 * marks with billed the reading on which the last issued bill ended. All readings draw on one
 * counter for their time, so the order in which they are made matters.
 */
import { expect, test } from 'vitest'
import type { PeriodWindow } from '../../billing/plan/rent-plan-types'
import { readTerms } from '../../billing/terms/read-terms'
import { type Day, dayBefore, monthDate } from '../../values/days'
import { type MeteredStay, meterLines, spikeX10 } from './meter-lines'
import { inOrder, type UseReading, withNewMeters } from './use-readings'

/** Periods from the 15th of each month of 2025. */
const months = (from: number, to: number): PeriodWindow[] =>
  Array.from({ length: to - from + 1 }, (_, index) => {
    // A window ends on the day before the next one starts, so no day is missing or counted twice:
    // 2025-02 runs from 15 February to 14 March.
    const start = monthDate(2025, from + index, 15)
    const next = monthDate(2025, from + index + 1, 15)
    return { period: start.slice(0, 7), from: start, to: dayBefore(next) }
  })

/**
 * Goes up with each reading, so of two on the same day the one made first has the earlier time.
 * Starting from 1000 keeps the times at four digits, where text sorts like numbers.
 */
let taken = 0
type Reading = Omit<UseReading, 'newMeters'>
/**
 * The context follows from the period unless a test gives one: with a period it is a monthly
 * reading, without one a reading at move-in. The id holds just the day and the value, so two
 * phones that read the same on one day share an id.
 */
const reading = (
  takenOn: Day,
  kwh: number,
  { period = null, ...more }: Partial<Reading> = {},
): Reading => ({
  id: `${takenOn} ${kwh}`,
  unitId: 'A1',
  meter: 'LISTRIK',
  context: period ? 'BULANAN' : 'MASUK',
  period,
  takenOn,
  at: String(1000 + ++taken),
  deviceCode: '',
  valueMilli: kwh * 1000,
  rollover: false,
  leaseId: null,
  billed: null,
  isDeleted: false,
  ...more,
})

const metered = { electricity: { mode: 'SUBMETER', price_per_kwh_idr: 1500, fixed_idr: 10_000 } }
const arrival = { movedInOn: '2025-01-15', before: undefined, leftOn: '' }
const nothing = { ...arrival, readings: [], own: [], firstOpen: '9999-12' }

/**
 * Takes the month of the bill from the reading; one without a period, such as at a change of the
 * way of paying, counts as billed in 2025-02.
 */
const billed = (value: Reading): Reading => ({
  ...value,
  billed: {
    lineId: 'line',
    period: value.period ?? '2025-02',
    fromOn: '2025-01-15',
    fromMilli: 0,
    milli: 0,
  },
})

interface Given {
  readings: Reading[]
  /** What the room showed before the tenant came. */
  before?: Reading
  windows?: PeriodWindow[]
  /** The bills of the lease that this one renews and that can still change. */
  previous?: PeriodWindow[]
  /** The first month that takes use. */
  from?: string
  /** The periods before this one have issued bills. */
  issuedBefore?: string
  /**
   * Left out, it is false, and then a closing value does not end the bills.
   */
  isLeaving?: boolean
  /**
   * Left out, the meter counts on all days. Tests in which the room changes its way of paying give
   * terms that depend on the day.
   */
  termsOn?: MeteredStay['termsOn']
}

/**
 * January takes no use by default, as nothing was used before the first window. An empty
 * issuedBefore keeps all bills, since no text sorts before the empty one. What is left in the rest
 * comes last and so replaces the defaults above it.
 */
function stayOf({
  readings,
  before,
  windows = months(1, 3),
  previous = [],
  from = '2025-02',
  issuedBefore = '',
  ...more
}: Given): MeteredStay {
  const bills = [
    ...previous.map((window) => ({ ...window, isOwn: false })),
    ...windows.map((window) => ({ ...window, isOwn: true })),
  ]
  // Made once and then put into both lists, because counts are kept by the reading object itself:
  // a copy in one of the lists would not be found.
  const own = withNewMeters(readings)
  const first = before && { ...before, newMeters: [] }
  return {
    bills: bills
      .filter(({ period }) => period >= issuedBefore)
      .map((bill) => ({ ...bill, takesUse: bill.period >= from })),
    isLeaving: false,
    termsOn: () => readTerms(metered),
    occupantsOn: () => 1,
    meters: {
      electricity: {
        ...arrival,
        own,
        readings: [...(first ? [first] : []), ...own].sort(inOrder),
        before: first,
        ...(before?.context === 'KELUAR' && { leftOn: before.takenOn }),
        firstOpen: issuedBefore || '2025-01',
      },
      water: nothing,
    },
    usages: { electricity: [], water: [] },
    ...more,
  }
}

const linesOf = (given: Given) =>
  meterLines(stayOf(given)).map(({ period, label }) => `${period} ${label}`)

const movedIn = reading('2025-01-15', 100)
/**
 * Read on the last day of January's window for the bill of February: a bill charges the use of the
 * window before its own.
 */
const february = reading('2025-02-14', 150, { period: '2025-02' })
const march = reading('2025-03-14', 210, { period: '2025-03' })

test.each<[string, Reading[], string[]]>([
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
    'a meter that was never read begins with its first value',
    [february, march],
    ['2025-02 Listrik 150 → 150, 0 kWh', '2025-03 Listrik 150 → 210, 60 kWh'],
  ],
  [
    'what a check at move-in notes late opens nothing',
    [february, reading('2025-02-20', 180), march],
    ['2025-02 Listrik 150 → 150, 0 kWh', '2025-03 Listrik 150 → 210, 60 kWh'],
  ],
  [
    'of values that were read in another order than their bills, the first bill takes all use',
    [movedIn, reading('2025-02-10', 140, { period: '2025-03' }), february],
    [
      '2025-02 Listrik 100 → 150, 50 kWh',
      '2025-03 Listrik 100 → 140, 0 kWh (40 kWh sudah ditagih)',
    ],
  ],
])('%s', (_, readings, lines) => expect(linesOf({ readings })).toEqual(lines))

// Only March takes use, so its label shows which value opened the count. A reading in the empty
// room gives way to the tenant's own 100, but a closing value also sets leftOn, and then the count
// starts from its 130.
test.each<[string, Reading[], Reading | undefined, string]>([
  ['was read at signing', [reading('2024-12-20', 100)], undefined, '100 → 210, 110 kWh'],
  [
    'goes before what somebody read in the empty room',
    [reading('2024-12-20', 100)],
    reading('2025-01-10', 104, { period: '2025-01' }),
    '100 → 210, 110 kWh',
  ],
  [
    'comes after a later closing value of the tenant before',
    [reading('2024-12-20', 100)],
    reading('2025-01-14', 130, { context: 'KELUAR' }),
    '130 → 210, 80 kWh',
  ],
  [
    'is the last of the room',
    [],
    reading('2025-01-10', 160, { period: '2025-01' }),
    '160 → 210, 50 kWh',
  ],
])('the opening value %s', (_, own, before, use) => {
  const lines = linesOf({ readings: [...own, march], ...(before && { before }), from: '2025-03' })
  expect(lines).toEqual([`2025-03 Listrik ${use}`])
})

// Counting from the late 170 would bill 40 kWh for March, and the 20 between 150 and 170 would be
// on no bill.
test('a value that another phone read after the bill was issued makes no use free', () => {
  const ofFebruary = billed(february)
  const late = reading('2025-02-20', 170, { period: '2025-02' })
  const use = ['2025-03 Listrik 150 → 210, 60 kWh']
  const issuedBefore = '2025-03'
  expect(linesOf({ issuedBefore, readings: [movedIn, ofFebruary, late, march] })).toEqual(use)
  // Somebody chose the later one since; the bill still ended with the first.
  const replaced = { ...ofFebruary, isDeleted: true }
  expect(linesOf({ issuedBefore, readings: [movedIn, replaced, late, march] })).toEqual(use)
})

// Bills of the old lease take their use, but give no lines here: they only move the start for
// April up to 210.
test('the first bill of a renewed lease counts on from the last one of the old', () => {
  const renewed = { windows: months(4, 5), previous: months(1, 3) }
  const april = reading('2025-04-15', 270, { period: '2025-04' })
  const may = reading('2025-05-14', 300, { period: '2025-05' })
  const use = ['2025-04 Listrik 210 → 270, 60 kWh', '2025-05 Listrik 270 → 300, 30 kWh']
  expect(linesOf({ ...renewed, readings: [movedIn, february, march, april, may] })).toEqual(use)
  const ofMarch = billed(march)
  const issuedBefore = '2025-04'
  expect(linesOf({ ...renewed, issuedBefore, readings: [ofMarch, april, may] })).toEqual(use)
  // The value at the renewal opens nothing.
  const atRenewal = reading('2025-04-15', 268, { leaseId: 'renewal' })
  const readings = [billed(february), atRenewal, april]
  // Counting from 268 would leave 2 kWh for this bill and lose the 118 before it.
  expect(linesOf({ ...renewed, issuedBefore, readings })[0]).toBe(
    '2025-04 Listrik 150 → 270, 120 kWh',
  )
})

// The window of March and that of April both begin after the change, so the 10 kWh go to whichever
// is the first still open, and to none once the closing value is billed.
test('what was used before a room left the meter is billed once, on the next bill that can change', () => {
  const switched = reading('2025-02-20', 160, { context: 'GANTI_CARA' })
  const termsOn = (day: Day) =>
    readTerms(day < '2025-02-20' ? metered : { electricity: { mode: 'TOKEN' } })
  const readings = [movedIn, billed(february), switched]
  const closing = 'Listrik 150 → 160, 10 kWh, sampai 20 Feb (ganti cara)'
  const lines = (issuedBefore: string, all = readings) =>
    linesOf({ windows: months(1, 4), termsOn, issuedBefore, readings: all })
  expect(lines('2025-03')).toEqual([`2025-03 ${closing}`])
  expect(lines('2025-04')).toEqual([`2025-04 ${closing}`])
  const taken = [...readings.slice(0, 2), billed(switched)]
  expect(lines('2025-04', taken)).toEqual([])
  // Nobody had read the meter for the bill that waits.
  expect(lines('2025-02', [movedIn, switched])).toEqual([
    '2025-02 Listrik 100 → 160, 60 kWh, sampai 20 Feb (ganti cara)',
  ])
})

test('bills that go out after a room left the meter wait for nothing and leave nothing out', () => {
  const [left, back] = ['2025-03-20', '2025-03-25'].map((day, index) =>
    reading(day, 200 + index, { context: 'GANTI_CARA' }),
  ) as [Reading, Reading]
  const termsOn = (day: Day) =>
    readTerms(
      day >= left.takenOn && day < back.takenOn ? { electricity: { mode: 'TOKEN' } } : metered,
    )
  const closing = 'Listrik 100 → 200, 100 kWh, sampai 20 Mar (ganti cara)'
  // The value that ends one of them ends the other, too, when that is out already.
  const ofFebruary = billed(left)
  // February has taken the 100 kWh already, so March ends at the same value with nothing left to
  // charge.
  expect(
    linesOf({ termsOn, issuedBefore: '2025-03', readings: [movedIn, ofFebruary, back] }),
  ).toEqual(['2025-03 Listrik 200 → 200, 0 kWh, sampai 20 Mar (ganti cara)'])
  // The bill that counts on after the return may be out before the next one.
  const late = reading('2025-04-10', 250, { period: '2025-02' })
  const other = reading('2025-04-10', 250, { period: '2025-03' })
  // February gets two lines, one for each stretch on the meter: 100 up to the change and 49 after
  // the return. The 1 kWh from 200 to 201 ran while the room paid in another way and is on no
  // line.
  expect(linesOf({ termsOn, readings: [movedIn, left, back, late, other] })).toEqual([
    `2025-02 ${closing}`,
    '2025-02 Listrik 201 → 250, 49 kWh',
    '2025-03 Listrik 250 → 250, 0 kWh',
  ])
})

test('after the closing value no bill waits: the first takes the use, each the monthly charge', () => {
  const closing = reading('2025-03-20', 190, { context: 'KELUAR' })
  const stay = stayOf({ readings: [movedIn, closing], isLeaving: true })
  expect(meterLines(stay)).toMatchObject([
    { period: '2025-02', label: 'Listrik 100 → 190, 90 kWh', fixedIdr: 10_000, refId: closing.id },
    { period: '2025-03', label: 'Listrik 190 → 190, 0 kWh', fixedIdr: 10_000, refId: null },
  ])
  // One of a check that was taken back, because the tenant stays.
  expect(linesOf({ readings: [movedIn, closing] })[0]).toMatch('menunggu angka meteran')
})

// February's window begins on the 15th, still without the meter, so it has no line. Were March to
// count from 170, the 10 kWh since the change would be lost.
test('a value read for a month that began without the meter takes no use away from the next bill', () => {
  const termsOn = (day: Day) =>
    readTerms(day < '2025-02-20' ? { electricity: { mode: 'TOKEN' } } : metered)
  const switched = reading('2025-02-20', 160, { context: 'GANTI_CARA' })
  const early = reading('2025-02-25', 170, { period: '2025-02' })
  const lines = linesOf({ termsOn, readings: [movedIn, switched, early, march] })
  expect(lines).toEqual(['2025-03 Listrik 160 → 210, 50 kWh'])
})

/**
 * Gives the closing and the opening value the day and the phone of the reading they belong to.
 * Their time, with a dash added, sorts as plain text after that reading and before the next one
 * made.
 */
const ofNewMeter = (value: Reading, closing: number, opening: number): Reading[] => {
  const { takenOn, deviceCode } = value
  const told = (kwh: number, context: string) => ({
    ...reading(takenOn, kwh, { context, deviceCode }),
    at: `${value.at}-`,
  })
  return [told(closing, 'GANTI_METER_TUTUP'), told(opening, 'GANTI_METER_BUKA'), value]
}
/**
 * Belongs to the bill of 2025-03 and is read on the first day of its window.
 */
const aprilOf = (kwh: number, more: Partial<Reading> = {}) =>
  reading('2025-03-15', kwh, { period: '2025-03', ...more })

// From zero, 1000 is added: 1000 - 150 + 20 = 870. A new meter adds up two stretches: 180 - 150
// and 25 - 5 make 50. Of two phones the later one counts, from 150 again and not on top of the
// first: 31 + 20 = 51. Two changes told by one phone do add up: 50 + 22 + 2 = 74.
test.each<[string, Reading[], string]>([
  ['from zero', [aprilOf(20, { rollover: true })], '150 → 20, 870 kWh (berputar dari nol)'],
  [
    'from zero, though the value is not smaller',
    [aprilOf(170, { rollover: true })],
    '150 → 170, 20 kWh',
  ],
  ['on a new meter', ofNewMeter(aprilOf(25), 180, 5), '150 → 25, 50 kWh (meteran diganti)'],
  [
    'on one new meter of which two phones tell',
    [
      ...ofNewMeter(aprilOf(25, { deviceCode: 'A' }), 180, 5),
      ...ofNewMeter(aprilOf(25, { deviceCode: 'B' }), 181, 5),
    ],
    '150 → 25, 51 kWh (meteran diganti)',
  ],
  [
    'on two new meters of which one phone tells',
    [
      ...ofNewMeter(reading('2025-02-20', 25, { period: '2025-02' }), 180, 5),
      ...ofNewMeter(reading('2025-02-25', 7, { period: '2025-02' }), 40, 0),
      aprilOf(9),
    ],
    '150 → 9, 74 kWh (meteran diganti)',
  ],
  [
    'on a new meter that a late value tells of',
    [...ofNewMeter(reading('2025-02-20', 10, { period: '2025-02' }), 180, 0), aprilOf(30)],
    '150 → 30, 60 kWh (meteran diganti)',
  ],
])('use counts %s', (_, readings, use) => {
  const ofFebruary = billed(february)
  const lines = linesOf({ issuedBefore: '2025-03', readings: [ofFebruary, ...readings] })
  expect(lines).toEqual([`2025-03 Listrik ${use}`])
})

// A quantity of 1000 stands for one charge, so three people make 3000, and nobody makes no line at
// all.
test.each([
  [{ mode: 'TETAP', amount_idr: 20_000 }, 3, 'Air (biaya tetap)', 1000],
  [{ mode: 'TETAP', amount_idr: 20_000, per: 'PERSON' }, 3, 'Air (biaya tetap) × 3 orang', 3000],
  [{ mode: 'TETAP', amount_idr: 20_000, per: 'PERSON' }, 0, undefined, undefined],
  [{}, 3, undefined, undefined], // without a mode it is part of the rent
])('water %j for %i people', (water, people, label, qtyMilli) => {
  // The only bill is January's, which takes no use: a fixed charge does not depend on that.
  const stay = stayOf({ readings: [], windows: months(1, 1), termsOn: () => readTerms({ water }) })
  const [line] = meterLines({ ...stay, occupantsOn: () => people })
  expect([line?.label, line?.qtyMilli]).toEqual([label, qtyMilli])
})

// Twice the usual is not enough, 201 after 100 is, and its 20.1 tenths become 20. Two earlier
// values are too few to compare with, however high the use.
test.each([
  [250, [100, 100, 100], 25],
  [201, [100, 100, 100], 20],
  [200, [100, 100, 100], undefined],
  [900, [100, 100], undefined],
])('%i kWh after %j is %s tenths of the usual', (usage, before, times) => {
  expect(spikeX10(usage, before)).toBe(times)
})
