/*
 * Prices small carts against a test database and checks how fixed prices, tiers, units,
 * promotions, handler discounts, tax and rounding combine. The helpers add goods and promotions
 * and call `priceSaleLines` with line keys "0", "1" and so on, which the handlers use to address a
 * line. Quantities are in thousandths. The store is new for each test, but the list of effect
 * handlers is shared by the module, so it is cut back after each one.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { type TestApp, testStore } from '../../../test/store'
import { newRow } from '../../db/ids'
import { insertRow, updateRow } from '../../db/rows'
import type { NewRow, RowChanges } from '../../db/schema/tables'
import { businessProfile } from '../../store/business-profile'
import { resolveCurrentLocationId } from '../../store/locations'
import { type SaleEffectHandler, saleEffectHandlers } from '../effects/sale-effects'
import type { SaleLineInput } from '../prices/priced-cart'
import { priceSaleLines } from './price-sale-lines'

let app: TestApp

beforeEach(async () => {
  app = await testStore()
})

/**
 * The length is taken before a test adds anything, so `splice(own)` removes just the added
 * handlers and keeps those that were registered on import.
 */
const handlers = saleEffectHandlers as SaleEffectHandler[]
const own = handlers.length
afterEach(() => void handlers.splice(own))

const setProfile = (changes: RowChanges<'business_profile'>) =>
  updateRow(app.db, 'business_profile', changes, 'id = ?', [businessProfile(app.db).id])

/**
 * `taxable` belongs to the item and the other options to the variant. Each call makes a new item
 * with one variant and returns the id of the variant, which is what a cart line refers to.
 */
function addGoods(
  sell_price: number,
  { taxable = true, ...variant }: Partial<NewRow<'item_variants'>> & { taxable?: boolean } = {},
) {
  const [item, row] = [newRow(), newRow()]
  insertRow(app.db, 'items', { ...item, name: 'Galon', item_type: 'STOCKED_GOOD', taxable })
  insertRow(app.db, 'item_variants', { ...row, item_id: item.id, sell_price, ...variant })
  return row.id
}

/**
 * The value is in hundredths of a percent: 1000 takes 10% off, or 5.000 from 50.000.
 */
function addPromotion(promotion: Partial<NewRow<'promotions'>> = {}) {
  const { id } = newRow()
  const tenth = { name: 'Promo', type: 'PERCENT_OFF', scope: 'ALL', value: 1000 }
  insertRow(app.db, 'promotions', { id, ...tenth, ...promotion })
  return id
}

/**
 * The key is the position in the cart as text, unless a line brings its own.
 */
const price = (lines: Omit<SaleLineInput, 'key'>[], customerId: string | null = null) =>
  priceSaleLines(app.app.store(), {
    lines: lines.map((line, index) => ({ key: `${index}`, ...line })),
    customerId,
  })

const one = (variantId: string, line: Partial<SaleLineInput> = {}) => ({
  variantId,
  qtyMilli: 1000,
  ...line,
})

test('a fixed price takes no promotion, member discount or rounding; a listed one takes them all', () => {
  setProfile({ rounding_unit: 1000 })
  const promotion = addPromotion()
  // Offers a discount of 100 on every line, the fixed one included, so the test shows that pricing
  // ignores it there.
  handlers.push({
    lineDiscount: (_store, _cart, _now, lines) => new Map(lines.map(({ key }) => [key, 100])),
  })
  // The fixed price of 1.250.300 isn't a multiple of the rounding unit of 1000, so any rounding of
  // it would show. In the mixed cart the listed line alone is rounded, from 44.900 to 45.000, and
  // the total is 1.250.300 + 45.000 = 1.295.300.
  const goods = addGoods(50_000)
  const fixed = one(goods, { unitPriceOverride: 1_250_300 })
  expect(price([fixed])).toMatchObject({
    discountTotal: 0,
    roundingAdjustment: 0,
    grandTotal: 1_250_300,
    promotionIds: [],
  })
  // 50.000 less 5.000 and 100 is rounded to 45.000.
  expect(price([fixed, one(goods)])).toMatchObject({
    discountTotal: 5_100,
    roundingAdjustment: 100,
    grandTotal: 1_295_300,
    promotionIds: [promotion],
  })
  // An override of 0 is a price of its own and must not fall back to the list price of 50.000.
  expect(price([one(goods, { unitPriceOverride: 0 })])).toMatchObject({ grandTotal: 0 })
})

