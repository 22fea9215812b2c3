/*
 * Checks the terms a new lease starts with: rent, due day, fees and the number of people they are
 * charged for. Before each test a store is set up with one room whose type has list prices and
 * which costs a little more than its type. Most cases go through the terms helper, which validates
 * the document and reads it back as billing would, so they see camel case names. The others look
 * at the raw document or carry it on to the lines of a bill.
 */
import { beforeEach, expect, test } from 'vitest'
import { addRoom, addRoomType } from '../../../test/rooms'
import { type TestApp, testStore } from '../../../test/store'
import { periodTermLines } from '../../billing/plan/period-term-lines'
import { readTerms } from '../../billing/terms/read-terms'
import { validateScheduleTerms } from '../../billing/terms/validate-terms'
import { updateRow } from '../../db/rows'
import { resolveCurrentLocationId } from '../../store/locations'
import { writeSetting } from '../../store/settings'
import { saveFeeCatalogEntry, seedFeeCatalogIfEmpty } from '../fees/fee-catalog'
import { defaultLeaseTerms, type LeaseTermsInput } from './default-lease-terms'

let app: TestApp
let unitId: string

beforeEach(async () => {
  app = await testStore()
  // Prices by number of months. There is none for six months, so that period has to be worked out
  // from the monthly price.
  const prices_json = JSON.stringify({ 1: 1_000_000, 3: 2_700_000 })
  // Added for each month: one month costs 1,100,000 in this room.
  const features_json = JSON.stringify({ priceDeltaIdr: 100_000 })
  unitId = addRoom(app, { type_id: addRoomType(app, { prices_json }), features_json })
})

/** What the planning of bills reads of them, after its own checks. */
function terms(lease: Partial<LeaseTermsInput> = {}) {
  const document = defaultLeaseTerms(
    app.db,
    { unitId, periodMonths: 1, startOn: '2026-01-15', ...lease },
    2,
  )
  validateScheduleTerms(document)
  // The trip through JSON shows that the terms survive being stored as text, with nothing lost
  // that readTerms needs.
  const read = readTerms(JSON.parse(JSON.stringify(document)))
  expect(read.missing).toBeUndefined()
  return read
}

test('without an agreement a lease follows its room and building', () => {
  // Zero months means month by month and is billed in periods of one month, hence period_months 1
  // below.
  const lease = { unitId, periodMonths: 0, startOn: '2026-01-15' }
  expect(defaultLeaseTerms(app.db, lease, 1)).toEqual({
    rent: {
      monthly_idr: 1_100_000,
      period_months: 1,
      period_price_idr: 1_100_000,
      prorate_in: false,
      prorate_out: false,
    },
    due: { rule: 'FOLLOW_START', day: 15, draft_days_before: 5 },
    grace_days: 3,
    late: { mode: 'OFF', amount_idr: 0, bps: 0, cap_idr: 0 },
    fees: [],
    electricity: { mode: 'TOKEN' },
    water: { mode: 'TERMASUK' },
    occupants: 1,
  })

  const late = { mode: 'PER_DAY', amount_idr: 10_000 }
  // The null for graceDays must not count as a value: the default of 3 days still applies.
  const settings = { dueRule: 'FIXED_DAY', fixedDay: 5, graceDays: null, late, prorateOut: true }
  writeSetting(app.db, 'kos', settings)
  const fixed = terms()
  // The day now comes from the setting and no longer from the start on the 15th.
  expect(fixed.due).toEqual({ rule: 'FIXED_DAY', day: 5, draftDaysBefore: 5 })
  // prorateIn is not among the settings written above. It was false in the first document only
  // because the due day followed the start, where no partial first month arises.
  expect(fixed.rent).toMatchObject({ prorateIn: true, prorateOut: true })
  expect(fixed).toMatchObject({ graceDays: 3, late, occupants: 2 })
  // Periods of several months begin with the lease, whatever is asked for.
  expect(terms({ periodMonths: 3, dueRule: 'FIXED_DAY' })).toMatchObject({
    due: { rule: 'FOLLOW_START', day: 15 },
    rent: { prorateIn: false },
  })
})

