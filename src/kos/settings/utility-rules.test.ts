/*
 * Tests how the electricity and water rule of a room is found, stored, worded and repriced. The
 * first tests take the functions of utility-rules directly; the later ones go through the core
 * services on a test store, since a new house price has to reach room rows, tenants and leases
 * together. Rooms are read back with unitUtilityRule, so the tests see the rule that holds,
 * whichever level it comes from.
 */
import { expect, test } from 'vitest'
import { addBilledLease, newLease } from '../../../test/leases'
import { addRoom, addRoomType } from '../../../test/rooms'
import { testStore } from '../../../test/store'
import { newRow } from '../../db/ids'
import { findRow, insertRow } from '../../db/rows'
import { businessToday } from '../../store/business-zone'
import { currentLocationId } from '../../store/locations'
import { writeSetting } from '../../store/settings'
import {
  type UtilityRule,
  unitUtilityRule,
  utilityRuleJson,
  utilityRuleText,
} from './utility-rules'

test('a room follows its own rule, then its type, then its building', async () => {
  const { db } = await testStore()
  const location_id = currentLocationId(db) as string
  const type = { ...newRow(), name: 'Deluxe', water_json: '{"mode":"METERAN"}' }
  insertRow(db, 'kos_unit_types', type)
  const room = { location_id, type_id: type.id, electricity_json: null, water_json: null }
  // Gives the electricity and water rule of the same room, with some of its columns replaced by
  // own.
  const rules = (own = {}) => [
    unitUtilityRule(db, { ...room, ...own }, 'electricity'),
    unitUtilityRule(db, { ...room, ...own }, 'water'),
  ]

  // The type speaks only of water, so electricity comes from the building's settings.
  expect(rules()).toEqual([{ mode: 'TOKEN' }, { mode: 'METERAN' }])
  // An id without a row behaves like no type at all: both rules fall through to the building.
  expect(rules({ type_id: 'deleted elsewhere' })).toEqual(rules({ type_id: null }))
  expect(rules({ type_id: null })).toEqual([{ mode: 'TOKEN' }, { mode: 'TERMASUK' }])
  writeSetting(db, 'kos', { buildings: { [location_id]: { electricity: 'SUBMETER' } } })
  const own = { water_json: '{"mode":"TETAP","amount_idr":50000}' }
  expect(rules(own)).toEqual([{ mode: 'SUBMETER' }, { mode: 'TETAP', amount_idr: 50_000 }])
  // JSON that can't be read counts as no rule of its own, so the type's METERAN holds again rather
  // than an error.
  expect(rules({ water_json: '{damaged' })[1]).toEqual({ mode: 'METERAN' })
})

// Each pair is the rule as given and as stored. Keys that the mode doesn't use are dropped, and
// some missing ones are filled in: TETAP alone gets amount 0 and per UNIT. A mode that isn't known
// here is kept whole, so nothing of it is lost.
test.each<[UtilityRule | null, UtilityRule | null]>([
  [null, null],
  [{ mode: 'TERMASUK', fixed_idr: 5 }, { mode: 'TERMASUK' }],
  [
    { mode: 'TOKEN', meter_no: '5512', fixed_idr: 5 },
    { mode: 'TOKEN', meter_no: '5512' },
  ],
  [
    { mode: 'SUBMETER', price_per_kwh_idr: 1500 },
    { mode: 'SUBMETER', price_per_kwh_idr: 1500, fixed_idr: 0 },
  ],
  [{ mode: 'TETAP' }, { mode: 'TETAP', amount_idr: 0, per: 'UNIT' }],
  [
    { mode: 'TETAP', amount_idr: 50_000, per: 'PERSON', price_per_m3_idr: 9 },
    { mode: 'TETAP', amount_idr: 50_000, per: 'PERSON' },
  ],
  [
    { mode: 'METERAN', price_per_m3_idr: 3500, fixed_idr: 10_000, amount_idr: 9 },
    { mode: 'METERAN', price_per_m3_idr: 3500, fixed_idr: 10_000 },
  ],
  // Of a newer version.
  [
    { mode: 'SURYA', fixed_idr: 5 },
    { mode: 'SURYA', fixed_idr: 5 },
  ],
])('%o is stored with what its mode uses', (rule, stored) => {
  // For no rule the result is null rather than text, so 'null' stands in to let JSON.parse give
  // null back.
  expect(JSON.parse(utilityRuleJson(rule) ?? 'null')).toEqual(stored)
})