// Exclusive tax is added on top: 100.000 + 11.000. Inclusive tax is taken out of the price:
// 111.000 × 11 / 111 = 11.000, and the total stays. Rows without `taxable` pass undefined, which
// `addGoods` turns into true.
test.each([
  { price: 100_000, inclusive: false, tax: 11_000, total: 111_000 },
  { price: 111_000, inclusive: true, tax: 11_000, total: 111_000 },
  { price: 100_000, inclusive: false, taxable: false, tax: 0, total: 100_000 },
])(
  'tax of 11% on $price, inclusive: $inclusive',
  ({ price: amount, inclusive, taxable, ...due }) => {
    setProfile({ tax_rate_bps: 1100, tax_inclusive: inclusive })
    const { taxTotal: tax, grandTotal: total } = price([one(addGoods(amount, { taxable }))])
    expect({ tax, total }).toEqual(due)
  },
)

// Half a unit goes up: 150.050 becomes 150.100, while 150.049 goes down by 49. Units of 1 and 0
// leave the amount alone, so 0 must not end up as a divisor.
test.each([
  [150_050, 100, 150_100],
  [150_049, 100, 150_000],
  [150_049, 1, 150_049],
  [150_049, 0, 150_049],
])('%i rounded to %i is %i', (amount, rounding_unit, total) => {
  setProfile({ rounding_unit })
  expect(price([one(addGoods(amount))])).toMatchObject({
    subtotal: amount,
    roundingAdjustment: total - amount,
    grandTotal: total,
  })
})

describe('the list price', () => {
  // Without a group the key is left out of the row instead of being set to undefined; such a tier
  // is open to customers of no group.
  const addTier = (
    variant_id: string,
    min_qty_milli: number,
    tier: number,
    customer_group?: string,
  ) =>
    insertRow(app.db, 'price_tiers', {
      id: newRow().id,
      variant_id,
      min_qty_milli,
      price: tier,
      ...(customer_group !== undefined && { customer_group }),
    })

  // The location price of 19.000 replaces the 20.000 of the variant. The tier of 18.000 starts at
  // exactly 10 pieces, so 9,999 pieces still pay 19.000.
  test('is that of the location, and falls with the quantity and for a group', () => {
    const id = addGoods(20_000)
    const unitPrice = (qtyMilli: number, customerId: string | null = null) =>
      price([one(id, { qtyMilli })], customerId).lines[0]?.unitPrice
    const location_id = resolveCurrentLocationId(app.db)
    insertRow(app.db, 'location_prices', { id: 'here', variant_id: id, location_id, price: 19_000 })
    addTier(id, 10_000, 18_000)
    // This tier matches from the first piece but is dearer than the location price, and must not
    // raise it.
    addTier(id, 0, 25_000)
    addTier(id, 0, 15_000, 'GROSIR')
    const [trader, guest] = [newRow(), newRow()]
    insertRow(app.db, 'customers', { ...trader, name: 'Toko', customer_group: 'GROSIR' })
    insertRow(app.db, 'customers', { ...guest, name: 'Tamu' })
    expect(unitPrice(9_999)).toBe(19_000)
    expect(unitPrice(10_000)).toBe(18_000)
    expect(unitPrice(1_000, trader.id)).toBe(15_000)
    expect(unitPrice(1_000, guest.id)).toBe(19_000)
  })

  test('in a larger unit is its own or follows from the base unit', () => {
    const id = addGoods(1_000)
    const [box, row] = [newRow(), newRow()]
    insertRow(app.db, 'units', { ...box, name: 'Dus', code: 'dus' })
    const addUnit = (unit: Partial<NewRow<'variant_units'>>) => {
      const { id: unitId } = newRow()
      // One box holds 12.000 thousandths, or 12 base units.
      const twelve = { id: unitId, variant_id: id, unit_id: box.id, factor_milli: 12_000 }
      insertRow(app.db, 'variant_units', { ...twelve, ...unit })
      return unitId
    }
    const unitId = addUnit({})
    // Two boxes are stored as 24 base units, but the unit price is per box: 12 × 1.000 = 12.000,
    // and 2 × 12.000 = 24.000 gross.
    expect(price([one(id, { unitId, qtyMilli: 2000 })]).lines).toMatchObject([
      {
        qtyMilli: 24_000,
        unitPrice: 12_000,
        gross: 24_000,
        uomCode: 'dus',
        uomFactorMilli: 12_000,
      },
    ])
    const own = addUnit({ sell_price: 11_500 })
    expect(price([one(id, { unitId: own })]).grandTotal).toBe(11_500)
    // The box reaches the tier of 12 pieces at 900 each. That makes 10.800, which beats the box's
    // own price of 11.500.
    addTier(id, 12_000, 900)
    expect(price([one(id, { unitId: own })]).grandTotal).toBe(10_800)
    expect(() => price([one(id, { unitId, qtyMilli: 1500 })])).toThrow(
      'Jumlah dus harus bilangan bulat',
    )
    // A unit not for sale, one that belongs to another variant id and an unknown id get the same
    // refusal, so none of them is quietly priced as the base unit.
    for (const unitOfOthers of [
      addUnit({ for_sale: 0 }),
      addUnit({ variant_id: row.id }),
      'none',
    ]) {
      expect(() => price([one(id, { unitId: unitOfOthers })])).toThrow(
        'Satuan jual tidak ditemukan',
      )
    }
  })
})

