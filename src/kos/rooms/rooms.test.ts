/*
 * Checks the pure rules for rooms: the order of codes, how a room's features change what its type
 * offers, the text that describes the result, and the rent for a number of months.
 */
import { expect, test } from 'vitest'
import {
  compareFloorThenCode,
  compareNatural,
  type KosUnitType,
  noTypeSpecs,
  priceForMonths,
  unitFeatures,
  unitSpecs,
  unitTypeDescription,
  unitTypePricesByMonths,
  unitTypeSpecs,
} from './rooms'

test('codes follow each other as people count', () => {
  const longer = '123456789012345678901'
  // Digits go before letters, and equal numbers such as 01 and 1 are told apart as text. The long
  // code has more digits than a number holds exactly, so it is ranked by its length.
  const sorted = ['', '01', '1', '2', '10', longer, 'A1', 'A2', 'A10', 'A-01', 'A-1', 'B1', 'a1']
  expect(sorted.toReversed().sort(compareNatural)).toEqual(sorted)
  // A room without a floor counts as on floor 1, so 7 comes before 12.
  const rooms = [
    { code: '1', floor: 2 },
    { code: '7', floor: null },
    { code: '12', floor: 1 },
  ]
  expect(rooms.sort(compareFloorThenCode).map(({ code }) => code)).toEqual(['7', '12', '1'])
})

const type = {
  name: 'Deluxe',
  size_m2_x10: 125,
  size_label: null,
  bed: 'QUEEN',
  bed_count: 2,
  window: 'KE_LUAR',
  bathroom: 'DALAM',
  ac: 'TANPA',
  facilities_json: '["tv","wifi","meja","shower","Balkon lebar"]',
} as KosUnitType

test('a room has what its type has, less and more', () => {
  // Values of the wrong kind are dropped one by one: window and bedCount stay as the type has
  // them, while ac is replaced. Adding meja again doesn't double it.
  const features = {
    ac: 'AC',
    window: null,
    bedCount: 'many',
    facilitiesRemove: ['tv'],
    facilitiesAdd: ['balkon', 'meja'],
  }
  const specs = unitSpecs(
    unitTypeSpecs(type),
    unitFeatures({ features_json: JSON.stringify(features) }),
  )
  expect(specs).toMatchObject({
    ac: 'AC',
    window: 'KE_LUAR',
    bedCount: 2,
    facilities: ['meja', 'wifi', 'balkon', 'shower'],
    other: ['Balkon lebar'],
    priceDeltaIdr: 0,
  })
  expect(unitTypeDescription(specs)).toBe(
    'Deluxe · 12,5 m² · AC · KM dalam (shower) · 2 kasur queen · Jendela ke luar · Meja, wifi, balkon, Balkon lebar',
  )
  expect(unitTypeDescription(noTypeSpecs)).toBe('Kamar')
})

test.each([
  [1, 1_100_000],
  [0, 1_100_000],
  [2, 2_200_000],
  [3, 3_000_000], // its own price, and the difference for every month
  [12, 13_200_000],
])('the rent for %i months', (months, rent) => {
  // The key x is no number of months and is dropped. Two months have no price, so they cost 2 ×
  // 1000000 + 2 × 100000.
  const prices = unitTypePricesByMonths({ prices_json: '{"1":1000000,"3":2700000,"x":5}' })
  expect(priceForMonths(prices, months, 100_000)).toBe(rent)
})