// A monthly price agreed for the lease replaces the list price and the room's difference: 6 ×
// 1,000,000. An agreed period price goes before both, however small. In the last row the agreed 0
// stays 0 instead of falling back to the list, and a period of one month takes the monthly price,
// ignoring the 5.
test.each<[Partial<LeaseTermsInput>, month: number, period: number]>([
  [{ periodMonths: 3 }, 1_100_000, 3_000_000], // its own price, and the room's difference each month
  [{ periodMonths: 6 }, 1_100_000, 6_600_000],
  [{ periodMonths: 6, monthlyIdr: 1_000_000 }, 1_000_000, 6_000_000],
  [{ periodMonths: 6, monthlyIdr: 1_000_000, periodPriceIdr: 5 }, 1_000_000, 5],
  [{ periodMonths: 1, monthlyIdr: 0, periodPriceIdr: 5 }, 0, 0],
])('%o costs %i a month and %i a period', (lease, monthlyIdr, periodPriceIdr) => {
  expect(terms(lease).rent).toMatchObject({ monthlyIdr, periodPriceIdr })
})

test('chosen fees come with the prices of the building', () => {
  const building = resolveCurrentLocationId(app.db)
  seedFeeCatalogIfEmpty(app.db, building)
  // The fees are saved as inactive and still get their price, since feeTerms does not look at that
  // flag.
  const fee = { unitLabel: '', quota: null, prorate: 'NEXT_PERIOD', active: false }
  const add = (label: string, per: string, needsPlate = false) =>
    saveFeeCatalogEntry(app.app.store(), building, null, {
      ...fee,
      label,
      per,
      needsPlate,
      amount: 50_000,
    })
  add('Garasi', 'ITEM', true)
  add('Kucing', 'ITEM')
  add('Wifi', 'PERSON')
  // Each fee asks for two, but only "kucing" follows that number. A fee per person is kept with 1,
  // and one that needs a plate counts the plates.
  const fees = ['garasi', 'kucing', 'wifi', 'sampah'].map((code) => ({ code, qty: 2 }))
  const labels = (vehicles: LeaseTermsInput['vehicles'] = []) =>
    terms({ fees, vehicles }).fees.map(({ label, qty, amountIdr }) => [label, qty, amountIdr])
  // Lower case and the space at the end are there to show that plates are tidied before they reach
  // the label.
  const car = { feeCode: 'garasi', plate: 'b 2580 qa ' }
  const others = [
    ['Kucing × 2', 2, 50_000],
    ['Wifi', 1, 50_000],
  ]
  // The garage drops out too, although two were asked for, because no vehicle with a plate is
  // given for it.
  expect(labels()).toEqual(others) // "sampah" has no price yet
  expect(labels([car])).toEqual([['Garasi (B 2580 QA)', 1, 50_000], ...others])
  // The third vehicle belongs to another fee, so the garage counts two plates and not three.
  expect(labels([car, { ...car, plate: 'B 7713 ZN' }, { ...car, feeCode: 'sampah' }])).toEqual([
    ['Garasi × 2 (B 2580 QA, B 7713 ZN)', 2, 50_000],
    ...others,
  ])
  // A code the catalog does not know is an error, whereas a known one without a price is merely
  // left out.
  expect(() => terms({ fees: [{ code: 'kolam', qty: 1 }] })).toThrow(
    'Biaya kolam tidak ada di daftar biaya lain',
  )
})

test.each([
  [1, 1], // a friend whom nobody has entered
  [2, 1],
  [4, 3],
])('of %i people %i pay as further ones, and all pay other fees of a person', (people, further) => {
  const building = resolveCurrentLocationId(app.db)
  seedFeeCatalogIfEmpty(app.db, building)
  // One price for the whole catalog, so that the amounts below differ only by the number of
  // people.
  updateRow(app.db, 'kos_fee_catalog', { amount_idr: 200_000 }, '1', [])
  const fees = ['tambah_orang', 'laundry'].map((code) => ({ code, qty: 1 }))
  const lease = { unitId, periodMonths: 1, startOn: '2026-01-15', fees }
  // Called directly, since the terms helper is fixed to two people.
  const read = readTerms(defaultLeaseTerms(app.db, lease, people))
  const month = { period: '2026-01', firstPeriod: '2026-01', occupants: people }
  // For 4 people this gives 600,000 and 800,000. For a single person both are 200,000, as the
  // further person fee is never charged for fewer than one.
  expect(periodTermLines(read, month).map(({ amountIdr }) => amountIdr)).toEqual([
    further * 200_000,
    people * 200_000,
  ])
})
