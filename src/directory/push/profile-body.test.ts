/*
 * Tests the body that buildPublicProfileBody makes for the public page: which outlets show
 * details, that equal data gives equal text, and which items appear at what price. Each test
 * starts with a new store and one listed outlet, "house", and writes its rows straight into the
 * tables. Outlets and prices are read for one fixed moment, so that price changes can lie before
 * or after it.
 */
import { beforeEach, expect, test } from 'vitest'
import { addLocation, type TestApp, testStore } from '../../../test/store'
import { newRow } from '../../db/ids'
import { insertRow, updateRow } from '../../db/rows'
import type { NewRow } from '../../db/schema/tables'
import { buildPublicProfileBody } from './profile-body'

let store: TestApp
let house: string

beforeEach(async () => {
  store = await testStore()
  house = addLocation(store, { id: 'house', public_listed: true })
})

/**
 * The moment the outlets are built for. A price change that starts exactly then already counts;
 * one that starts a second later doesn't.
 */
const at = '2030-01-01T00:00:00.000Z'
const outlet = (id = house) =>
  buildPublicProfileBody(store.db, new Date(at))?.outlets.find(
    ({ locationId }) => locationId === id,
  )
/**
 * The body of a hidden outlet has no `prices` key, so the check is needed before reading it.
 */
const prices = () => {
  const found = outlet()
  return found && 'prices' in found ? found.prices : []
}

function addItem(id: string, variantPrices: number[], item: Partial<NewRow<'items'>> = {}) {
  insertRow(store.db, 'items', {
    ...newRow(),
    id,
    name: id,
    item_type: 'SERVICE',
    public_price: true,
    ...item,
  })
  for (const [index, sell_price] of variantPrices.entries()) {
    // Ids run from "-0" upwards, and the rows for services and prices below refer to them. The
    // blanks around the name must be gone in the body, where "0" is expected.
    const variant = { ...newRow(), id: `${id}-${index}`, item_id: id, name: ` ${index} ` }
    insertRow(store.db, 'item_variants', { ...variant, sell_price })
  }
}

test('only buildings that are open show more than that they are hidden', () => {
  const hidden = { type: 'WAREHOUSE' }
  for (const changes of [
    hidden,
    { active: false },
    { archived_at: at },
    { public_listed: false },
  ]) {
    // Listed unless the change says otherwise, so each change has to hide the outlet by itself.
    const id = addLocation(store, { public_listed: true, ...changes })
    // Compares the full list of keys, so a name or phone number that slipped into a hidden outlet
    // would fail here.
    expect(Object.keys(outlet(id)!)).toEqual(['locationId', 'updatedAt', 'listed'])
  }
  expect(outlet()).toMatchObject({ listed: true, profile: { name: 'Cabang', phone: null } })
})

test('the same data gives the same text', () => {
  // Passes the current time on each call, which must not find its way into the text. The two items
  // have no public_sort, so their order has to be stable as well.
  const text = () => JSON.stringify(buildPublicProfileBody(store.db, new Date()))
  addItem('a', [1])
  addItem('b', [1])
  const before = text()
  expect(text()).toBe(before)
  // Opening hours that aren't valid JSON are expected to be left out, with the rest of the
  // business intact.
  updateRow(store.db, 'business_profile', { opening_hours_json: '{' }, 'id IS NOT NULL', [])
  expect(JSON.parse(text()).business).toEqual({
    name: 'Kos Melati',
    businessType: 'KOS',
    timezone: 'Asia/Jakarta',
    paymentMethods: [],
  })
})

test('an item shows its lowest price, and its variants where there is a choice', () => {
  // The lowest price, 12,000, stands for the item, while the variants keep their order and aren't
  // sorted by price. galon has one variant, so its list stays empty.
  addItem('laundry', [15_000, 12_000], { public_sort: 1 })
  addItem('galon', [7_000], { public_sort: 0 })
  addItem('lama', [1], { archived: true })
  addItem('habis', [5_000])
  // The id joins variant and outlet. With its only variant unavailable at this outlet, the item
  // must vanish from the list there.
  insertRow(store.db, 'outlet_services', { id: 'habis-0:house', available: false })
  expect(prices()).toEqual([
    { itemId: 'galon', name: 'galon', unit: null, price: 7_000, variants: [] },
    {
      itemId: 'laundry',
      name: 'laundry',
      unit: null,
      price: 12_000,
      variants: [
        { name: '0', price: 15_000 },
        { name: '1', price: 12_000 },
      ],
    },
  ])
})

test('the page has room for twenty, in the order of the owner', () => {
  // Inserted from 25 down to 1, so the order of insertion can't pass for the owner's order.
  for (let sort = 25; sort > 0; sort--) addItem(`i${sort}`, [1], { public_sort: sort })
  // Has no place. SQLite sorts NULL first, so this item would lead the list if a missing place
  // weren't put last.
  addItem('a', [1])
  expect(prices().map(({ itemId }) => itemId)).toEqual(
    Array.from({ length: 20 }, (_, index) => `i${index + 1}`),
  )
})

type Change = Partial<NewRow<'price_changes'>>

// Changes that are still to come, cancelled or meant for another outlet leave the 10,000 alone. An
// empty or unreadable list of outlets means all of them. Of two changes the later start wins; with
// the same start, the one that names the outlet wins, whichever was inserted first.
test.each<[number, Change[]]>([
  [10_000, [{ starts_at: '2030-01-01T00:00:01.000Z' }]],
  [10_000, [{ cancelled_at: at }]],
  [10_000, [{ location_ids_json: '["other"]' }]],
  [8_000, [{ location_ids_json: '[]' }]],
  [8_000, [{ location_ids_json: 'house' }]],
  [8_000, [{}, { price: 6_000, starts_at: '2029-12-01T00:00:00.000Z' }]],
  [6_000, [{}, { price: 6_000, location_ids_json: '["house"]' }]],
  [8_000, [{ location_ids_json: '["house"]' }, { price: 6_000 }]],
])('the price is %i after %j', (price, changes) => {
  addItem('galon', [10_000])
  for (const [index, change] of changes.entries()) {
    insertRow(store.db, 'price_changes', {
      id: `${index}`,
      variant_id: 'galon-0',
      price: 8_000,
      starts_at: at,
      ...change,
    })
  }
  expect(prices()).toMatchObject([{ price }])
  // The outlet's own price must beat the item's price and every change, even one that is lower at
  // 6,000.
  const own = { id: 'own', variant_id: 'galon-0', location_id: 'house', price: 9_000 }
  insertRow(store.db, 'location_prices', own)
  expect(prices()).toMatchObject([{ price: 9_000 }])
})