// A rule without a mode reads as included in the rent, a price that is missing is left out of the
// text, and an unknown mode is shown by its code.
test.each<['electricity' | 'water', UtilityRule, string]>([
  ['electricity', {}, 'Listrik termasuk sewa'],
  ['electricity', { mode: 'SUBMETER' }, 'Listrik dihitung per kWh (meteran kamar)'],
  [
    'electricity',
    { mode: 'SUBMETER', price_per_kwh_idr: 1500 },
    'Listrik dihitung per kWh (meteran kamar), Rp1.500/kWh',
  ],
  ['water', {}, 'Air termasuk sewa'],
  [
    'water',
    { mode: 'TETAP', amount_idr: 50_000, per: 'PERSON' },
    'Air biaya tetap per bulan, Rp50.000 per orang',
  ],
  [
    'water',
    { mode: 'METERAN', price_per_m3_idr: 3500 },
    'Air dihitung per m³ (meteran kamar), Rp3.500/m³',
  ],
  ['water', { mode: 'SURYA' }, 'SURYA'],
])('%s %o reads "%s"', (utility, rule, text) => {
  expect(utilityRuleText(utility, rule)).toBe(text)
})

/**
 * Has fixed_idr 0 because storing a SUBMETER rule fills that key in, so the same object serves as
 * input and as expected result.
 */
const byMeter = (price: number, more = {}) => ({
  mode: 'SUBMETER',
  price_per_kwh_idr: price,
  fixed_idr: 0,
  ...more,
})

test('the price of a room goes along with that of the house, and its way of paying stays', async () => {
  const store = await testStore()
  const { core, db } = store
  // Saves the form's current values with only the two utility rules replaced, the way the form
  // itself would.
  const raise = (electricity: UtilityRule, water: UtilityRule) =>
    core.settings.saveRentRules({ ...core.settings.rentRules().values, electricity, water })
  const cubic = (price: number) => ({ mode: 'METERAN', price_per_m3_idr: price })
  const token = { mode: 'TOKEN', meter_no: '5512' }
  const add = (code: string, electricity?: object, water?: object) =>
    addRoom(store, {
      code,
      electricity_json: electricity && JSON.stringify(electricity),
      water_json: water && JSON.stringify(water),
    })
  raise(byMeter(1500), cubic(4000))
  // A change of way in the room wrote the fixed charge of water as well, though there is none.
  const copy = add('1', byMeter(1500), { ...cubic(4000), fixed_idr: 0 })
  // In order: a copy of the house price, a price of its own, another way of paying, and no rule at
  // all.
  const rooms = [copy, add('2', byMeter(2500)), add('3', token), add('4')]
  const rulesNow = () =>
    rooms.map((id) => unitUtilityRule(db, findRow(db, 'kos_units', id)!, 'electricity'))
  // Two rises, because a room that was moved to 1700 must be recognised as a copy again when the
  // house goes to 1900.
  for (const price of [1700, 1900]) {
    raise(byMeter(price), cubic(price * 3))
    // Only the copy and the room without a rule follow; 2500 and the token meter stay.
    expect(rulesNow()).toEqual([byMeter(price), byMeter(2500), token, byMeter(price)])
    const water = unitUtilityRule(db, findRow(db, 'kos_units', copy)!, 'water')
    expect(water.price_per_m3_idr).toBe(price * 3)
  }
  // Now the house changes its way of paying, not just its price. The copy stays on its meter at
  // 1900, while the room without a rule switches to TOKEN.
  raise({ mode: 'TOKEN' }, cubic(6000))
  expect(rulesNow()).toEqual([byMeter(1900), byMeter(2500), token, { mode: 'TOKEN' }])
})