test('a line names its variant, unless that is the only one', () => {
  // The three variants belong to three items. A named variant is added to the item name, the
  // default one is not, and the archived one, which has no name here, can still be priced.
  const names = [
    addGoods(1, { name: 'Isi ulang' }),
    addGoods(1, { name: 'Biasa', is_default: true }),
    addGoods(1, { archived: true }),
  ].map((id) => price([one(id)]).lines[0]?.displayName)
  expect(names).toEqual(['Galon - Isi ulang', 'Galon', 'Galon'])
})

test('effect handlers add prices, notes and promotions; discounts never exceed the line', () => {
  const id = addGoods(10_000)
  const handler = (amount: number): SaleEffectHandler => ({
    pricing: () => ({ prices: new Map([['1', amount]]), notes: new Map([['1', `${amount}`]]) }),
    lineDiscount: () =>
      new Map([
        ['0', 6_000],
        ['1', -50],
      ]),
  })
  // For line "1" both handlers set a price and a note, and the later one wins with 2.000. Their
  // discounts add up instead: 6.000 twice on line "0" is cut to its 10.000, and -50 twice on line
  // "1" counts as 0 rather than raising the price. Line "2" isn't addressed and keeps its own
  // note.
  handlers.push(handler(3_000), handler(2_000))
  expect(price([one(id), one(id), one(id, { note: 'sendiri' })]).lines).toMatchObject([
    { lineDiscount: 10_000, total: 0, note: null },
    { unitPrice: 2_000, lineDiscount: 0, note: '2000' },
    { unitPrice: 10_000, note: 'sendiri' },
  ])
})

// The first promotion stays in place for the second check, so a discount of exactly 1.000, 10% of
// 10.000, shows that only the one for this location was applied.
test('a promotion of another location does not apply', () => {
  const id = addGoods(10_000)
  addPromotion({ location_ids_json: '["elsewhere"]' })
  expect(price([one(id)]).discountTotal).toBe(0)
  addPromotion({ location_ids_json: JSON.stringify([resolveCurrentLocationId(app.db)]) })
  expect(price([one(id)]).discountTotal).toBe(1_000)
})