test('whoever lives there gets the new price first or last, and the next tenant has it in every room', async () => {
  const store = await testStore()
  const { core, db } = store
  const raiseHouse = (price: number) => {
    const { values } = core.settings.rentRules()
    core.settings.saveRentRules({ ...values, electricity: byMeter(price) })
  }
  raiseHouse(1500)
  const let_ = ['1', '2'].map((code) => {
    const unitId = addRoom(store, { code })
    const terms = { electricity: byMeter(1500) }
    return { unitId, ...addBilledLease(store, unitId, { start_on: '2026-01-01' }, terms) }
  })
  // Raises the price lease by lease for whoever is still in let_, apart from the house price.
  const raiseTenants = async (price: number) => {
    for (const { leaseId } of let_) {
      const rule = byMeter(price)
      const change = { leaseId, utility: 'electricity' as const, on: businessToday(db), rule }
      await core.meters.changeWay({ ...change, reading: null, tokenLeftMilli: null, reason: null })
    }
  }
  const prices = () =>
    let_.map(
      ({ unitId }) =>
        unitUtilityRule(db, findRow(db, 'kos_units', unitId)!, 'electricity').price_per_kwh_idr,
    )
  // Here the tenants go first. A room that already says 1700 is no copy of the 1500 before, so the
  // rise of the house leaves it alone, and from then on it matches the house again.
  await raiseTenants(1700)
  raiseHouse(1700)
  // Somebody has left: their room is empty at the next rise.
  const [gone] = let_.splice(0, 1)
  // This time the house goes first. The room taken out of let_ is skipped by raiseTenants below,
  // so its 1900 can only come from here.
  raiseHouse(1900)
  await raiseTenants(1900)
  // Put back so that prices() reads both rooms; their order has changed, which doesn't matter with
  // equal prices.
  let_.push(gone!)
  expect(prices()).toEqual([1900, 1900])
})

// A price of 0 and a missing one are refused alike when a rule is newly given, but a room that
// already has such a rule can still be edited, let and renewed.
test('what counts by a price is not stored without one, and a rule from before stays', async () => {
  const store = await testStore()
  const { core, db } = store
  const noPrice = { mode: 'SUBMETER', price_per_kwh_idr: 0, fixed_idr: 0 }
  const { values } = core.settings.rentRules()
  expect(() => core.settings.saveRentRules({ ...values, electricity: noPrice })).toThrow(
    'Isi harga per kWh',
  )
  expect(() => core.settings.saveRentRules({ ...values, water: { mode: 'METERAN' } })).toThrow(
    'Isi harga per m³',
  )
  // Given as stored JSON, to stand for a rule from before the price was required.
  const unitId = addRoom(store, { electricity_json: JSON.stringify(noPrice) })
  const room = core.rooms.form(unitId).values
  // The form hands the rule back unchanged, so only the floor is new and the missing price is no
  // obstacle.
  core.rooms.save(unitId, { ...room, floor: 3 })
  expect(findRow(db, 'kos_units', unitId)).toMatchObject({ floor: 3 })
  // The untouched electricity rule still passes; it is the new water rule that is refused.
  expect(() => core.rooms.save(unitId, { ...room, water: { mode: 'METERAN' } })).toThrow('m³')
  const lease = newLease(unitId, { startOn: businessToday(db) })
  expect(() => core.leases.create({ ...lease, electricity: noPrice })).toThrow('Isi harga per kWh')
  // Without a rule passed along, the lease goes through although the room's own has no price. This
  // and the renewal have no expect: throwing would fail the test.
  const { leaseId } = core.leases.create({ ...lease, periodMonths: 1 })
  core.leases.renew(leaseId, { months: 1, depositTopUpIdr: 0 })
})

test('a type without a price does not keep that of the house from its rooms', async () => {
  const store = await testStore()
  const { core, db } = store
  const raise = (electricity: UtilityRule) =>
    core.settings.saveRentRules({ ...core.settings.rentRules().values, electricity })
  raise(byMeter(1500))
  // The type pays in the same way as the house but says 0. It is therefore passed over when
  // looking for the price that the room copied; compared with it, 1500 would count as the room's
  // own price and stay.
  const type_id = addRoomType(store, { electricity_json: JSON.stringify(byMeter(0)) })
  const id = addRoom(store, { type_id, electricity_json: JSON.stringify(byMeter(1500)) })
  raise(byMeter(1700))
  // The room's 1500 matched the house's, so it moves to 1700.
  expect(unitUtilityRule(db, findRow(db, 'kos_units', id)!, 'electricity')).toEqual(byMeter(1700))
})
